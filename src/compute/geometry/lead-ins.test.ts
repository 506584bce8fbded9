import { expect, it } from 'vitest';
import { addLeadIns } from './lead-ins';
import { orderContours } from './order-contours';

const square = { points: [0, 0, 20, 0, 20, 20, 0, 20], closed: true };
const hole = { points: [5, 5, 5, 15, 15, 15, 15, 5], closed: true };

it('cuts an outline from where its lead-in ends, in the direction from which it comes', async () => {
  // The width of the cut has moved the outline by a tenth of a millimetre.
  const [outer, inner] = addLeadIns(
    [square, hole],
    [
      [8, -3, 9, -0.5, 10, -0.1],
      [10, 8, 11, 5.5, 12, 5],
    ],
  );
  expect(outer).toMatchObject({ points: [10, 0, 20, 0, 20, 20, 0, 20, 0, 0], closed: true });
  expect(outer.leadIn!.map(value => Math.round(value * 10) / 10)).toEqual([8, -2.9, 9, -0.4]);
  expect(inner.points).toEqual([12, 5, 15, 5, 15, 15, 5, 15, 5, 5]);
  const ordered = orderContours([outer, inner], { x: 20, y: 20, enclosures: [{ outline: [0], insides: [1] }] });
  expect(ordered.map(({ points }) => points.slice(0, 2))).toEqual([
    [12, 5],
    [10, 0],
  ]);
});

it('begins at a corner, and leaves out what leads nowhere', () => {
  expect(addLeadIns([square], [[18, -2, 20, 0]])[0].points).toHaveLength(8);
  expect(addLeadIns([square], [[80, 80, 90, 90]])).toEqual([square]);
});
