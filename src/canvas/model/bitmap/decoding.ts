import type { Size } from '@/geometry/sizes';
import { Picture } from '../../scene';
import { offerPixels, takePixels } from '../../scene/pixels-ahead';
import { getImageSize } from '../images';
import { fileOf } from './image-loading';
import { resizeBitmap } from './picture-workers';

/** A photograph read from its image element holds up the page for a quarter of a second: here, others decode it. */

export type LoadedPicture = HTMLImageElement | HTMLCanvasElement | ImageBitmap;
export type PixelSource = LoadedPicture | ImageData;

/** Smaller ones are there at once. */
const MANY_PIXELS = 2e6;

export const isHeavy = (image: PixelSource): boolean => {
  const { width, height } = getImageSize(image);
  return width * height >= MANY_PIXELS;
};

export async function toBitmap(source: PixelSource, size?: ImageBitmapOptions): Promise<ImageBitmap> {
  // The browser decodes elsewhere, but makes the picture smaller on the page that asks.
  if (size && isHeavy(source)) return resizeBitmap(await toBitmap(source), size);
  if (source instanceof HTMLImageElement)
    try {
      const file = fileOf(source) ?? (await (await fetch(source.src)).blob());
      return await createImageBitmap(file, size);
    } catch {
      // Drawings have no pixels of their own: the image element makes them.
    }
  return createImageBitmap(source, size);
}

/** For a node of a scene, which decodes a large one ahead. */
export const createPicture = (source: CanvasImageSource | null, { width, height }: Size): Picture =>
  new Picture(source, width, height, isDecodedAhead(source) && isHeavy(source) ? decodeAhead : undefined);

const isDecodedAhead = (source: unknown): source is HTMLImageElement | ImageBitmap =>
  source instanceof HTMLImageElement || source instanceof ImageBitmap;

const SCREENFUL = 4e6;
/** Milliseconds. A canvas that is hidden may never ask for the pixels. */
const PATIENCE = 5000;

const decoding = new WeakMap<object, Promise<void>>();

/**
 * Readies a picture for the frame that is about to show it. Of a photograph, the graphics card first gets no more pixels
 * than a screen has: all of them would stop the page for up to a second.
 */
export async function decodeAhead(image: unknown): Promise<void> {
  if (!isDecodedAhead(image) || !isHeavy(image)) return;
  if (!decoding.has(image)) decoding.set(image, decode(image));
  await decoding.get(image);
}

async function decode(image: HTMLImageElement | ImageBitmap): Promise<void> {
  const { width, height } = getImageSize(image);
  const pixels = width * height;
  const isReduced = pixels > SCREENFUL * 2;
  const resizeWidth = Math.round(width * Math.sqrt(SCREENFUL / pixels));
  try {
    offerPixels(image, {
      pixels: await toBitmap(image, isReduced ? { resizeWidth, resizeQuality: 'medium' } : undefined),
      loadAll: isReduced ? () => toBitmap(image) : undefined,
    });
  } catch (error) {
    console.warn('The picture could not be decoded ahead:', error);
  }
  setTimeout(() => {
    decoding.delete(image);
    takePixels(image)?.pixels.close();
  }, PATIENCE);
}
