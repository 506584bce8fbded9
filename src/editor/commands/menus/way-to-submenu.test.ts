/*
 * Checks `headsFor` with single moves beside, away from and inside one box.
 */
import { expect, it } from 'vitest';
import { headsFor } from './way-to-submenu';

const submenu = { left: 180, right: 470, top: 120, bottom: 640 } as DOMRect;

// The first move meets the near side at y 143 + 16 × 80 / 8 = 303, within 120 to 640; the third
// would at 2703.
it.each([
  ['to its last entry', { x: 100, y: 143 }, { x: 108, y: 159 }, true],
  ['down the rows beside it', { x: 100, y: 143 }, { x: 100, y: 175 }, false],
  ['steeply down', { x: 100, y: 143 }, { x: 101, y: 175 }, false],
  ['away from it', { x: 100, y: 143 }, { x: 90, y: 143 }, false],
  ['back from its other side', { x: 500, y: 143 }, { x: 490, y: 150 }, true],
  ['inside it', { x: 200, y: 143 }, { x: 210, y: 150 }, false],
])('knows a move %s', (_, from, to, isHeading) => {
  expect(headsFor(submenu, from, to)).toBe(isHeading);
});
