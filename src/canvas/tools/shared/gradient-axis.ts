/*
 * Supplies the plane geometry for placing and turning an axis: projection, rotation, distance and
 * angle. Points may come as pairs or, for rotation, as objects with x and y.
 */
import type { PointLike } from '@/geometry/point';
import { rotatePoint } from '@/geometry/points-and-rects';

export type Pair = readonly [x: number, y: number];

/** Where on the axis the point falls: 0 at its beginning, 1 at its end. */
export function projectionParameter([x, y]: Pair, [x0, y0]: Pair, [x1, y1]: Pair): number {
  const [dx, dy] = [x1 - x0, y1 - y0];
  const t = ((x - x0) * dx + (y - y0) * dy) / (dx * dx + dy * dy);
  // An axis without length gives 0 / 0, and || 0 turns that NaN into the beginning.
  return Math.min(1, Math.max(0, t || 0));
}

const toPoint = (point: Pair | PointLike): PointLike => ('x' in point ? point : { x: point[0], y: point[1] });

export function rotateAbout(center: Pair | PointLike, point: Pair | PointLike, angle: number): [number, number] {
  const { x, y } = rotatePoint(toPoint(point), angle, toPoint(center));
  return [x, y];
}

export function pairDistance(a: Pair, b: Pair): number {
  return Math.hypot(b[0] - a[0], b[1] - a[1]);
}

/** From one vector to the other, 0 to 2π. */
export function angleBetween([ux, uy]: Pair, [vx, vy]: Pair): number {
  const cosine = (ux * vx + uy * vy) / (Math.hypot(ux, uy) * Math.hypot(vx, vy));
  const angle = Math.acos(Math.min(1, Math.max(-1, cosine)));
  // acos reaches only π; a negative cross product means the turn is longer, so (1, 0) to (0, -1)
  // gives 3π/2.
  return ux * vy - uy * vx < 0 ? Math.PI * 2 - angle : angle;
}
