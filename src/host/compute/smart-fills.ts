/*
 * Runs requests in workers that outlive them, one worker for each key. The key is the request's id
 * or, without one, its action. A later request with the same key reuses the worker while it is
 * alive; otherwise a new one takes its place.
 */
import type { ComputationRequest } from '@/protocol/host-channels';
import { ComputationWorker } from './computation-worker';
import { type StartSpan, traceComputation } from './trace-computation';

/** Smart fill asks again and again about the same drawing, so its worker stays between requests. */
export class SmartFills {
  private readonly workers = new Map<string, ComputationWorker>();

  constructor(
    private readonly moduleFile: string,
    private readonly startSpan?: StartSpan,
  ) {}

  async run(request: ComputationRequest): Promise<unknown> {
    const { id, method, payload: { action, shouldDestroy, payload } = {} } = request;
    const key = id || action || '';
    // Answered without a worker, and in the same way when none is known under the key.
    if (action === 'Destroy') {
      console.log('=> destroy smart fill worker', key);
      this.destroy(key);
      return { code: 0 };
    }
    const worker = this.workerFor(key);
    const span = traceComputation(this.startSpan, request);
    try {
      const result = await worker.request({ id, method, payload: { action, payload } });
      console.log('=> SMART_FILL', result);
      return result;
    } catch (error) {
      console.error('=> SMART_FILL error', error);
      throw error;
    } finally {
      span?.end();
      // This also rejects other requests that still wait for the same worker.
      if (shouldDestroy) worker.destroy();
      // While this request ran, another may have put a new worker under the key, and that one must
      // stay.
      if (!worker.isAlive && this.workers.get(key) === worker) this.workers.delete(key);
    }
  }

  dispose(): void {
    for (const key of [...this.workers.keys()]) this.destroy(key);
  }

  private workerFor(key: string): ComputationWorker {
    const known = this.workers.get(key);
    if (known?.isAlive) return known;
    console.log('=> create smart fill worker', key);
    const worker = new ComputationWorker('kvq-worker', this.moduleFile);
    this.workers.set(key, worker);
    return worker;
  }

  private destroy(key: string): void {
    this.workers.get(key)?.destroy();
    this.workers.delete(key);
  }
}
