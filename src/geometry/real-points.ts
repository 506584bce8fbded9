import { exactCurves } from './curve-settings';
import { CurvePoints } from './flatten';
import { Matrix } from './matrix';
import type { PointLike } from './point';

/** What drawn points are taken from. */
export interface PointSource {
  readonly worldTransform: Matrix;
  readonly isClosePath?: boolean;
  readonly exportOption?: { removeSamePoint?: boolean };
  /** The point lists of all drawn shapes in one: x0, y0, x1, y1, … */
  getOriginalPoints(curves?: CurvePoints): ArrayLike<number>;
}

/** Maps points from the element's coordinates to the container's, in place. */
export function mapPointsToContainer<T extends PointLike>(
  points: T[],
  element: { readonly worldTransform: Matrix },
  container: { readonly worldTransform: Matrix },
): T[] {
  const matrix = Matrix.from(container.worldTransform).invert().append(element.worldTransform);
  for (const point of points) matrix.apply(point, point);
  return points;
}

/** How many units of the container a unit of the element is long at most. */
export function scaleWithin(
  element: { readonly worldTransform: Matrix },
  container: { readonly worldTransform: Matrix },
): number {
  const { a, b, c, d } = Matrix.from(container.worldTransform).invert().append(element.worldTransform);
  return Math.max(Math.hypot(a, b), Math.hypot(c, d));
}

/** The drawn points of a vector element as one contour, in its own coordinates or in a container's. */
export function getGraphicRealPoints(
  graphic: PointSource,
  container?: { readonly worldTransform: Matrix } | null,
): PointLike[][] {
  const flat = graphic.getOriginalPoints(new CurvePoints(container && exactCurves(scaleWithin(graphic, container))));
  let points: PointLike[] = [];
  for (let i = 0; i + 1 < flat.length; i += 2) {
    if (Number.isNaN(flat[i]) || Number.isNaN(flat[i + 1])) console.error('A drawn point without a place:', graphic);
    else points.push({ x: flat[i], y: flat[i + 1] });
  }
  if (container) mapPointsToContainer(points, graphic, container);
  if (graphic.exportOption?.removeSamePoint) {
    // Only neighbours: an outline may well come back to a point that it has passed.
    const isSame = (p: PointLike, q?: PointLike) => p.x === q?.x && p.y === q.y;
    points = points.filter((point, i) => !isSame(point, points[i - 1]));
    if (graphic.isClosePath && points.length > 1 && isSame(points[0], points.at(-1))) points.pop();
  }
  return [points];
}
