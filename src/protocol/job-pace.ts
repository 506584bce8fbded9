import type { MachineReport } from './machine-report';
import { PROCESSING_EVENT } from './processing';

/** The part of a job's time that is over when a part of its lines is done. See `JobResult.pace`. */
export function timeShare(progress: number, pace: readonly number[] = []): number {
  const [allLines = 0, allSeconds = 0] = pace.slice(-2);
  const done = progress * allLines;
  let before = { line: 0, seconds: 0 };
  for (let at = 0; at < pace.length; at += 2) {
    const next = { line: pace[at], seconds: pace[at + 1] };
    if (next.line >= done && next.line > before.line) {
      const since = ((next.seconds - before.seconds) * (done - before.line)) / (next.line - before.line);
      return (before.seconds + since) / (allSeconds || 1);
    }
    before = next;
  }
  return progress;
}

/**
 * Seconds of its estimate that a job has behind it: the machine's progress tells, since it may be slower or faster than
 * estimated. A job that is over has taken the time that it took.
 */
export function secondsDone(
  { status, progress, time }: Omit<MachineReport, 'taskId'>,
  estimate: number,
  pace?: readonly number[],
): number {
  const { CANCEL_PROCESS, FINISH_PROCESS } = PROCESSING_EVENT;
  if (status === CANCEL_PROCESS || status === FINISH_PROCESS) return time;
  // Nobody knows how long the rest of the lines takes.
  if (!pace?.length) return Math.min(time, progress * estimate);
  return timeShare(progress, pace) * estimate;
}
