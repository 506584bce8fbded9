import { expect, it } from 'vitest';
import { displaysArrange, distribute, initDisplaysArrange } from './layouts';

const copies = (count: number, width: number, height = 50) => Array.from({ length: count }, () => ({ width, height }));
const at = (places: { x: number; y: number }[]) => places.map(({ x, y }) => [x, y]);

it('fills rows up to the edge; a new one begins below all of the one before', () => {
  const sizes = copies(3, 150).with(0, { width: 150, height: 80 });
  const { places, settings } = initDisplaysArrange(sizes, 400);
  expect(at(places)).toEqual([
    [0, 0],
    [151, 0],
    [0, 81],
  ]);
  expect(settings).toMatchObject({ rowsNumber: 2, columnsNumber: 2 });
});

it('keeps clear of the template, and makes one row where nothing fits beside it', () => {
  const template = { x: 10, y: 20, width: 240, height: 50 };
  expect(at(initDisplaysArrange(copies(2, 160), 400, template).places)).toEqual([
    [251, 20],
    [412, 20],
  ]);
  expect(at(initDisplaysArrange(copies(2, 100), 400, template).places)).toEqual([
    [251, 20],
    [251, 71],
  ]);
});

it.each([
  [
    'row',
    { rowsNumber: 2 },
    [2, 3],
    [
      [0, 0],
      [0, 1],
      [1, 0],
      [1, 1],
      [2, 0],
    ],
  ],
  [
    'column',
    { columnsNumber: 2 },
    [3, 2],
    [
      [0, 0],
      [1, 0],
      [0, 1],
      [1, 1],
      [0, 2],
    ],
  ],
  [
    'row',
    { rowsNumber: 8 },
    [5, 1],
    [
      [0, 0],
      [0, 1],
      [0, 2],
      [0, 3],
      [0, 4],
    ],
  ],
] as const)('lays out five copies for a change of the %ss to %j', (changeType, changed, counts, cells) => {
  const arrangeParams = { rowsNumber: 1, rowsSpacing: 5, columnsNumber: 1, columnsSpacing: 2, ...changed };
  const request = { arrangeParams, changeType, isDownFirst: changeType === 'row' };
  const { places, settings } = displaysArrange(copies(5, 10, 10).with(1, { width: 28, height: 15 }), request);
  expect([settings.rowsNumber, settings.columnsNumber]).toEqual(counts);
  expect(at(places)).toEqual(cells.map(([column, row]) => [column * 30, row * 20]));
});

it.each([
  [7, 3, [3, 2, 2]],
  [10, 3, [4, 3, 3]],
  [3, 5, [1, 1, 1]],
  [0, 2, [0]],
])('puts %i rows on %i canvases', (rows, canvases, shares) =>
  expect(distribute(Array.from({ length: rows }), canvases).map(({ length }) => length)).toEqual(shares),
);
