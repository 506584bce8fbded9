import { rm } from 'node:fs/promises';
import type { ComputationRequest } from '@/protocol/host-channels';
import type { RequestContext } from '../request-server';
import { ComputationWorker, KILL_TIME } from './computation-worker';
import { type StartSpan, traceComputation } from './trace-computation';

/** The page that asks. Views may have several. */
export type Asker = Pick<RequestContext, 'viewId' | 'onGone'>;

interface Running {
  /** By which it can be stopped. */
  keys: (string | undefined)[];
  asker?: Asker;
}

/** Runs what pages want computed, each request in a child process that can be stopped at once. */
export class Computations {
  /** In the order in which they began. */
  private readonly all = new Map<ComputationWorker, Running>();
  private readonly askers = new WeakSet<Asker>();

  constructor(
    private readonly moduleFile: string,
    private readonly startSpan?: StartSpan,
  ) {}

  async run(request: ComputationRequest, asker?: Asker): Promise<unknown> {
    const { id, payload } = request;
    const worker = new ComputationWorker('kvq-worker', this.moduleFile);
    this.all.set(worker, { keys: [payload?.action, id], asker });
    if (asker) this.watch(asker);
    const span = traceComputation(this.startSpan, request);
    try {
      console.log('=> KVQ_RPC START', request);
      // If this one is stopped or fails, the last job's result must not pass for its own.
      if (typeof payload?.outputFile === 'string') await rm(payload.outputFile, { force: true });
      const result = await worker.request(request, payload?.killTime || KILL_TIME);
      console.log('=> KVQ_RPC', result);
      return result;
    } catch (error) {
      console.error('=> KVQ_RPC error', error);
      throw error;
    } finally {
      span?.end();
      worker.destroy();
      this.all.delete(worker);
    }
  }

  /** Stops all computations of a view, or of each given key the latest. */
  kill(keys?: string[], viewId?: string): void {
    console.log('=> kvq rpc kill', keys);
    const own = [...this.all].filter(([, running]) => running.asker?.viewId === viewId);
    const chosen = keys ? [keys].flat().map(key => own.findLast(([, running]) => running.keys.includes(key))) : own;
    for (const entry of chosen) entry?.[0].destroy();
  }

  /** Nobody waits for what a page asked that is gone. */
  private watch(asker: Asker): void {
    if (this.askers.has(asker)) return;
    this.askers.add(asker);
    asker.onGone(() => {
      for (const [worker, running] of this.all) if (running.asker === asker) worker.destroy();
    });
  }

  /** The mock-up's pictures; a failure answers nothing, and callers go on without them. */
  async mockup(payload: Record<string, unknown>): Promise<unknown> {
    const worker = new ComputationWorker('kvq-worker', this.moduleFile);
    this.all.set(worker, { keys: [] });
    try {
      return await worker.request({ id: '', method: 'execMockupImgProcessing', payload });
    } catch (error) {
      console.error('=> KVX_RPC_MOCKUP error', error);
      return undefined;
    } finally {
      worker.destroy();
      this.all.delete(worker);
    }
  }

  dispose(): void {
    for (const worker of this.all.keys()) worker.destroy();
  }
}
