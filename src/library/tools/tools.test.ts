/*
 * Checks the arithmetic of copies on a circle and the handling of characters in code texts.
 */
import { expect, it } from 'vitest';
import { followSteps } from './circle-steps';
import { countCharacters, onlyBarCodeCharacters } from './code-texts';

it('lets one angle follow the other', () => {
  const usual = { start: 0, end: 360, step: 45, copies: 8 };
  const half = followSteps({ ...usual, end: 180 }, 'end');
  expect(half.step).toBe(22.5);
  // Copies are cut to whole numbers: 4.9 becomes 4, and 180 / 4 gives 45.
  expect(followSteps({ ...half, copies: 4.9 }, 'copies')).toMatchObject({ end: 180, step: 45 });
  expect(followSteps({ ...usual, start: 10 }, 'start').end).toBe(370);
  expect(followSteps({ ...usual, step: 10 }, 'step').end).toBe(80);
});

it('takes for a bar code what it can hold, and counts as readers do', () => {
  expect(onlyBarCodeCharacters('Nº 12-ä b')).toBe('N12b');
  // A letter with its accent and a joined emoji count as one each.
  expect(countCharacters('a\u0301👩‍👩‍👧b')).toBe(3);
});
