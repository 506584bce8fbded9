/*
 * Decides whether to recommend sharpening for a file: it decodes the picture, rules out one that
 * is too large, and lets a worker score the rest. Any failure on the way is logged and counts as
 * no.
 */
import { gtmDialogShow } from '@/platform/analytics/application-events';
import { logger } from '@/platform/logger';
import { WorkerTasks } from '@/workers';
import { LARGEST_SIDE } from './limits';

/** Below it, a picture is worth sharpening. */
const BLURRED = 150;

const worker = new WorkerTasks(() => new Worker(new URL('./sharpness-worker.ts', import.meta.url), { type: 'module' }));

/** Whether a picture would gain by being sharpened. */
export async function enableEnhance(file: File): Promise<boolean> {
  try {
    const picture = await createImageBitmap(file);
    // Taken before the bitmap is transferred to the worker, since a transferred bitmap reports 0 x
    // 0 here.
    const { width, height } = picture;
    if (Math.max(width, height) > LARGEST_SIDE) return false;
    // A score of exactly 150 is sharp enough.
    if ((await worker.ask<number>('measureSharpness', { picture }, [picture])) >= BLURRED) return false;
    gtmDialogShow({ name: 'recommendEnhance', imageRes: `${width}x${height}` });
    return true;
  } catch (error) {
    logger.warn('=> sharpness', error);
    return false;
  }
}
