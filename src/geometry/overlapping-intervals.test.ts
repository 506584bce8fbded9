import { expect, it } from 'vitest';
import { groupOverlappingIntervals } from './overlapping-intervals';

it('groups intervals that overlap or touch', () => {
  const intervals = [
    [8, 10, 'd'],
    [1, 5, 'a'],
    [6, 7, 'c'],
    [2, 6, 'b'],
    [9, 11, 'e'],
    [20, 21, 'f'],
  ].map(([start, end, id]) => ({ start, end, id }) as { start: number; end: number; id: string });
  expect(groupOverlappingIntervals(intervals)).toEqual([
    ['a', 'b', 'c'],
    ['d', 'e'],
  ]);
});
