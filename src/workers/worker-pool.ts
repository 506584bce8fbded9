import type { PoolReply, PoolTask } from './messages';

export type WorkerFactory = () => Worker;
/** Gives the caller the means to cancel a running task. */
export type AddCallback = (type: string, cancel: () => void) => void;

export interface PoolRequest extends PoolTask {
  addCallback?: AddCallback;
  transfer?: Transferable[];
}

interface WaitingTask extends PoolRequest {
  resolve: (data: any) => void;
  reject: (reason: unknown) => void;
}

/** Runs tasks on a few workers, in order of arrival. They live only while there is work. */
export class WorkerPool {
  private readonly tasks: WaitingTask[] = [];
  private readonly idle: Worker[] = [];
  /** By worker, what cancels its task. */
  private readonly running = new Map<Worker, () => void>();

  constructor(
    private readonly WorkerClass?: WorkerFactory,
    readonly maxWorkersSize = 1,
  ) {}

  executeTask<Result = any>(request: PoolRequest): Promise<Result> {
    if (!this.WorkerClass) return Promise.reject(new Error('WorkerClass is not defined'));
    return new Promise<Result>((resolve, reject) => {
      this.tasks.push({ ...request, resolve, reject });
      this.runNext();
    });
  }

  /** Ends every worker; what ran or waited rejects with "cancel". */
  clearWorkers(): void {
    const tasks = this.tasks.splice(0);
    for (const cancel of [...this.running.values()]) cancel();
    for (const { reject } of tasks) reject(new Error('cancel'));
  }

  private runNext(): void {
    const worker = this.tasks.length > 0 ? this.findWorker() : undefined;
    if (worker) return this.run(worker, this.tasks.shift()!);
    if (this.running.size > 0) return;
    for (const left of this.idle.splice(0)) left.terminate();
  }

  /** Starting one is dear: there are no more than tasks. */
  private findWorker(): Worker | undefined {
    return this.idle.pop() ?? (this.running.size < this.maxWorkersSize ? this.WorkerClass!() : undefined);
  }

  private run(worker: Worker, { type, params, addCallback, transfer = [], resolve, reject }: WaitingTask): void {
    const { port1, port2 } = new MessageChannel();
    let isComputing = false;
    const isOver = () => this.running.get(worker) !== cancel;
    const end = (settle: () => void) => {
      if (isOver()) return;
      this.running.delete(worker);
      port1.close();
      worker.removeEventListener('error', fail);
      // The next task needn't wait for what nobody wants any more.
      if (isComputing) worker.terminate();
      else this.idle.push(worker);
      settle();
      this.runNext();
    };
    const cancel = () => end(() => reject(new Error('cancel')));
    const fail = ({ message }: ErrorEvent) => end(() => reject(new Error(message || 'The worker failed.')));
    const hear = (settle: () => void) => {
      isComputing = false;
      end(settle);
    };

    this.running.set(worker, cancel);
    worker.addEventListener('error', fail);
    port1.onmessage = ({ data: { success, data, error } }: MessageEvent<PoolReply>) =>
      hear(() => (success ? resolve(data) : reject(error ?? new Error(`The worker could not do "${type}".`))));
    port1.onmessageerror = event => hear(() => reject(event));
    addCallback?.(type, cancel);
    if (isOver()) return;
    try {
      worker.postMessage({ type, params } satisfies PoolTask, [port2, ...transfer]);
      isComputing = true;
    } catch (error) {
      end(() => reject(error));
    }
  }
}
