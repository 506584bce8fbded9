/*
 * Checks that letters, digits or Chinese characters directly beside a word hide it, while
 * punctuation and 0 don't.
 */
import { expect, it } from 'vitest';
import { containsWord } from './prompts';

it('finds a word only as a whole one', () => {
  const found = (text: string) => containsWord(text, ['bad', '坏人']);
  expect(['a bad, fox', 'bad', 'x0bad0', '坏人!'].map(found)).toEqual([true, true, true, true]);
  expect(['badly', 'bad1', '', '大坏人'].map(found)).toEqual([false, false, false, false]);
});
