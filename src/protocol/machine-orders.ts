import type { Print } from './machine-commands';
import { PROCESSING_EVENT } from './processing';

/**
 * What a machine's package hands over once, when the machine is connected: from then on the host can steer it and knows
 * what it does, whatever becomes of the page.
 */
export interface MachineOrders {
  /** The commands, as they go out. */
  /** Begins with the job that it has got, whose id follows between quotes. */
  start?: string;
  /** Shows the way round a job, with the file whose MD5 may follow between quotes. */
  frame?: string;
  pause?: string;
  resume?: string;
  /** Pause and Continue are followed by their job's id between quotes: a late one mustn't hit the next job. */
  namesJobs?: boolean;
  stop: string;
  /**
   * Ends one job, whose id follows between quotes, also while it waits. For machines that begin with the next one by
   * themselves: a Stop that is said again would hit that.
   */
  withdraw?: string;
  protocol?: Record<string, unknown>;
  /** What the machine says to an order that it carries out. */
  confirmed: string;
  /** The word before each report, which is a `MachineReport` as JSON. Sent by itself, it asks for one. */
  report: string;
  /** Which machine it is, whatever way leads to it. */
  machine: string;
  /** Asks what the machine says of itself: JSON with its `snCode`, if it has one. Then `machine` ends on that. */
  facts: string;
}

/** Why a machine takes no new firmware now. */
export const HAS_JOB = 'The machine is at work.';
/** Begins the error of an order that a machine has got and doesn't carry out. After any other one, it may. */
export const REFUSES = 'The machine refuses';

export type OrderName = 'start' | 'frame' | 'pause' | 'resume' | 'stop';

/** What a machine does now. The last one is the record of its job; whatever pages show comes from it. */
export interface MachineReport {
  /** A value of PROCESSING_EVENT. */
  status: string;
  taskId: string;
  progress: number;
  /** Seconds that the job has been worked on. */
  time: number;
  /** Of machines with a queue: all that it holds, and what has ended lately. */
  prints?: Print[];
}

const numberIn = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : 0);
const textIn = (value: unknown) => (typeof value === 'string' ? value : '');

/**
 * The report that a machine has sent as JSON, with all that others rely on: what one machine says mustn't keep anybody
 * from stopping another. Nothing when it is none, or was cut off on its way: the next one comes soon.
 */
export function readReport(text: string): MachineReport | undefined {
  try {
    const told = JSON.parse(text) as Partial<Record<keyof MachineReport, unknown>>;
    const { status, taskId, progress, time, prints } = told;
    if (typeof status !== 'string') return undefined;
    const isPrint = (print: Partial<Print> | null) => typeof print?.taskId === 'string';
    return {
      ...told,
      status,
      taskId: textIn(taskId),
      progress: numberIn(progress),
      time: numberIn(time),
      prints: Array.isArray(prints) ? (prints as Print[]).filter(isPrint) : undefined,
    };
  } catch {
    return undefined;
  }
}

/**
 * An alarm in the middle of a job, as when somebody opens the lid, only holds it: it may go on afterwards, and has to be
 * stoppable until then. `job` is the one that the machine had before. A printer says itself whether it has been withdrawn.
 */
export function heldByAlarm<Report extends Pick<MachineReport, 'status' | 'taskId' | 'prints'>>(
  report: Report,
  job?: string,
): Report {
  const isOver = report.prints?.some(({ taskId, ended }) => taskId === job && ended);
  const isHeld = report.status === PROCESSING_EVENT.ERROR && Boolean(job) && report.taskId === job && !isOver;
  return isHeld ? { ...report, status: PROCESSING_EVENT.PAUSE_PROCESS } : report;
}

/**
 * What has become of its job. A machine that rests, or gives an alarm after that, tells no longer how it has ended, and the
 * report may be lost.
 */
export function jobStatus({ status, progress }: Pick<MachineReport, 'status' | 'progress'>): string {
  const { IDLE, SLEEP, ERROR, CANCEL_PROCESS, FINISH_PROCESS } = PROCESSING_EVENT;
  if (status !== IDLE && status !== SLEEP && status !== ERROR) return status;
  return progress < 1 ? CANCEL_PROCESS : FINISH_PROCESS;
}

/** The part of a job's time that is over when a part of its lines is done. See `JobResult.pace`. */
export function timeShare(progress: number, pace: readonly number[] = []): number {
  const [lines = 0, seconds = 0] = pace.slice(-2);
  const done = progress * lines;
  let [fromLine, from] = [0, 0];
  for (let at = 0; at < pace.length; at += 2) {
    const [line, time] = [pace[at], pace[at + 1]];
    if (line >= done && line > fromLine)
      return (from + ((time - from) * (done - fromLine)) / (line - fromLine)) / (seconds || 1);
    [fromLine, from] = [line, time];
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

/**
 * The list of jobs knows the job, its project's page also the connection. Which job is meant counts for machines that
 * begin with the next one by themselves.
 */
export interface OrderTarget {
  taskId?: string;
  connectIdentity?: string;
  /** MD5 of the file with the way round a job, which another computer may have replaced. */
  file?: string;
}

/** What the host tells the list of jobs. */
export interface JobReport {
  id: string;
  currentStatus: string;
  /** Seconds, pauses left out. */
  worked: number;
  progress: number;
  prints?: Print[];
}
