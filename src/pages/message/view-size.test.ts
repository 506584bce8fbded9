import { expect, it } from 'vitest';
import { toViewSize } from './view-size';

const shown = { isListShown: false, dialogs: 0, cards: 0 };
it.each([
  ['nothing', {}, { type: 'min' }],
  ['one card', { cards: 1 }, { type: 'size', size: { width: 420, height: 198 } }],
  ['five cards', { cards: 5 }, { type: 'size', size: { width: 420, height: 790 } }],
  ['a card under a dialog', { cards: 1, dialogs: 1 }, { type: 'max' }],
  ['the list', { isListShown: true }, { type: 'max' }],
])('gives %s its room', (_, what, size) => expect(toViewSize({ ...shown, ...what })).toEqual(size));
