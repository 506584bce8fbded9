/*
 * Checks the middles of bands; the edge 51 belongs to the lower.
 */
import { expect, it } from 'vitest';
import { posterizeValue } from './posterize';

it.each([
  [0, 25.5],
  [51, 25.5],
  [60, 76.5],
  [255, 229.5],
])('moves the colour value %d to %d', (value, band) => expect(posterizeValue(value)).toBe(band));
