import type { PathCommand } from './path-command';
import type { MatrixLike } from './matrix';

export interface ArcCenterForm {
  cx: number;
  cy: number;
  /** Radii after the enlargement that lets the arc reach both ends. */
  rx: number;
  ry: number;
  startAngle: number;
  endAngle: number;
  xAxisRotation: number;
  anticlockwise: boolean;
}

function vectorAngle(x: number, y: number): number {
  const cos = Math.min(1, Math.max(-1, x / Math.hypot(x, y)));
  return y < 0 ? -Math.acos(cos) : Math.acos(cos);
}

/**
 * Converts an arc given by its end points to centre form. Angles are radians. For the flags of SVG pass
 * `anticlockwise` = not sweep.
 */
export function arcEndpointToCenter(
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  rx: number,
  ry: number,
  rotation = 0,
  anticlockwise = false,
  largeArc = false,
): ArcCenterForm {
  const cos = Math.cos(rotation);
  const sin = Math.sin(rotation);
  const halfX = (x1 - x2) / 2;
  const halfY = (y1 - y2) / 2;
  const px = cos * halfX + sin * halfY;
  const py = cos * halfY - sin * halfX;

  const lambda = (px / rx) ** 2 + (py / ry) ** 2;
  if (lambda > 1) {
    rx *= Math.sqrt(lambda);
    ry *= Math.sqrt(lambda);
  }

  const spread = rx * rx * py * py + ry * ry * px * px;
  let factor = 0;
  // Radii that just reach leave only rounding errors here, whose root would move the centre.
  if (lambda < 1 && spread > 0) factor = Math.sqrt(Math.abs(rx * rx * ry * ry - spread) / spread);
  if (anticlockwise !== largeArc) factor = -factor;
  const ox = (factor * rx * py) / ry;
  const oy = (-factor * ry * px) / rx;

  const startAngle = vectorAngle((px - ox) / rx, (py - oy) / ry);
  let endAngle = vectorAngle((-px - ox) / rx, (-py - oy) / ry);
  if (anticlockwise && endAngle > startAngle) endAngle -= Math.PI * 2;
  else if (!anticlockwise && startAngle > endAngle) endAngle += Math.PI * 2;

  return {
    cx: cos * ox - sin * oy + (x1 + x2) / 2,
    cy: sin * ox + cos * oy + (y1 + y2) / 2,
    rx,
    ry,
    startAngle,
    endAngle,
    xAxisRotation: rotation,
    anticlockwise,
  };
}

/** The same for the values of an arc command: radii, degrees, the flags 0 or 1, and the end. */
export function centerOfArc(values: readonly number[], from: readonly number[]): ArcCenterForm {
  const [rx, ry, degrees, large, sweep, x, y] = values;
  const rotation = (degrees * Math.PI) / 180;
  return arcEndpointToCenter(from[0], from[1], x, y, Math.abs(rx), Math.abs(ry), rotation, !sweep, !!large);
}

/** Whether an arc from `from` is drawn as a straight line: no radius, no distance or next to no sweep. */
export function isArcCommandDegenerate(arc: PathCommand, from: readonly number[] = [0, 0]): boolean {
  const [rx, ry, , , , x, y] = arc.values;
  if (!rx || !ry) return true;
  if (Math.fround(from[0]) === Math.fround(x) && Math.fround(from[1]) === Math.fround(y)) return true;
  const { startAngle, endAngle } = centerOfArc(arc.values, from);
  return Math.abs(endAngle - startAngle) < Math.PI / 1e6;
}

/** The cubic curves (or the one line) that draw an arc which starts at `from`. */
export function arcToCurves(arc: PathCommand, from: readonly number[] = [0, 0]): PathCommand[] {
  const [x, y] = arc.values.slice(5);
  if (!arc.values.every(Number.isFinite) || arc.values.length < 7) {
    console.error('Invalid arc:', arc.values);
    return [];
  }
  if (isArcCommandDegenerate(arc, from)) return [{ type: 'L', values: [x, y] }];

  const { cx, cy, rx, ry, startAngle, endAngle, xAxisRotation } = centerOfArc(arc.values, from);
  const { curves } = ellipseToCurves(cx, cy, rx, ry, startAngle, endAngle - startAngle, xAxisRotation);
  curves[curves.length - 1].splice(4, 2, x, y);
  return curves.map(values => ({ type: 'C', values }));
}

export interface EllipseCurves {
  startX: number;
  startY: number;
  /** The six values of each cubic curve. */
  curves: number[][];
}

/** From this radius on, the curve for a quarter of an ellipse is a hundredth of a unit off; for an eighth, a 64th of that. */
const LARGEST_QUARTER = 30;

/** Draws part of an ellipse as cubic curves, each a quarter or an eighth at most; angles in radians. */
export function ellipseToCurves(
  cx: number,
  cy: number,
  rx: number,
  ry: number,
  startAngle: number,
  sweep: number,
  rotation = 0,
): EllipseCurves {
  const largestStep = Math.max(rx, ry) > LARGEST_QUARTER ? Math.PI / 4 : Math.PI / 2;
  const count = Math.max(1, Math.ceil(Math.abs(sweep) / largestStep - 1e-9));
  const step = sweep / count;
  const handle = (4 / 3) * Math.tan(step / 4);
  const ax = rx * Math.cos(rotation);
  const ay = rx * Math.sin(rotation);
  const bx = -ry * Math.sin(rotation);
  const by = ry * Math.cos(rotation);
  const mapX = (u: number, v: number) => cx + ax * u + bx * v;
  const mapY = (u: number, v: number) => cy + ay * u + by * v;

  const curves: number[][] = [];
  for (let i = 0; i < count; i++) {
    const c1 = Math.cos(startAngle + step * i);
    const s1 = Math.sin(startAngle + step * i);
    const c2 = Math.cos(startAngle + step * (i + 1));
    const s2 = Math.sin(startAngle + step * (i + 1));
    const [u1, v1] = [c1 - handle * s1, s1 + handle * c1];
    const [u2, v2] = [c2 + handle * s2, s2 - handle * c2];
    curves.push([mapX(u1, v1), mapY(u1, v1), mapX(u2, v2), mapY(u2, v2), mapX(c2, s2), mapY(c2, s2)]);
  }
  const [cos, sin] = [Math.cos(startAngle), Math.sin(startAngle)];
  return { startX: mapX(cos, sin), startY: mapY(cos, sin), curves };
}

/** Maps the values of an arc command in place; an affine map turns an ellipse into an ellipse. */
export function transformArcValues(values: number[], m: MatrixLike): void {
  const [rx, ry, degrees, , sweep, x, y] = values as [number, number, number, number, number, number, number];
  values[5] = m.a * x + m.c * y + m.tx;
  values[6] = m.b * x + m.d * y + m.ty;
  // It stands for a straight line, which rounding errors in its radii would turn into a huge curve.
  if (!rx || !ry) return;
  const cos = Math.cos((degrees * Math.PI) / 180);
  const sin = Math.sin((degrees * Math.PI) / 180);
  const ux = rx * (m.a * cos + m.c * sin);
  const uy = rx * (m.b * cos + m.d * sin);
  const vx = ry * (m.c * cos - m.a * sin);
  const vy = ry * (m.d * cos - m.b * sin);
  // The mapped ellipse is u·cos θ + v·sin θ; at this θ it is on one of its own axes.
  const difference = ux * ux + uy * uy - vx * vx - vy * vy;
  const product = 2 * (ux * vx + uy * vy);
  const theta =
    Math.hypot(difference, product) < 1e-12 * (ux * ux + uy * uy + vx * vx + vy * vy)
      ? 0
      : Math.atan2(product, difference) / 2;
  const c = Math.cos(theta);
  const s = Math.sin(theta);
  const axisX = ux * c + vx * s;
  const axisY = uy * c + vy * s;
  values[0] = Math.hypot(axisX, axisY);
  values[1] = Math.hypot(vx * c - ux * s, vy * c - uy * s);
  values[2] = (Math.atan2(axisY, axisX) * 180) / Math.PI;
  if (m.a * m.d - m.b * m.c < 0) values[4] = sweep ? 0 : 1;
}
