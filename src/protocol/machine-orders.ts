import { PROCESSING_EVENT } from './processing';

/**
 * What a machine's package hands over once, when the machine is connected: from then on the host can steer it and knows
 * what it does, whatever becomes of the page.
 */
export interface MachineOrders {
  /** The commands, as they go out. */
  frame?: string;
  pause?: string;
  resume?: string;
  stop: string;
  protocol?: Record<string, unknown>;
  /** What the machine says to an order that it carries out. */
  confirmed: string;
  /** The word before each report, which is a `MachineReport` as JSON. Sent by itself, it asks for one. */
  report: string;
}

export type OrderName = 'frame' | 'pause' | 'resume' | 'stop';

/** What a machine does now. The last one is the record of its job; whatever pages show comes from it. */
export interface MachineReport {
  /** A value of PROCESSING_EVENT. */
  status: string;
  taskId: string;
  progress: number;
  /** Seconds that the job has been worked on. */
  time: number;
}

/** What has become of its job. A machine that rests tells no longer how that has ended, and the report may be lost. */
export function jobStatus({ status, progress }: Pick<MachineReport, 'status' | 'progress'>): string {
  const { IDLE, SLEEP, CANCEL_PROCESS, FINISH_PROCESS } = PROCESSING_EVENT;
  if (status !== IDLE && status !== SLEEP) return status;
  return progress < 1 ? CANCEL_PROCESS : FINISH_PROCESS;
}

/**
 * Seconds of its estimate that a job has behind it: never more than the machine's progress says, since it may be slower
 * than estimated. A job that is over has taken the time that it took.
 */
export function secondsDone({ status, progress, time }: Omit<MachineReport, 'taskId'>, estimate: number): number {
  const { CANCEL_PROCESS, FINISH_PROCESS } = PROCESSING_EVENT;
  return status === CANCEL_PROCESS || status === FINISH_PROCESS ? time : Math.min(time, progress * estimate);
}

/** The list of jobs knows the job, its project's page the connection. */
export type OrderTarget = { taskId: string } | { connectIdentity: string };

/** What the host tells the list of jobs. */
export interface JobReport {
  id: string;
  currentStatus: string;
  /** Seconds, pauses left out. */
  worked: number;
  progress: number;
}
