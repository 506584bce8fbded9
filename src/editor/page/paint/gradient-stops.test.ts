/*
 * Checks with small lists of stops how one is added between others, how a list is turned round and
 * which index is nearest to an offset.
 */
import { expect, it } from 'vitest';
import { nearestStop, reverseStops, stopAt } from './gradient-stops';

const stop = (color: number, offset: number, alpha = 1) => ({ color, offset, alpha });
const greys = [stop(0x000000, 0), stop(0xffffff, 1, 0)];

it('mixes a new stop from its neighbours', () => {
  // A quarter of 255 is 63.75, rounded to 0x40. Opacity falls from 1 to 0.75.
  expect(stopAt(greys, 0.25)).toEqual({ index: 1, stop: stop(0x404040, 0.25, 0.75) });
  expect(stopAt([stop(1, 0.2), stop(2, 0.6)], 0.1)).toEqual({ index: 0, stop: stop(1, 0.1) });
  expect(stopAt([stop(1, 0.2), stop(2, 0.6)], 0.9)).toEqual({ index: 2, stop: stop(2, 0.9) });
  expect(stopAt(greys, 1)).toBeUndefined();
});

it('turns the order round and finds the nearest', () => {
  expect(reverseStops([stop(1, 0), stop(2, 0.25)])).toEqual([stop(2, 0.75), stop(1, 1)]);
  expect(nearestStop([stop(1, 0), stop(2, 0.7), stop(3, 1)], 0.8)).toBe(1);
});
