import { expect, it } from 'vitest';
import { linesWithin } from './lines-within';

const tent = [5, 0.0005, 10, 10, 0, 10];

it.each([
  ['only touches it', [0, 0, 10, 0], []],
  ['runs along its edge', [0, 10.0005, 10, 10.0005], [[0, 10.0005, 10, 10.0005]]],
  ['is longer than the edge beside it', [-5, 10.0005, 12, 10.0005], [[0, 10.0005, 10, 10.0005]]],
  ['runs through it', [0, 5.00025, 10, 5.00025], [[2.5, 5.00025, 7.5, 5.00025]]],
])('finds what of a line lies within an area: one that %s', (_name, line, expected) => {
  const found = linesWithin([line], [tent], { tolerance: 1e-3 });
  expect(found?.map(stretch => stretch.map(value => Number(value.toFixed(6))))).toEqual(expected);
});

it('ends when it would take more than it may', () => {
  let left = 20;
  const lines = Array.from({ length: 9 }, (_, y) => [0, y, 10, y]);
  expect(linesWithin(lines, [tent], { spend: edges => (left -= edges) >= 0 })).toBeUndefined();
});
