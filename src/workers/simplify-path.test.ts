/*
 * Checks `simplifyPath` by exact output for a small polygon, and by number of points and height
 * for a sampled sine wave. Numbers of points include control points, so a cubic curve counts as
 * three.
 */
import { expect, it } from 'vitest';
import { PathData } from '@/geometry/path-data';
import { simplifyPath } from './simplify-path';
import { boundsOf, square } from './paths.test-helper';

const pointCount = (path: string) =>
  new PathData().addString(path).commands.reduce((sum, { values }) => sum + values.length / 2, 0);

const wave = Array.from(
  { length: 400 },
  (_, i) => `${i ? 'L' : 'M'}${i / 4} ${(Math.sin(i / 30) * 10).toFixed(3)}`,
).join('');

it('keeps corners and leaves points between them out', () => {
  // The point at 5,0.1 is only 0.1 off the top side, within 0.5; `Z` draws the last side.
  expect(simplifyPath('M0 0L5 0.1L10 0L10 5L10 10L0 10L0 5Z', 0.5)).toBe('M0,0L10,0L10,10L0,10Z');
});

it('draws curves through many points, close to them', () => {
  const simple = simplifyPath(wave, 0.1, 30)!;
  expect(pointCount(simple)).toBeLessThan(45);
  expect(simple).toContain('C');
  expect(Math.abs(boundsOf(simple)[3] - 20)).toBeLessThan(0.2);
  expect(pointCount(simplifyPath(wave, 0.1)!)).toBeLessThan(80);
});

it('never adds points, whatever it is asked', () => {
  const circle = new PathData();
  circle.circle(50, 50, 40);
  // Threshold 0 returns the path untouched.
  for (const path of [wave, circle.toString(), square(0, 0, 5), 'M0 0L1 1', 'M0 0C5 0 5 5 0 5M9 9Q3 3 1 1Z'])
    for (const threshold of [0, 0.01, 0.5, 100])
      for (const angle of [0, 45])
        expect(pointCount(simplifyPath(path, threshold, angle, 2)!)).toBeLessThanOrEqual(pointCount(path));
});
