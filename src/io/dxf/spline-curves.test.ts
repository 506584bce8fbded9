import { expect, it } from 'vitest';
import { splineToCurves } from './spline-curves';

it('passes over curves whose degree would keep it busy for hours', () => {
  const [count, degree] = [4000, 2000];
  const points = Array.from({ length: count }, (_, i): [number, number] => [i, i % 7]);
  expect(splineToCurves({ degree, points, knots: Array.from({ length: count + degree + 1 }, (_, i) => i) })).toBe(
    undefined,
  );
});

it('follows curves whose points pull with different weights', () => {
  const points: [number, number][] = [[0, 0], [10, 0], [40, -60], [50, 0]]; // prettier-ignore
  const weights = [1, 1, 9, 0.2];
  const placeAt = (t: number) => {
    const pull = [(1 - t) ** 3, 3 * t * (1 - t) ** 2, 3 * t * t * (1 - t), t ** 3].map((part, i) => part * weights[i]);
    const sum = (axis: number) => pull.reduce((all, part, i) => all + part * (points[i][axis] ?? 0), 0);
    return [sum(0), sum(1)].map(value => value / pull.reduce((all, part) => all + part));
  };
  const exact = Array.from({ length: 20_001 }, (_, i) => placeAt(i / 20_000));
  const { start, curves } = splineToCurves({ degree: 3, knots: [0, 0, 0, 0, 1, 1, 1, 1], points, weights })!;
  let from = start;
  for (const [a, b, c, d, x, y] of curves as [number, number, number, number, number, number][]) {
    const middle = [(from[0] + 3 * (a + c) + x) / 8, (from[1] + 3 * (b + d) + y) / 8];
    const distances = exact.map(place => Math.hypot(place[0] - middle[0], place[1] - middle[1]));
    expect(Math.min(...distances)).toBeLessThan(0.2);
    from = [x, y];
  }
});
