/*
 * Checks which room the view asks for: the least, a strip that grows with its cards, or the whole,
 * where a dialog or the list outweighs cards.
 */
import { expect, it } from 'vitest';
import { toViewSize } from './view-size';

const shown = { listVisible: false, modalLength: 0, notifyLength: 0 };
it.each([
  ['nothing', {}, { type: 'min' }],
  ['one card', { notifyLength: 1 }, { type: 'size', size: { width: 420, height: 198 } }],
  ['five cards', { notifyLength: 5 }, { type: 'size', size: { width: 420, height: 790 } }],
  ['a card under a dialog', { notifyLength: 1, modalLength: 1 }, { type: 'max' }],
  ['the list', { listVisible: true }, { type: 'max' }],
])('gives %s its room', (_, what, size) => expect(toViewSize({ ...shown, ...what })).toEqual(size));
