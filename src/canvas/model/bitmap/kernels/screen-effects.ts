import { mapPixels, type PixelImage } from './pixels';

/** Black and white dots whose size follows the brightness. */
export function dotScreen(
  data: Uint8ClampedArray,
  width: number,
  height: number,
  { scale = 1, angle = 0 }: { scale?: number; angle?: number } = {},
): PixelImage {
  const cos = Math.cos(angle) * scale;
  const sin = Math.sin(angle) * scale;
  return mapPixels(data, width, height, (r, g, b, out, offset) => {
    const pixel = offset / 4;
    const x = (pixel % width) + 0.5;
    const y = Math.floor(pixel / width) + 0.5;
    const pattern = Math.sin(cos * x - sin * y) * Math.sin(sin * x + cos * y) * 4;
    out[0] = out[1] = out[2] = ((r + g + b) / 765) * 2550 + (pattern - 5) * 255;
  });
}

/** Raises edges out of a gray plane, lit from the upper left. */
export function emboss(
  data: Uint8ClampedArray,
  width: number,
  height: number,
  { strength = 5 }: { strength?: number } = {},
): PixelImage {
  const grayAt = (x: number, y: number) => {
    const column = Math.min(width - 1, Math.max(0, x));
    const i = (Math.min(height - 1, Math.max(0, y)) * width + column) * 4;
    // Transparent pixels count as black, as they do in a picture that is drawn.
    return ((data[i] + data[i + 1] + data[i + 2]) / 3) * (data[i + 3] / 255);
  };
  return mapPixels(data, width, height, (_r, _g, _b, out, offset) => {
    const pixel = offset / 4;
    const x = pixel % width;
    const y = Math.floor(pixel / width);
    out[0] = out[1] = out[2] = 127.5 + (grayAt(x + 1, y + 1) - grayAt(x - 1, y - 1)) * strength;
  });
}
