import type { Print } from './machine-commands';
import { PROCESSING_EVENT } from './processing';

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

/** What the host tells the list of jobs. */
export interface JobReport {
  id: string;
  currentStatus: string;
  /** Seconds, pauses left out. */
  worked: number;
  progress: number;
  prints?: Print[];
}
