import { Matrix } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import type { GestureSnapshot } from './gesture-snapshot';
import { FRAME_DEFAULTS } from './handle-table';
import { snapAngle } from './snap-angle';

export interface RotateOptions {
  snaps: number[];
  tolerance: number;
  /** Only in steps of 15 degrees. */
  inSteps: boolean;
}

/** The nearest multiple of the step, the lower one on a tie. */
function snapToMultiple(value: number, step: number): number {
  const below = Math.floor(value / step) * step;
  return value - below <= step / 2 + 1e-12 ? below : below + step;
}

/** By how much, in radians, the frame has to turn so that the handle points to the pointer. */
export function turnTowards(
  { bounds: { center, rotation }, grip }: GestureSnapshot,
  pointer: PointLike,
  { snaps, tolerance, inSteps }: RotateOptions,
): number {
  const direction = ({ x, y }: PointLike) => Math.atan2(y - center.y, x - center.x);
  const target = snapAngle(rotation + direction(pointer) - direction(grip), tolerance, snaps);
  return (inSteps ? snapToMultiple(target, FRAME_DEFAULTS.rotationStep) : target) - rotation;
}

export const rotating = ({ bounds }: GestureSnapshot, angle: number): Matrix =>
  new Matrix().translate(-bounds.center.x, -bounds.center.y).rotate(angle).translate(bounds.center.x, bounds.center.y);
