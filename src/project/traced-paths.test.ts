import { expect, it } from 'vitest';
import { displayPointsOverSize, drawnPoints, enableToFillSvg } from './traced-paths';

it('tells of traced curves that are hard to fill once they are drawn', () => {
  const traced = (curves: number) => `M0 0${'C1 1 2 2 3 3'.repeat(curves)}`;
  expect(enableToFillSvg([traced(40_000)])).toEqual([false, false]);
  expect([traced(1), traced(20_000), traced(40_000)].map(path => displayPointsOverSize([drawnPoints(path)]))).toEqual([
    false,
    false,
    true,
  ]);
});
