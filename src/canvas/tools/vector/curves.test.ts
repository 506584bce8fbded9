/*
 * Checks how far points lie from the curves that path strings are turned into.
 */
import { expect, it } from 'vitest';
import { pathToCurves, type Curve } from './curves';

/**
 * With several segments the closest one decides: from (4, 6) that is the closing line from (10,
 * 10) to (0, 0), √2 away.
 */
const nearest = (d: string, x: number, y: number) =>
  Math.min(...pathToCurves(d).map((curve: Curve) => curve.distanceTo({ x, y })));

it.each([
  ['M0,0L10,0', 5, 3, 3],
  ['M0,0L10,0', 13, 4, 5],
  ['M0,0L10,0L10,10Z', 4, 6, Math.SQRT2],
  ['M0,0Q5,10 10,0', 5, 5, 0],
  ['M0,0C0,10 10,10 10,0', 5, 9.5, 2],
  ['M10,0A10,10 0 0 1 0,10', 0, 0, 10],
  ['M10,0A10,10 0 0 1 0,10', -3, 0, Math.hypot(3, 10)],
  ['M10,0A10,5 0 0 1 -10,0', 0, 7, 2],
  ['M0,0A0,5 0 0 1 10,0', 5, 3, 3],
  ['M0,0A5,5 0 0 1 0,0L10,0', 5, 3, 3],
])('%s is so far from (%d, %d): %d', (d, x, y, distance) => {
  expect(nearest(d, x, y)).toBeCloseTo(distance, 6);
});

// The result is scaled too: 3 units at a scale of 2 give 6.
it('measures at a zoom', () => {
  const [line] = pathToCurves('M0,0L10,0');
  expect(line.distanceTo({ x: 5, y: 3 }, { scale: { x: 2, y: 2 } })).toBe(6);
});
