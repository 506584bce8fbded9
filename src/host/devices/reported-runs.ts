import type { MachineReport } from '@/protocol/machine-report';
import { PROCESSING_EVENT } from '@/protocol/processing';

/** What a machine's report says of jobs, and of the way round them. */

const { BEFORE_START, START_PROCESS, PAUSE_PROCESS, FRAME_READY, FRAME_WORKING, PAUSED, PRINTING } = PROCESSING_EVENT;
const JOB: string[] = [BEFORE_START, START_PROCESS, PAUSE_PROCESS];
const FRAMING: string[] = [FRAME_READY, FRAME_WORKING];
const MOVING: string[] = [...FRAMING, BEFORE_START, START_PROCESS, PRINTING];
const HELD: string[] = [PAUSE_PROCESS, PAUSED];

/** Stands for the way round a job, which bears the same name on every machine. */
export const FRAME = '';

export type Run = Pick<MachineReport, 'status' | 'time'>;

const isAt = (states: string[], run?: Run): boolean => run !== undefined && states.includes(run.status);
export const isMoving = (run?: Run): boolean => isAt(MOVING, run);
export const isHeld = (run?: Run): boolean => isAt(HELD, run);
export const isFraming = (report?: MachineReport): boolean => isAt(FRAMING, report);
export const isAtJob = (report?: MachineReport): boolean => isAt(JOB, report);
/** Also one that is held, or waits in a queue. */
export const hasJob = (report?: MachineReport): boolean =>
  isAtJob(report) || Boolean(report?.prints?.some(({ ended }) => !ended));

/** What becomes of a job that the machine has, also of one that waits. */
export function runOf(report: MachineReport | undefined, job: string): Run | undefined {
  const print = report?.prints?.find(({ taskId, ended }) => taskId === job && !ended);
  if (print) return print;
  const isIt = isFraming(report) ? job === FRAME : isAtJob(report) && report?.taskId === job;
  return isIt ? report : undefined;
}

/** Also of a job that has ended already. */
export const tellsOf = (report: MachineReport | undefined, job: string): boolean =>
  report?.taskId === job || Boolean(report?.prints?.some(({ taskId }) => taskId === job));
