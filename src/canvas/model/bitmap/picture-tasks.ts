import { PendingRequests } from '@/protocol/correlation';
import { createPictureWorker } from '@/workers';
import { applySteps, type EffectStep, type PixelImage } from './kernels';

/** Smaller pictures are quicker done than sent to a worker. */
const SMALL = 400_000;

const pending = new PendingRequests<any>();
let worker: Worker | undefined;

function ask<T>(type: string, data: unknown): Promise<T> {
  if (!worker) {
    worker = createPictureWorker();
    worker.addEventListener('message', ({ data: { reqId, error, data: result } }) =>
      error ? pending.reject(reqId, error) : pending.resolve(reqId, result),
    );
    worker.addEventListener('error', event => {
      // The next task gets a new one.
      worker?.terminate();
      worker = undefined;
      pending.rejectAll(new Error(event.message || 'The picture worker failed'));
    });
  }
  const { id, reply } = pending.add();
  worker.postMessage({ type, reqId: id, data });
  return reply as Promise<T>;
}

const isSmall = ({ width, height }: PixelImage) => width * height <= SMALL || typeof Worker === 'undefined';

/** The result itself for small pictures, which then change without a flicker; else a promise. */
export function runSteps(image: PixelImage, steps: EffectStep[]): PixelImage | Promise<PixelImage> {
  const { data, width, height } = image;
  return isSmall(image) ? applySteps(image, steps) : ask('applySteps', { image: { data, width, height }, steps });
}

/** Path data around all pixels that can be seen, without specks. */
export async function traceVisibleOutline({ data, width, height }: PixelImage): Promise<string> {
  const request = { data, width, height, turdSize: 50 };
  if (typeof Worker !== 'undefined') return ask('traceVisiblePixels', request);
  return (await import('@/workers/visible-outline')).traceVisiblePixels(request);
}
