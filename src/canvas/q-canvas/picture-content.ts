import type { RectangleLike } from '@/geometry/rectangle';
import { getOpaquePixelBounds } from '../model/opaque-pixels';
import { createSurface } from '../model/surface';

/** The part of a surface that isn't empty; nothing when all of it is. */
export function findContent(surface: HTMLCanvasElement): RectangleLike | undefined {
  const { width, height } = surface;
  const context = surface.getContext('2d', { willReadFrequently: true })!;
  const whole = { x: 0, y: 0, width, height };
  // A photograph has no empty border: one row of it is enough to know.
  const isWhole = [0, height - 1].every(y => isOpaque(context.getImageData(0, y, width, 1).data));
  if (isWhole) return whole;
  const pixels = context.getImageData(0, 0, width, height);
  const { x, y, ...bounds } = getOpaquePixelBounds(pixels);
  const isEmpty = !bounds.width && !bounds.height && !pixels.data[(y * width + x) * 4 + 3];
  // The bounds reach to the last pixels' near corners.
  return isEmpty ? undefined : { x, y, width: bounds.width + 1, height: bounds.height + 1 };
}

export function cutOut(surface: HTMLCanvasElement, { x, y, width, height }: RectangleLike): HTMLCanvasElement {
  if (width === surface.width && height === surface.height) return surface;
  const part = createSurface(width, height);
  part.getContext('2d')!.drawImage(surface, -x, -y);
  return part;
}

/** Several surfaces of one size, each on the one before. */
export function lieTogether(surfaces: readonly HTMLCanvasElement[]): HTMLCanvasElement {
  const all = createSurface(surfaces[0].width, surfaces[0].height);
  for (const surface of surfaces) all.getContext('2d', { willReadFrequently: true })!.drawImage(surface, 0, 0);
  return all;
}

function isOpaque(data: Uint8ClampedArray): boolean {
  for (let i = 3; i < data.length; i += 4) if (!data[i]) return false;
  return true;
}
