import { isInside } from './halftone-dots';
import type { Rgba } from './pixels';

export const pixelColour = (data: Uint8ClampedArray, pixel: number): Rgba => ({
  r: data[pixel * 4],
  g: data[pixel * 4 + 1],
  b: data[pixel * 4 + 2],
  a: data[pixel * 4 + 3],
});

export function clearPixel(data: Uint8ClampedArray, pixel: number): void {
  data[pixel * 4 + 3] = 0;
}

/** A fully transparent second colour never matches. */
export function coloursMatch(one: Rgba, other: Rgba, tolerance: number): boolean {
  return (
    other.a !== 0 &&
    Math.abs(one.r - other.r) < tolerance &&
    Math.abs(one.g - other.g) < tolerance &&
    Math.abs(one.b - other.b) < tolerance
  );
}

/** Makes the connected area around a pixel that has its colour transparent, in place. */
export function floodClear(
  data: Uint8ClampedArray,
  width: number,
  height: number,
  x: number,
  y: number,
  tolerance: number,
): void {
  if (!isInside(x, y, width, height)) return;
  const seed = pixelColour(data, y * width + x);
  const waiting = [y * width + x];
  clearPixel(data, waiting[0]);
  const reach = (pixel: number) => {
    if (!coloursMatch(seed, pixelColour(data, pixel), tolerance)) return;
    clearPixel(data, pixel);
    waiting.push(pixel);
  };
  while (waiting.length) {
    const pixel = waiting.pop()!;
    const column = pixel % width;
    if (column > 0) reach(pixel - 1);
    if (column < width - 1) reach(pixel + 1);
    if (pixel >= width) reach(pixel - width);
    if (pixel < width * (height - 1)) reach(pixel + width);
  }
}
