import { ComputationWorker, KILL_TIME, type ComputationRequest } from './computation-worker';

/** Begins a trace of a computation. */
export type StartSpan = (options: { name: string; attributes: Record<string, string | number | boolean> }) => {
  end(): void;
};

/** What of a request a trace can hold. */
const attributesOf = (payload: object = {}) =>
  Object.fromEntries(
    Object.entries(payload).filter(([, value]) => ['string', 'number', 'boolean'].includes(typeof value)),
  ) as Record<string, string | number | boolean>;

/** Runs what pages want computed, each request in a child process that can be stopped at once. */
export class Computations {
  /** The latest worker of each key; stopping by key reaches only that one. */
  private readonly latest = new Map<string, ComputationWorker>();
  private readonly all = new Set<ComputationWorker>();
  private readonly smartFills = new Map<string, ComputationWorker>();

  constructor(
    private readonly moduleFile: string,
    private readonly startSpan: StartSpan = () => ({ end: () => {} }),
  ) {}

  async run(request: ComputationRequest): Promise<unknown> {
    const { id, method, payload } = request;
    const key = payload?.action ?? id;
    const worker = new ComputationWorker('kvq-worker', this.moduleFile);
    this.latest.set(key, worker);
    this.all.add(worker);
    const span = this.trace(method, payload);
    try {
      console.log('=> KVQ_RPC START', request);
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
      if (this.latest.get(key) === worker) this.latest.delete(key);
    }
  }

  /** Stops the given computations, or all of them. */
  kill(keys?: string[]): void {
    console.log('=> kvq rpc kill', keys);
    if (keys) [keys].flat().forEach(key => this.latest.get(key)?.destroy());
    else this.all.forEach(worker => worker.destroy());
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
    this.all.add(worker);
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
    this.all.forEach(worker => worker.destroy());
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
