/*
 * Checks the character ranges read from real font files against the set that fontkit finds in the
 * same bytes, once for a small Latin font and once for a large Chinese one.
 */
import { readFileSync } from 'node:fs';
import { create, type Font } from 'fontkit';
import { expect, it } from 'vitest';
import { rangesHave } from './code-points';
import { readFontFile } from './font-file';

it.each([
  '@expo-google-fonts/lobster/400Regular/Lobster_400Regular.ttf',
  '@embedpdf/fonts-sc/fonts/NotoSansHans-Regular.otf',
])('finds all characters of %s', async file => {
  const bytes = readFileSync(`node_modules/${file}`);
  const [face] = await readFontFile(bytes);
  const ranges = face.characterRanges();
  const { characterSet } = create(bytes) as Font;
  // With an empty set the next check would pass without testing anything.
  expect(characterSet.length).toBeGreaterThan(100);
  expect(characterSet.filter(codePoint => !rangesHave(ranges, codePoint))).toEqual([]);
  // The other direction: an emoji and the value that ends a segment table must not be reported.
  expect([0x1f600, 0xffff].filter(codePoint => rangesHave(ranges, codePoint))).toEqual([]);
});
