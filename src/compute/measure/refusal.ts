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

/** Gives the bounds of a job that burns, all of it within the work area. */
export const checkBounds = (bounds: JobBounds | undefined, area: JobBounds | undefined): JobBounds => {
  if (!bounds) throw new Refusal('nothingBurns', 'Nothing of the job burns.');
  const isWithin =
    !area ||
    (bounds.x >= area.x - ROUNDING &&
      bounds.y >= area.y - ROUNDING &&
      bounds.x + bounds.width <= area.x + area.width + ROUNDING &&
      bounds.y + bounds.height <= area.y + area.height + ROUNDING);
  if (!isWithin) throw new Refusal('outsideArea', 'The job leaves the work area.');
  return bounds;
};

export const failure = (error: unknown): JobResult => ({
  code: -1,
  gcode: '',
  msg: error instanceof Error ? error.message : String(error),
  ...(error instanceof Refusal && { reason: error.reason }),
});
