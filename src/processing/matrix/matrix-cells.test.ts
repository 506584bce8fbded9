import { expect, it } from 'vitest';
import { cellsOf, stepsOf } from './matrix-cells';

it.each([
  [4, 25, 10, [10, 15, 20, 25]],
  [4, 26, 10, [10, 16, 21, 26]],
  [12, 25, 0, [0, 3, 5, 7, 10, 12, 14, 16, 19, 21, 23, 25]],
  [1, 10, 10, [10]],
])('makes %d steps up to %d', (count, max, min, expected) => expect(stepsOf(count, max, min)).toEqual(expected));

it('finds the square of each value, however the boxes are sorted', () => {
  const paraMatrix = {
    row: 2,
    col: 2,
    minPower: 10,
    maxPower: 20,
    minSpeed: 100,
    maxSpeed: 200,
    matrixPoint: [
      [90, 91, 100, 100],
      [10, 11, 20, 20],
      [10, 90, 20, 100],
      [90, 10, 100, 20],
    ],
  };
  const cells = cellsOf({ paraMatrix, power: 20, speed: 100 }, 360);
  expect(cells.map(({ power, speed, pointData }) => [power, speed, pointData.x, pointData.y])).toEqual([
    [10, 200, 20, 22],
    [20, 200, 180, 20],
    [10, 100, 20, 180],
    [20, 100, 180, 182],
  ]);
  expect(cells.map(({ isRecommended }) => isRecommended)).toEqual([false, false, false, true]);
});
