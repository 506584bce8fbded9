import { WorkerTasks } from '@/workers';
import { WorkerPool } from '@/workers/worker-pool';
import { blobToDataURL } from '../data-addresses';
import { getImageSize } from '../images';
import { toBitmap, type PixelSource } from './decoding';
import { loadPicture } from './image-loading';
import type { EffectStep } from './kernels';
import { startPictureWorker } from './picture-workers';

/** Smaller pictures are quicker done on the page than sent to a worker. */
export const SMALL_PICTURE = 400_000;

/** Longest side of what is traced: finer than any stroke along the outline can show. */
const LARGEST_TRACED = 2048;

const worker = new WorkerTasks(startPictureWorker);
/** For what takes long and may be stopped, which ends a worker. */
const stoppable = new WorkerPool(startPictureWorker, 2);

/** Runs a large picture through its steps beside the page. `onStart` gets the means to stop it, which makes it fail. */
export async function runStepsInWorker(
  source: PixelSource,
  steps: EffectStep[],
  onStart: (stop: () => void) => void,
): Promise<ImageBitmap> {
  const picture = await toBitmap(source);
  const addCallback = (_: string, stop: () => void) => onStart(stop);
  return stoppable.executeTask({ type: 'applySteps', params: [{ picture, steps }], transfer: [picture], addCallback });
}

/** The same for a small copy, which takes a moment only. */
export async function runStepsOnCopy(copy: ImageData, steps: EffectStep[]): Promise<ImageBitmap> {
  const picture = await createImageBitmap(copy);
  return worker.ask('applySteps', { picture, steps }, [picture]);
}

/** Path data, in pixels of the source, around all that can be seen, without specks. */
export async function traceVisibleOutline(source: PixelSource): Promise<{ path: string; scale: number }> {
  const { width, height } = getImageSize(source);
  const scale = Math.min(1, LARGEST_TRACED / Math.max(width, height));
  const picture = await toBitmap(source, {
    resizeWidth: Math.max(1, Math.round(width * scale)),
    resizeHeight: Math.max(1, Math.round(height * scale)),
  });
  const turdSize = 50 * scale * scale;
  return { path: await worker.ask('traceVisiblePixels', { picture, turdSize }, [picture]), scale };
}

/** The picture as a data address, without any loss; the page needn't wait for it. */
export async function encodePicture(surface: HTMLCanvasElement): Promise<string> {
  // The page itself would do it only while it has nothing else to do.
  const picture = await createImageBitmap(surface);
  return blobToDataURL(await worker.ask<Blob>('encode', { picture }, [picture]));
}

/** One picture for each ink of four. */
export async function separateInks(
  address: string,
  options: { hasHalftone?: boolean; radius?: number } = {},
): Promise<string[]> {
  const picture = await toBitmap(await loadPicture(address));
  const blobs = await worker.ask<Blob[]>('separateInks', { picture, options }, [picture]);
  return Promise.all(blobs.map(blobToDataURL));
}
