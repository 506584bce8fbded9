/*
 * Checks the measure on painted pictures, on both sides of the size limit.
 */
import { expect, it } from 'vitest';
import { calculateImageSharpness } from './calculate-image-sharpness';

it('tells blurred pictures from sharp ones', () => {
  const picture = (width: number, height: number, paint: (x: number, y: number) => number) => {
    const data = new Uint8ClampedArray(4 * width * height);
    // All four bytes of a pixel get the same value, which is then its grey.
    for (let i = 0; i < width * height; i++) data.fill(paint(i % width, Math.floor(i / width)), 4 * i, 4 * i + 4);
    return { width, height, data };
  };
  // A chessboard is sharp, but both sides are below 500.
  expect(calculateImageSharpness(picture(499, 499, (x, y) => ((x + y) % 2) * 255))).toBe(10);
  expect(calculateImageSharpness(picture(600, 600, () => 90))).toBe(0);
  // One long side is enough to be measured.
  expect(calculateImageSharpness(picture(600, 20, (x, y) => ((x + y) % 2) * 255))).toBeGreaterThan(150);
});
