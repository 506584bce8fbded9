import type { JobBounds, JobRefusal, JobResult } from '@/protocol/job-manifest';

/** A job that could be read but must not run. */
class Refusal extends Error {
  constructor(
    readonly reason: JobRefusal,
    message: string,
  ) {
    super(message);
  }
}

/** G-code is written in thousandths of a millimetre, and scan lines in hundredths. */
const ROUNDING = 0.01;

/**
 * Gives the bounds of a job that burns, all of it within the work area. Around a body the drawing's height has nothing to
 * do with that of the area; along it the head has only that.
 */
export const checkBounds = (
  bounds: JobBounds | undefined,
  area: JobBounds | undefined,
  isAroundBody = false,
): JobBounds => {
  if (!bounds) throw new Refusal('nothingBurns', 'Nothing of the job burns.');
  const isWithin = (start: number, length: number, from: number, room: number) =>
    start >= from - ROUNDING && start + length <= from + room + ROUNDING;
  const fits =
    !area ||
    (isWithin(bounds.x, bounds.width, area.x, area.width) &&
      (isAroundBody || isWithin(bounds.y, bounds.height, area.y, area.height)));
  if (!fits) throw new Refusal('outsideArea', 'The job leaves the work area.');
  return bounds;
};

export const failure = (error: unknown): JobResult => ({
  code: -1,
  gcode: '',
  msg: error instanceof Error ? error.message : String(error),
  ...(error instanceof Refusal && { reason: error.reason }),
});
