/*
 * Draws one sample picture through the steps of each filter and gives the results as data URLs
 * under the filters' names. The first call does the work and later calls share its promise. Each
 * effect starts from the same `pixels`, so `applySteps` must leave them unchanged.
 */
import { readFileToImage } from '@/platform/files/read-file';
import { applySteps, type EffectStep } from '@/canvas/model/bitmap/kernels';
import { createSurface } from '@/canvas/model/surface';
import samplePicture from './sample-picture.svg?raw';

const SIDE = 112;
/** Coarser than on a canvas, so that the small pictures show what an effect does. */
const STEPS: Record<string, EffectStep[]> = {
  '': [],
  dot: [{ type: 'dot', params: { scale: 1, angle: 0 } }],
  sketch: [{ type: 'sketch', params: undefined }],
  comic1: [{ type: 'comic', params: 'comic1' }],
  comic2: [{ type: 'comic', params: 'comic2' }],
  emboss: [{ type: 'emboss', params: { strength: 5 } }],
  binary: [{ type: 'binary', params: undefined }],
  halftone: [{ type: 'halftone', params: { radius: 3, angle: 45 } }],
};

/**
 * Holds the promise and not its result, so that a call during the drawing doesn't start it again.
 */
let previews: Promise<Record<string, string>> | undefined;

/** A small landscape as each effect shows it, by the effect's name. */
export const getFilterPreviews = (): Promise<Record<string, string>> => (previews ??= drawPreviews());

async function drawPreviews(): Promise<Record<string, string>> {
  const { img } = await readFileToImage(new Blob([samplePicture], { type: 'image/svg+xml' }));
  const context = createSurface(SIDE, SIDE).getContext('2d', { willReadFrequently: true })!;
  context.drawImage(img, 0, 0, SIDE, SIDE);
  const pixels = context.getImageData(0, 0, SIDE, SIDE);
  return Object.fromEntries(
    Object.entries(STEPS).map(([name, steps]) => {
      const { data } = applySteps(pixels, steps);
      // One canvas serves all effects, so its data URL must be taken before the next result is put
      // there.
      context.putImageData(new ImageData(data as Uint8ClampedArray<ArrayBuffer>, SIDE, SIDE), 0, 0);
      return [name, context.canvas.toDataURL()];
    }),
  );
}
