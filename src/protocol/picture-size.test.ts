/*
 * Checks the limits one by one and together: 100000 × 1000 shrinks to 40000 × 400 for its area,
 * then to 16384 × 163 for its longer side.
 */
import { expect, it } from 'vitest';
import { limitSize } from './picture-size';

it.each([
  [5000, 5000, { width: 4000, height: 4000 }],
  [20_000, 100, { width: 16_384, height: 81 }],
  [300, 200, { width: 300, height: 200 }],
  [100_000, 1000, { width: 16_384, height: 163 }],
])('limits %i × %i', (width, height, limited) => expect(limitSize({ width, height })).toEqual(limited));
