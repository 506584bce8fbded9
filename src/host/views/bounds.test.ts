import { expect, it } from 'vitest';
import { getViewBounds, placeCards, toSize } from './bounds';
import { besidePanel, resolveSize } from './floating-view';

const size = { width: 1200, height: 800 };

it.each([
  ['common', { x: 0, y: 0, width: 1200, height: 40 }],
  ['common_max', { x: 0, y: 0, width: 1200, height: 800 }],
  ['message', { x: 0, y: 0, width: 1200, height: 0 }],
  ['message_size', { x: 780, y: 0, width: 420, height: 800 }],
  ['project', { x: 0, y: 40, width: 1200, height: 760 }],
  ['toString', undefined],
])('%s', (name, bounds) => expect(getViewBounds(name, size)).toEqual(bounds));

it.each([
  [
    { width: 1439.6, height: 900 },
    { width: 1440, height: 900 },
  ],
  [{ width: -5, height: 900 }, undefined],
  [{ width: 1440, height: '900' }, undefined],
  [null, undefined],
  ['large', undefined],
])('takes %j from a file of settings as %j', (kept, size) => expect(toSize(kept)).toEqual(size));

it('never gives a negative height', () => {
  expect(getViewBounds('project', { width: 100, height: 30 })?.height).toBe(0);
});

it('lets no message cover the buttons that start and stop a machine', () => {
  expect(placeCards(size, 198)).toEqual({ x: 780, y: 48, width: 420, height: 198 });
  expect(placeCards(size, 790)).toMatchObject({ y: 48, height: 646 });
});

it('places a floating view beside the panel and inside the window', () => {
  expect(besidePanel({ width: 300, height: 200 }, { width: 1000, height: 700 })).toMatchObject({ x: 572, y: 40 });
  expect(besidePanel({ width: 600, height: 690 }, { width: 1000, height: 700 })).toMatchObject({ x: 400, y: 10 });
  expect(resolveSize({ width: '50%', height: 120 }, size)).toEqual({ width: 600, height: 120 });
  expect(resolveSize({ width: 'half', height: 120 }, size)).toBeUndefined();
});
