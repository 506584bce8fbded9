/*
 * Merges three texts that differ only in their font size.
 */
import { expect, it } from 'vitest';
import { DEFAULT_TEXT_ATTRIBUTES, mergeMultiObjAttrs, TextAttrsPaths } from './merge-attributes';

it('merges what several texts have in common', () => {
  const texts = [12, 14, 12].map(fontSize => ({ text: 'a', style: { fontSize, align: 'left' } }));
  const { attrs, multiplePaths, multipleAttrs } = mergeMultiObjAttrs(texts, {
    paths: TextAttrsPaths,
    defaultValue: DEFAULT_TEXT_ATTRIBUTES,
  });
  // 12 and 14 differ, so the form shows the default 0.
  expect(attrs).toMatchObject({ text: 'a', 'style.fontSize': 0, 'style.align': 'left' });
  expect(multiplePaths).toEqual(['style.fontSize']);
  // The second 12 equals the first and isn't listed again.
  expect(multipleAttrs).toEqual({ 'style.fontSize': [12, 14] });
});
