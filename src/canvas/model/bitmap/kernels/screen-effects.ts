import { channelOf, mapToGray, type PixelImage } from './pixels';

/** Black and white dots whose size follows the brightness. */
export function dotScreen(
  data: Uint8ClampedArray,
  width: number,
  height: number,
  { scale = 1, angle = 0 }: { scale?: number; angle?: number } = {},
): PixelImage {
  const cos = Math.cos(angle) * scale;
  const sin = Math.sin(angle) * scale;
  return mapToGray(data, width, height, (r, g, b, pixel) => {
    const x = (pixel % width) + 0.5;
    const y = Math.floor(pixel / width) + 0.5;
    const pattern = Math.sin(cos * x - sin * y) * Math.sin(sin * x + cos * y) * 4;
    return ((r + g + b) / 765) * 2550 + (pattern - 5) * 255;
  });
}

/** Raises edges out of a gray plane, lit from the upper left. */
export function emboss(
  data: Uint8ClampedArray,
  width: number,
  height: number,
  { strength = 5 }: { strength?: number } = {},
): PixelImage {
  // Transparent pixels count as black, as they do in a picture that is drawn.
  const gray = channelOf(data, (r, g, b, a) => ((r + g + b) / 3) * (a / 255));
  return mapToGray(data, width, height, (_r, _g, _b, pixel) => {
    const x = pixel % width;
    const left = pixel - (x > 0 ? 1 : 0);
    const right = pixel + (x < width - 1 ? 1 : 0);
    const above = pixel < width ? left : left - width;
    const below = pixel + width < gray.length ? right + width : right;
    return 127.5 + (gray[below] - gray[above]) * strength;
  });
}
