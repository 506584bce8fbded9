/** Task of a worker pool, posted with one end of a channel of its own. */
export interface PoolTask {
  /** The worker's handler. */
  type: string;
  /** Handed to the handler one by one. */
  params: unknown[];
}

export interface PoolReply {
  success: boolean;
  data: unknown;
  /** Why the handler failed. */
  error?: unknown;
}

export interface WorkerRequest {
  type: string;
  reqId: string;
  data?: unknown;
}

/** Without a `reqId` it is an event of the worker, no reply. */
export interface WorkerReply {
  type: string;
  reqId?: string;
  data?: unknown;
  error?: unknown;
}
