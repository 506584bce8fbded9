/*
 * Checks the box around a single painted pixel, and the empty one without an image.
 */
import { expect, it } from 'vitest';
import { getOpaquePixelBounds } from './opaque-pixels';

it('finds the painted pixels', () => {
  const data = new Uint8ClampedArray(16);
  // Index (1 * 2 + 1) * 4 + 3 = 15 is the alpha of pixel (1, 1).
  data[15] = 1;
  expect(getOpaquePixelBounds({ data, width: 2, height: 2 })).toMatchObject({ x: 1, y: 1, width: 0, height: 0 });
  expect(getOpaquePixelBounds(null)).toMatchObject({ x: 0, y: 0, width: 0, height: 0 });
});
