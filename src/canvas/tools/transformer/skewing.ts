/*
 * Turns a pointer position into a snapped skew angle, and that angle into a matrix that shears
 * about the selection's centre.
 */
import { Matrix } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import type { GestureSnapshot } from './gesture-snapshot';
import { snapAngle } from './snap-angle';

export type SkewHandle = 'skewHorizontal' | 'skewVertical';

const skewXMatrix = (angle: number) => new Matrix(1, 0, Math.tan(angle), 1, 0, 0);
const skewYMatrix = (angle: number) => new Matrix(1, Math.tan(angle), 0, 1, 0, 0);

/** The angle that the pointer gives a skew handle, in radians. */
export function skewTowards(
  { bounds: { center } }: GestureSnapshot,
  handle: SkewHandle,
  pointer: PointLike,
  { snaps, tolerance }: { snaps: number[]; tolerance: number },
): number {
  const direction = Math.atan2(pointer.y - center.y, pointer.x - center.x);
  // At rest the vertical handle lies a quarter turn from the x axis, so that much is taken off.
  return snapAngle(handle === 'skewHorizontal' ? direction : direction - Math.PI / 2, tolerance, snaps);
}

export function skewing(
  { bounds: { center }, skewX, skewY }: GestureSnapshot,
  handle: SkewHandle,
  angle: number,
): Matrix {
  const matrix = new Matrix().translate(-center.x, -center.y);
  // The angle is absolute, so the snapshot's own skew is taken back first. From 0 to 45 degrees, a
  // point 10 right of the centre moves 10 down.
  if (handle === 'skewHorizontal') matrix.prepend(skewYMatrix(-skewX)).prepend(skewYMatrix(angle));
  else matrix.prepend(skewXMatrix(skewY)).prepend(skewXMatrix(-angle));
  return matrix.translate(center.x, center.y);
}
