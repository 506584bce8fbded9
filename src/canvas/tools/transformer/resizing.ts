/*
 * Turns a pointer position into the matrix that resizes a frame along its own turned axes. The raw
 * factors are raised to the least size, made equal under an aspect lock and then capped by
 * `limit`; as the cap comes last, it wins over the least size.
 */
import { Matrix } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import type { GestureSnapshot } from './gesture-snapshot';
import { HANDLE_DIRECTIONS, type BoxHandleName } from './handle-table';
import { calculateScaleRatio } from './measure';

export interface ResizeOptions {
  handle: BoxHandleName;
  lockAspectRatio: boolean;
  centered: boolean;
  /** No side gets smaller than this, nor than it is if it is smaller already. */
  least: number;
  /** 0 is no limit. */
  most: { width: number; height: number };
}

const isEdge = (handle: string) => /Center|middle/.test(handle);

/** Scales the frame so that the handle lies under the pointer. */
export function resizing(
  { bounds, grip }: GestureSnapshot,
  pointer: PointLike,
  { handle, lockAspectRatio, centered, least, most }: ResizeOptions,
): Matrix {
  const matrix = new Matrix();
  const { width, height } = bounds.innerBounds;
  if (!(width > 0) || !(height > 0)) return matrix;
  let { x: xDir, y: yDir } = HANDLE_DIRECTIONS[handle];
  let { sx, sy } = calculateScaleRatio(pointer, grip, { bounds, xDir, yDir, lockAspectRatio: false });
  // With a least of 20, a width of 100 may shrink to a factor of 0.2, while a width of 10 gets 1
  // and can't shrink.
  const leastX = Math.min(1, least / width);
  const leastY = Math.min(1, least / height);
  sx = Math.max(sx, leastX);
  sy = Math.max(sy, leastY);
  const onEdge = isEdge(handle);
  if (lockAspectRatio) {
    // The axis an edge handle doesn't pull has a factor of 1, so taking the larger one would keep
    // the handle from shrinking the frame.
    const factor = onEdge ? (xDir ? sx : sy) : Math.max(sx, sy);
    sx = sy = Math.max(factor, leastX, leastY);
    // A direction of 0 would skip that axis below, and the lock needs both scaled.
    if (onEdge) xDir = yDir = xDir || yDir;
  }
  ({ sx, sy } = limit({ sx, sy }, { width, height }, most, lockAspectRatio));

  const { rotation, center, topLeft, topRight, bottomLeft } = bounds;
  const about = (corner: PointLike) => (centered || (onEdge && lockAspectRatio) ? center : corner);
  const scaleAbout = (origin: PointLike, x: number, y: number) =>
    matrix.translate(-origin.x, -origin.y).rotate(-rotation).scale(x, y).rotate(rotation).translate(origin.x, origin.y);
  // The side across from the handle stays in place, unless the scaling is about the centre.
  if (xDir && sx) scaleAbout(about(xDir > 0 ? topLeft : topRight), sx, 1);
  if (yDir && sy) scaleAbout(about(yDir > 0 ? topLeft : bottomLeft), 1, sy);
  return matrix;
}

function limit(
  { sx, sy }: { sx: number; sy: number },
  { width, height }: { width: number; height: number },
  most: ResizeOptions['most'],
  lockAspectRatio: boolean,
): { sx: number; sy: number } {
  const mostX = most.width ? most.width / width : Infinity;
  const mostY = most.height ? most.height / height : Infinity;
  if (sx < mostX && sy < mostY) return { sx, sy };
  if (!lockAspectRatio) return { sx: Math.min(sx, mostX), sy: Math.min(sy, mostY) };
  // A frame of 100 by 50 with a most of 300 by 100 turns a factor of 2.5 into 2.
  const factor = Math.min(Math.max(sx, sy), mostX, mostY);
  return { sx: factor, sy: factor };
}
