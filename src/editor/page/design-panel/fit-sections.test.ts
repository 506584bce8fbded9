/*
 * Checks how many sections fit: dividers add 17 and the button takes 80, so a panel of 540 leaves
 * 460, which 300 + 117 + 117 passes at the third.
 */
import { expect, it } from 'vitest';
import { countFitting } from './fit-sections';

it.each([
  ['all, when there is room', [300, 100, 100], 700, 3],
  ['those before the first that reaches the button', [300, 100, 100], 540, 2],
  ['a small last one in the button’s room', [300, 100, 60], 540, 3],
  ['no small one that isn’t the last', [300, 60, 60], 440, 1],
])('fits %s', (_what, widths, panel, count) => {
  expect(countFitting(widths, panel)).toBe(count);
});
