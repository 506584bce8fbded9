import { Matrix } from '@/geometry/matrix';
import { Point, type PointLike } from '@/geometry/point';

export interface ArcTransform {
  position: Point;
  rotation: number;
  matrix: Matrix;
}

/** The arc that a line of bent text stands on. */
export interface TextArc {
  /** The point of the arc below (or above) its centre. */
  a: PointLike;
  c: PointLike;
  radius: number;
  ccw: boolean;
  oNormalsRotation: number;
  /** Where the local x = 0 of the text comes to lie. */
  o: PointLike;
  /** What turns and moves a thing so that its pivot lies on the arc, `distance` along it from `o`. */
  getTransformAt(distance: number, pivot?: PointLike): ArcTransform;
}

const rotationAbout = (angle: number, centre: PointLike) =>
  new Matrix().translate(-centre.x, -centre.y).rotate(angle).translate(centre.x, centre.y);

/** The radius of the circle through the anchor and the handle whose centre lies straight above or below the anchor. */
export function calcCurveRadiusByHandle({ x, y }: PointLike): number {
  return (x * x + y * y) / (2 * Math.abs(y));
}

/** A negative radius puts the centre above the point (x, y), a positive one below; `offset` widens the circle. */
export function calcTextCurvePath(radius: number, offset = 0, x = 0, y = 0): TextArc | null {
  if (!radius) return null;
  const ccw = radius < 0;
  const direction = ccw ? -1 : 1;
  // An inner line may reach the centre itself, where no angle is defined.
  const r = Math.abs(radius) + offset || 1e-6;
  const c = { x, y: y + direction * r };
  const oNormalsRotation = (-direction * x) / r;
  const o = rotationAbout(oNormalsRotation, c).apply({ x, y });
  return {
    a: { x, y },
    c,
    radius: r,
    ccw,
    oNormalsRotation,
    o,
    getTransformAt(distance, pivot) {
      const turn = (distance / r) * direction;
      const rotation = oNormalsRotation + turn;
      const matrix = rotationAbout(turn, c);
      if (pivot) {
        const shift = new Matrix().rotate(rotation).apply({ x: -pivot.x, y: -pivot.y });
        matrix.translate(shift.x, shift.y);
      }
      return { position: matrix.apply(o), rotation, matrix };
    },
  };
}
