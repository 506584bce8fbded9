/*
 * Checks what one scanline gets from two nested squares: run the same way, the inner one changes
 * nothing, while reversed it brings the winding to zero and cuts a hole from 25 to 75.
 */
import { expect, it } from 'vitest';
import { computeScanlineSpans } from './scanline-spans';

const at = (x: number, y: number) => ({ x, y });

it('fills scanlines by the non-zero rule', () => {
  const square = (from: number, to: number) => [at(from, from), at(to, from), at(to, to), at(from, to)];
  const full = computeScanlineSpans([square(0, 100), square(25, 75)]);
  expect(full.size).toBe(100);
  expect(full.get(50)).toEqual([{ start: 0, end: 100 }]);
  const frame = computeScanlineSpans([square(0, 100), square(25, 75).reverse()]);
  expect(frame.get(50)).toEqual([
    { start: 0, end: 25 },
    { start: 75, end: 100 },
  ]);
});
