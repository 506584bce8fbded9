/**
 * What a machine's package hands over once, when the machine is connected: from then on the host can steer it and knows
 * what it does, whatever becomes of the page. Commands stand here as they go out.
 */
export interface MachineOrders {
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
