/*
 * Checks the order and the forms in which the letters of a line are drawn, and where the caret
 * stands in lines of either direction. Expected forms are listed from left to right, with a joiner
 * on each side that connects.
 */
import { expect, it } from 'vitest';
import { splitCharacters } from './characters';
import { formsOfLine } from './letter-forms';
import { measureLine } from './line-metrics';

const J = '\u200d';
const arrange = (line: string) => {
  const { forms, order } = formsOfLine(line);
  return order.map(index => forms[index]);
};

it.each<[string, string, string[]]>([
  ['Latin stays as it is', 'a (b)', ['a', ' ', '(', 'b', ')']],
  ['Hebrew runs to the left', 'שלום', ['ם', 'ו', 'ל', 'ש']],
  ['numbers in it run to the right, and brackets still open', 'א(12)', ['(', '1', '2', ')', 'א']],
  ['a Hebrew word in an English line turns by itself', 'a של b', ['a', ' ', 'ל', 'ש', ' ', 'b']],
  ['Arabic letters join with their neighbours', 'بيت', [`${J}ت`, `${J}ي${J}`, `ب${J}`]],
  ['but not after one that ends a stroke', 'دار', ['ر', 'ا', 'د']],
  ['lam and alef are one sign', 'سلام', ['م', '', `${J}لا`, `س${J}`]],
  ['vowel signs stay on their letter', 'بَب', [`${J}ب`, `بَ${J}`]],
])('%s', (_name, line, expected) => {
  expect(arrange(line)).toEqual(expected);
  expect(splitCharacters(line).join('')).toBe(line);
});

it('puts the caret where the next letter will stand', () => {
  const glyph = { dPath: '', advanceWidth: 10, advanceHeight: 0, leftBearing: 0, topBearing: 0 };
  const box = { minX: 0, minY: 0, maxX: 0, maxY: 0 };
  const glyphData = Object.fromEntries([...'אבab'].map(letter => [letter, { ...glyph, bbox: box }]));
  const fontInfo = { unitsPerEm: 1, lineHeight: 1, ascent: 1, descent: 0, capHeight: 1, xHeight: 1, lineGap: 0 };
  // A right-to-left letter begins at its right edge, so its caret place is read from another
  // corner of the em box.
  const places = (line: string) =>
    [...measureLine(line, { fontInfo, glyphData }).charMetrics.values()].map(({ emBox, isRightToLeft }) =>
      Math.round(emBox.toPoints()[isRightToLeft ? 1 : 0].x),
    );
  expect(places('ab')).toEqual([0, 10, 20]);
  expect(places('אב')).toEqual([20, 10, 0]);
  // The Hebrew letter comes first, so the line runs from the right: it stands at 10 and begins at
  // 20, while "a" covers 0 to 10 and the end mark follows it at 10.
  expect(places('אa')).toEqual([20, 0, 10]);
});
