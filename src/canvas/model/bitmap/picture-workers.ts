/*
 * Starts the workers that handle picture tasks; resizing goes through a pool of its own, apart
 * from the other tasks such workers run.
 */
import { WorkerPool } from '@/workers/worker-pool';

export const startPictureWorker = () => new Worker(new URL('./picture-worker.ts', import.meta.url), { type: 'module' });

const resizing = new WorkerPool(startPictureWorker, 2);

/** The given picture goes to the worker. */
export function resizeBitmap(picture: ImageBitmap, size: ImageBitmapOptions): Promise<ImageBitmap> {
  return resizing.executeTask({ type: 'resize', params: [{ picture, size }], transfer: [picture] });
}
