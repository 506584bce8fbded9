import { expect, it } from 'vitest';
import { dashPolyline, validDashArray } from './dashes';

const line = [0, 0, 20, 0];

it.each([
  [
    [5],
    0,
    [
      [0, 0, 5, 0],
      [10, 0, 15, 0],
    ],
  ],
  [
    [10, 5],
    3,
    [
      [0, 0, 7, 0],
      [12, 0, 20, 0],
    ],
  ],
  [
    [4, 6],
    12,
    [
      [0, 0, 2, 0],
      [8, 0, 12, 0],
      [18, 0, 20, 0],
    ],
  ],
  [
    [4, 6],
    -6,
    [
      [6, 0, 10, 0],
      [16, 0, 20, 0],
    ],
  ],
  [
    [6, 2, 4],
    0,
    [
      [0, 0, 6, 0],
      [8, 0, 12, 0],
      [18, 0, 20, 0],
    ],
  ],
  [[0, 0], 0, [line]],
  [[-1, 2], 0, [line]],
])('cuts a line by %j from %d', (dashArray, dashOffset, expected) => {
  expect(dashPolyline(line, { dashArray, dashOffset })).toEqual(expected);
});

it('starts a closed outline in the middle of its closing edge and bends dashes at corners', () => {
  const square = [0, 0, 10, 0, 10, 10, 0, 10];
  const dashes = dashPolyline(square, { dashArray: [10, 5], closed: true });
  expect(dashes[0]).toEqual([0, 5, 0, 0, 5, 0]);
  expect(dashPolyline([...square, 0, 0], { dashArray: [10, 5], closed: true })).toEqual(dashes);
});

it('takes only lists that draw something', () => {
  expect(validDashArray([1, 0])).toEqual([1, 0]);
  expect(validDashArray([Number.NaN])).toEqual([]);
  expect(validDashArray(null)).toEqual([]);
});
