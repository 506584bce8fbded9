import { WorkerBasic } from '@/workers/worker-basic';
import type { DxfReply, DxfRequest } from './preprocess';

/** Converts drawings beside the page. */
export class DxfHelper {
  readonly #client = new WorkerBasic(() => new Worker(new URL('./dxf-worker.ts', import.meta.url), { type: 'module' }));

  preprocess(data: DxfRequest): Promise<DxfReply> {
    return this.#client.request({ type: 'preprocess', data });
  }

  /** What still waits fails. */
  destroy(): void {
    this.#client.destroy();
  }
}
