/*
 * Checks that the order and the z-indices are kept apart: the values 10, 10 and 5 are dealt out by
 * place, and the front window gets 11 to break the tie.
 */
import { expect, it } from 'vitest';
import { raiseWindow, registerWindow, stackedZIndex, unregisterWindow } from './stacking';

it('lifts the window pressed last above one of the same height', () => {
  registerWindow('a', 10);
  registerWindow('b', 10);
  registerWindow('c', 5);
  raiseWindow('a');
  expect(['a', 'c', 'b'].map(stackedZIndex)).toEqual([11, 10, 5]);
  for (const id of 'abc') unregisterWindow(id);
  expect(stackedZIndex('a')).toBeUndefined();
});
