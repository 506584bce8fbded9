import { rm } from 'node:fs/promises';
import type { ComputationRequest } from '@/protocol/host-channels';
import type { RequestContext } from '../request-server';
import { ComputationWorker, KILL_TIME } from './computation-worker';

/** Begins a trace of a computation. */
export type StartSpan = (options: { name: string; attributes: Record<string, string | number | boolean> }) => {
  end(): void;
};

/** What of a request a trace can hold. */
const attributesOf = (payload: object = {}) =>
  Object.fromEntries(
    Object.entries(payload).filter(([, value]) => ['string', 'number', 'boolean'].includes(typeof value)),
  ) as Record<string, string | number | boolean>;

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
  private readonly smartFills = new Map<string, ComputationWorker>();

  constructor(
    private readonly moduleFile: string,
    private readonly startSpan: StartSpan = () => ({ end: () => {} }),
  ) {}

  async run(request: ComputationRequest, asker?: Asker): Promise<unknown> {
    const { id, method, payload } = request;
    const worker = new ComputationWorker('kvq-worker', this.moduleFile);
    this.all.set(worker, { keys: [payload?.action, id], asker });
    if (asker) this.watch(asker);
    const span = this.trace(method, payload);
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
      span.end();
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

  /** Smart fill asks again and again about the same drawing, so its worker stays between requests. */
  async smartFill({ id, method, payload }: ComputationRequest): Promise<unknown> {
    const { action, shouldDestroy, payload: record } = payload ?? {};
    const key = id || action || '';
    if (action === 'Destroy') {
      this.destroySmartFill(key);
      return { code: 0 };
    }
    let worker = this.smartFills.get(key);
    if (!worker?.isAlive) {
      console.log('=> create smart fill worker', key);
      worker = new ComputationWorker('kvq-worker', this.moduleFile);
      this.smartFills.set(key, worker);
    }
    const current = worker;
    const span = this.trace(method, payload);
    try {
      const result = await current.request({ id, method, payload: { action, payload: record } });
      console.log('=> SMART_FILL', result);
      return result;
    } catch (error) {
      console.error('=> SMART_FILL error', error);
      throw error;
    } finally {
      span.end();
      if (shouldDestroy || !current.isAlive) {
        current.destroy();
        if (this.smartFills.get(key) === current) this.smartFills.delete(key);
      }
    }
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
    this.smartFills.forEach(worker => worker.destroy());
    this.smartFills.clear();
  }

  private trace(method: string, payload: ComputationRequest['payload']) {
    return this.startSpan({
      name: `app:main:kvq:${method}:${payload?.action ?? ''}`,
      attributes: attributesOf(payload),
    });
  }

  private destroySmartFill(key: string): void {
    console.log('=> destroy smart fill worker', key);
    this.smartFills.get(key)?.destroy();
    this.smartFills.delete(key);
  }
}
