import { describe, expect, it, vi } from 'vitest';
import { groupFamilies } from './font-families';
import {
  adjustSubfamilyForFamilyChanges,
  DEFAULT_TEXT_ATTRIBUTES,
  getFontFamilyOptGroups,
  mergeMultiObjAttrs,
  TextAttrsPaths,
} from './font-options';
import { convertTextToPaths, replaceTextLossFonts } from './lost-fonts';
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

describe('font options', () => {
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

  it('merges what several texts have in common', () => {
    const texts = [12, 14, 12].map(fontSize => ({ text: 'a', style: { fontSize, align: 'left' } }));
    const { attrs, multiplePaths, multipleAttrs } = mergeMultiObjAttrs(texts, {
      paths: TextAttrsPaths,
      defaultValue: DEFAULT_TEXT_ATTRIBUTES,
    });
    expect(attrs).toMatchObject({ text: 'a', 'style.fontSize': 0, 'style.align': 'left' });
    expect(multiplePaths).toEqual(['style.fontSize']);
    expect(multipleAttrs).toEqual({ 'style.fontSize': [12, 14] });
  });
});

describe('lost fonts', () => {
  const lost = (text: Record<string, unknown>, displayIndex = 0) => ({
    canvasIndex: 0,
    canvasId: 'c',
    displayIndex,
    text,
    fontAttrs: { fontFamily: 'Arial', fontSubfamily: 'Bold', fontSource: FontSource.SYSTEM },
  });

  it('looks up each font once', () => {
    const getSubstitutedFontData = vi.fn(() => ({
      fontFamily: 'Lato',
      fontSubfamily: 'Regular',
      fontSource: FontSource.BUILD_IN,
    }));
    const texts = [lost({ style: { fontSize: 5 } }), lost({ style: {} })];
    replaceTextLossFonts(texts, { getSubstitutedFontData });
    expect(getSubstitutedFontData).toHaveBeenCalledOnce();
    expect(texts[0].text.style).toEqual({
      fontSize: 5,
      fontFamily: 'Lato',
      fontSubfamily: 'Regular',
      fontSource: 'build-in',
    });
  });

  it('puts the paths in the place of the text', () => {
    const text = { id: 't' };
    const canvases = [{ id: 'c', displays: [{ id: 'a' }, text, { id: 'b' }] }];
    const paths = [{ id: '1' }, { id: '2' }];
    const layout = { convertTextJSONToPathJSONs: () => paths };
    convertTextToPaths([lost(text, 1)], canvases, layout);
    expect(canvases[0].displays.map(({ id }) => id)).toEqual(['a', '1', '2', 'b']);
  });
});
