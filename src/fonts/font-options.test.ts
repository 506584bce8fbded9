import { expect, it } from 'vitest';
import { groupFamilies } from './font-families';
import { adjustSubfamilyForFamilyChanges, getFontFamilyOptGroups } from './font-options';
import { FontSource, type GroupedFontList, type LocalNames, type SubFontRecord } from './types';

const face = (familyName: string, subfamilyName: string, familyNames: LocalNames = {}, path = familyName) =>
  ({
    familyName,
    subfamilyName,
    path,
    fullName: `${familyName} ${subfamilyName}`,
    familyNames: { en: familyName, ...familyNames },
    names: { en: subfamilyName, 'zh-TW': subfamilyName },
    'OS/2': {},
  }) as unknown as SubFontRecord;

const list: GroupedFontList = {
  [FontSource.BUILD_IN]: {
    key: FontSource.BUILD_IN,
    fonts: groupFamilies(
      [face('Alex Brush', 'Single Line'), face('Alex Brush', 'Regular'), face('Lato', 'Bold'), face('Lato', 'Regular')],
      FontSource.BUILD_IN,
    ),
  },
  [FontSource.SYSTEM]: {
    key: FontSource.SYSTEM,
    fonts: groupFamilies(
      [
        face('Hei', 'Light', { 'zh-TW': '黑體' }),
        face('Hei', 'Regular'),
        face('Deja', 'Oblique'),
        face('Deja', 'Book'),
        face('Arial 10', 'Narrow'),
        face('Arial 9', 'X'),
      ],
      FontSource.SYSTEM,
    ),
  },
};

it('puts single-line fonts into a group of their own and names fonts in the language', () => {
  const groups = getFontFamilyOptGroups(list, 'zh-hant', key => `<${key}>`);
  expect(groups.map(({ key, children }) => [key, children.map(({ label }) => label)])).toEqual([
    ['build-in', ['Lato']],
    ['single-line', ['Alex Brush']],
    ['system', expect.arrayContaining(['黑體', 'Arial 10', 'Arial 9'])],
  ]);
  expect(groups[0].children[0].subFontFamilys.map(({ label }) => label)).toEqual(['標準', '粗體']);
});

it.each([
  ['Lato', 'build-in', 'Bold', 'Bold'],
  ['Hei', 'system', 'Bold', 'Regular'],
  ['Arial 9', 'system', 'Bold', 'X'],
  ['Deja', 'system', 'Regular', 'Book'],
])('changing to %s (%s) from %s selects %s', (fontFamily, fontSource, previous, expected) => {
  const style = { fontFamily, fontSource: fontSource as FontSource, fontSubfamily: previous };
  expect(adjustSubfamilyForFamilyChanges(style, previous, list).fontSubfamily).toBe(expected);
});
