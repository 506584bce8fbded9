import type { PoolReply } from './messages';

export type WorkerFactory = () => Worker;
/** Gives the caller the means to cancel a running task. */
export type AddCallback = (type: string, cancel: () => void) => void;

export interface PoolRequest {
  type: string;
  params: unknown[];
  addCallback?: AddCallback;
  transfer?: Transferable[];
}

interface QueuedTask extends PoolRequest {
  resolve: (data: any) => void;
  reject: (reason: unknown) => void;
}

interface Instance {
  pid: string;
  worker: Worker;
}

/** Runs tasks on a few worker instances, in order of arrival. The instances live only while there is work. */
export class WorkerPool {
  readonly workers: { busyness: Instance[]; idle: Instance[] } = { busyness: [], idle: [] };
  readonly tasks: QueuedTask[] = [];
  private readonly running = new Map<Instance, (reason: unknown) => void>();

  constructor(
    readonly WorkerClass?: WorkerFactory,
    readonly maxWorkersSize = WorkerClass ? 1 : 2,
  ) {}

  /** True when no worker instance exists. */
  get workerDone(): boolean {
    return this.workers.busyness.length + this.workers.idle.length === 0;
  }

  executeTask<Result = any>(request: PoolRequest): Promise<Result> {
    const create = this.WorkerClass;
    if (!create) return Promise.reject(new Error('WorkerClass is not defined'));
    return new Promise<Result>((resolve, reject) => {
      // Starting a worker is dear: no more of them than there are tasks.
      const { busyness, idle } = this.workers;
      if (idle.length === 0 && busyness.length < this.maxWorkersSize)
        idle.push({ pid: crypto.randomUUID(), worker: create() });
      this.tasks.push({ ...request, resolve, reject });
      this.runNext();
    });
  }

  /** Ends every instance; what ran or waited rejects with "cancel". */
  clearWorkers(): void {
    const stopped = [...this.running.values(), ...this.tasks.splice(0).map(task => task.reject)];
    this.terminateAll();
    for (const reject of stopped) reject(new Error('cancel'));
  }

  private runNext(): void {
    const instance = this.workers.idle[0];
    const task = instance && this.tasks.shift();
    if (task) this.run(instance, task);
  }

  private run(instance: Instance, { type, params, addCallback, transfer = [], resolve, reject }: QueuedTask): void {
    const { port1, port2 } = new MessageChannel();
    this.workers.idle.splice(this.workers.idle.indexOf(instance), 1);
    this.workers.busyness.push(instance);

    let isEnded = false;
    const end = (settle: () => void, isUsable = true) => {
      if (isEnded) return;
      isEnded = true;
      this.running.delete(instance);
      port1.close();
      instance.worker.removeEventListener('error', fail);
      this.release(instance, isUsable);
      settle();
    };
    const fail = (event: ErrorEvent) => end(() => reject(new Error(event.message || 'The worker failed.')), false);

    this.running.set(instance, reason => {
      isEnded = true;
      port1.close();
      reject(reason);
    });
    instance.worker.addEventListener('error', fail);
    port1.onmessage = ({ data: reply }: MessageEvent<PoolReply>) =>
      end(() =>
        reply.success === false
          ? reject(reply.error ?? new Error(`The worker could not do "${type}".`))
          : resolve(reply.data),
      );
    port1.onmessageerror = event => end(() => reject(event));
    // A cancelled instance still computes: it is replaced, so that the next task needn't wait for it.
    let isComputing = false;
    addCallback?.(type, () => end(() => reject(new Error('cancel')), !isComputing));
    if (isEnded) return;
    try {
      isComputing = true;
      instance.worker.postMessage({ type, params, pid: instance.pid }, [port2, ...transfer]);
    } catch (error) {
      end(() => reject(error));
    }
  }

  private release(instance: Instance, isUsable: boolean): void {
    const { busyness, idle } = this.workers;
    busyness.splice(busyness.indexOf(instance), 1);
    if (isUsable) idle.push(instance);
    else instance.worker.terminate();
    if (!isUsable && this.tasks.length > 0 && this.WorkerClass)
      idle.push({ pid: crypto.randomUUID(), worker: this.WorkerClass() });
    this.runNext();
    if (busyness.length === 0) this.terminateAll();
  }

  private terminateAll(): void {
    for (const { worker } of [...this.workers.busyness, ...this.workers.idle]) worker.terminate();
    this.workers.busyness.length = 0;
    this.workers.idle.length = 0;
    this.running.clear();
  }
}
