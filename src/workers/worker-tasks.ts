import { PendingRequests } from '@/protocol/correlation';

/** One worker, made when it is first asked and again after a failure. Every request is answered or fails. */
export class WorkerTasks {
  readonly #pending = new PendingRequests<unknown>();
  #worker: Worker | undefined;

  constructor(private readonly create: () => Worker) {}

  ask<T>(type: string, data: unknown, transfer: Transferable[] = []): Promise<T> {
    this.#worker ??= this.#start();
    const { id, reply } = this.#pending.add();
    this.#worker.postMessage({ type, reqId: id, data }, transfer);
    return reply as Promise<T>;
  }

  /** Frees the worker's memory; what still waits fails. */
  end(reason = new Error('The worker was ended')): void {
    this.#worker?.terminate();
    this.#worker = undefined;
    this.#pending.rejectAll(reason);
  }

  #start(): Worker {
    const worker = this.create();
    worker.addEventListener('message', ({ data: { reqId, error, data } }) =>
      error ? this.#pending.reject(reqId, error) : this.#pending.resolve(reqId, data),
    );
    worker.addEventListener('error', event => this.end(new Error(event.message || 'The worker failed')));
    return worker;
  }
}
