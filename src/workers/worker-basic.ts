import EventEmitter from 'eventemitter3';
import { PendingRequests } from '@/protocol/correlation';
import type { WorkerReply } from './messages';
import type { WorkerFactory } from './worker-pool';

/**
 * Client of one long-lived worker. "message" carries what the worker says unasked,
 * "error" its uncaught failures.
 */
export class WorkerBasic extends EventEmitter {
  worker: Worker | undefined;
  private readonly pending = new PendingRequests<unknown>();

  constructor(create: WorkerFactory) {
    super();
    this.worker = create();
    this.worker.addEventListener('message', this.receive);
    this.worker.addEventListener('error', event => {
      console.error('=> WorkerBasic error', event.message);
      // Handlers answer their failures: this worker could not be loaded, or has broken off.
      this.pending.rejectAll(new Error(event.message || 'The worker failed.'));
      this.emit('error', event);
    });
  }

  /** A `timeout` of 0 waits without limit. */
  request<Result = unknown>(
    message: { type: string; data?: unknown; transfer?: Transferable[] },
    timeout = 0,
  ): Promise<Result> {
    const { worker } = this;
    if (!worker) return Promise.reject(new Error('worker is not define.'));
    const { transfer = [], ...body } = message;
    const { id: reqId, reply } = this.pending.add({
      id: crypto.randomUUID(),
      timeout,
      timeoutMessage: 'worker request error',
    });
    try {
      worker.postMessage({ ...body, reqId }, transfer);
    } catch (error) {
      this.pending.reject(reqId, error);
    }
    return reply as Promise<Result>;
  }

  destroy(): void {
    this.pending.rejectAll(new Error('worker did destroy'));
    this.removeAllListeners();
    this.worker?.terminate();
    this.worker = undefined;
  }

  private readonly receive = ({ data: message }: MessageEvent<WorkerReply>) => {
    if (!message?.reqId) {
      this.emit('message', message);
    } else if (message.error || message.type === 'error') {
      console.error('=> worker request failed', message.type, message.error);
      this.pending.reject(message.reqId, message.error ?? message.data ?? new Error('worker request error'));
    } else {
      this.pending.resolve(message.reqId, message.data);
    }
  };
}
