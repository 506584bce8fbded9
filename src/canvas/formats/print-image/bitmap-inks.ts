import type { SceneElement } from '../../contracts';
import type { BitmapElement } from '../../model/bitmap';
import { extraChannelToImageData, inksOf, readInk } from '../../model/bitmap/ink';
import { getMatrixWithin } from '../../model/element-transform';
import { createSurface, pixelsToSurface } from '../../model/surface';
import type { QCanvas } from '../../q-canvas/q-canvas';

/** The ink that a picture has besides its colours, as a picture of the same size. */
export async function getExtraChannelsCanvas(
  element: SceneElement,
  names: readonly string[],
): Promise<HTMLCanvasElement | undefined> {
  const { extraChannels, contentWidth, contentHeight } = element as SceneElement & BitmapElement;
  const wanted = new Set(names.map(name => name.toLowerCase()));
  const channel = inksOf(extraChannels).find(({ name }) => wanted.has(String(name).toLowerCase()));
  if (!channel) return undefined;
  const ink = await readInk(channel.data, { width: contentWidth, height: contentHeight });
  if (!ink.height) return undefined;
  const canvas = createSurface(contentWidth, contentHeight);
  const pixels = pixelsToSurface(extraChannelToImageData(ink));
  canvas.getContext('2d')?.drawImage(pixels, 0, 0, canvas.width, canvas.height);
  return canvas;
}

/** The context counts millimetres of the canvas. */
export function putInk(
  canvas: QCanvas,
  context: CanvasRenderingContext2D,
  bitmap: SceneElement & BitmapElement,
  ink: HTMLCanvasElement,
): void {
  context.save();
  const { a, b, c, d, tx, ty } = getMatrixWithin(bitmap, canvas.viewport);
  context.transform(a, b, c, d, tx, ty);
  context.drawImage(cutToMask(bitmap, ink), 0, 0);
  context.restore();
}

/** Draws one of a bitmap's own inks where the bitmap lies. False when it has none of that name. */
export async function drawInkOf(
  canvas: QCanvas,
  context: CanvasRenderingContext2D,
  bitmap: SceneElement,
  name: string,
): Promise<boolean> {
  const ink = await getExtraChannelsCanvas(bitmap, [name]);
  if (ink) putInk(canvas, context, bitmap as SceneElement & BitmapElement, ink);
  return Boolean(ink);
}

/** No ink where the picture's mask hides the picture. */
function cutToMask(bitmap: BitmapElement, ink: HTMLCanvasElement): HTMLCanvasElement {
  const seen = bitmap.hasMask() ? bitmap.getMaskedImageData() : null;
  const context = seen && ink.getContext('2d');
  if (!context) return ink;
  context.globalCompositeOperation = 'destination-in';
  context.drawImage(pixelsToSurface(seen), 0, 0, ink.width, ink.height);
  return ink;
}
