import { languageTag } from '@/protocol/languages';
import { isSingleLineFont, SpecifiedSingleLineFonts } from './single-line';
import {
  type FamilyEntry,
  FontSource,
  type FontSourceEntry,
  type GroupedFontList,
  type LocalNames,
  type SubFontRecord,
  type TextFontAttrs,
} from './types';

export const SingleLineGroupKey = 'single-line';
export type FontGroupKey = FontSource | typeof SingleLineGroupKey;

const FontGroupLabel: Record<FontGroupKey, string> = {
  [FontSource.BUILD_IN]: 'editor.display.proposed_fonts',
  [FontSource.SYSTEM]: 'editor.display.local_fonts',
  [SingleLineGroupKey]: 'v2_1.filled_fonts',
};

export type SubfamilyOption = SubFontRecord & { value: string; label: string };

export type FamilyOption = Omit<FamilyEntry, 'subFontFamilys'> & {
  /** JSON of source and family. */
  value: string;
  label: string;
  subFontFamilys: SubfamilyOption[];
};

export interface FontGroupOption {
  type: 'group';
  key: FontGroupKey;
  value: FontGroupKey;
  label: string;
  text: string;
  children: FamilyOption[];
}

const NAME_LANGUAGES: Record<string, string> = { 'zh-CN': 'zh', 'zh-hant': 'zh-TW', 'en-US': 'en' };

/** The name that a font has in the user's language, else the closest one. */
function localFontName(names: LocalNames, language: string): string {
  const key = NAME_LANGUAGES[language] ?? language;
  const chinese = key.startsWith('zh') ? ['zh-HK', 'zh-TW', 'zh-Hant', 'zh'] : [];
  for (const candidate of [key, ...chinese, 'en']) if (names[candidate]) return names[candidate];
  return Object.values(names).find(Boolean) ?? '';
}

const drawsSingleLines = (family: FamilyEntry) =>
  [...family.subFontFamilys.keys()].some(name => isSingleLineFont('', name)) ||
  SpecifiedSingleLineFonts.includes(family.fullName);

/** Takes the single-line fonts out of the built-in ones into a group of their own. */
function* iterateFontItemGroups(
  entries: Iterable<FontSourceEntry>,
): Generator<{ key: FontGroupKey; fonts: Map<string, FamilyEntry> }> {
  for (const { key, fonts } of entries) {
    if (key !== FontSource.BUILD_IN) {
      yield { key, fonts };
      continue;
    }
    const singleLine = [...fonts].filter(([, family]) => drawsSingleLines(family));
    yield { key, fonts: new Map([...fonts].filter(([, family]) => !drawsSingleLines(family))) };
    if (singleLine.length) yield { key: SingleLineGroupKey, fonts: new Map(singleLine) };
  }
}

const toFontSubfamilyOpts = (family: FamilyEntry, language: string): SubfamilyOption[] =>
  [...family.subFontFamilys.values()].map(record => ({
    ...record,
    value: record.subfamilyName,
    label: localFontName(record.names, language) || record.subfamilyName,
  }));

export function getFontFamilyOptGroups(
  list: GroupedFontList,
  language: string,
  translate: (key: string) => string,
): FontGroupOption[] {
  const entries = [list[FontSource.BUILD_IN], list[FontSource.SYSTEM]].filter(entry => entry !== undefined);
  const collator = new Intl.Collator(languageTag(language));
  return [...iterateFontItemGroups(entries)]
    .map(({ key, fonts }): FontGroupOption => {
      const children = [...fonts].map(([fontFamily, family]) => ({
        ...family,
        value: JSON.stringify({ fontSource: family.source, fontFamily }),
        label: localFontName(family.names, language) || fontFamily,
        subFontFamilys: toFontSubfamilyOpts(family, language),
      }));
      children.sort((one, other) => collator.compare(one.label, other.label));
      const label = translate(FontGroupLabel[key]);
      return { type: 'group', key, value: key, label, text: label, children };
    })
    .filter(({ children }) => children.length > 0);
}

const familyOf = ({ fontSource, fontFamily }: TextFontAttrs, list: GroupedFontList) =>
  list[fontSource]?.fonts.get(fontFamily);

export function getFontSubfamilyOpts(style: TextFontAttrs, list: GroupedFontList, language: string): SubfamilyOption[] {
  const family = familyOf(style, list);
  return family ? toFontSubfamilyOpts(family, language) : [];
}

/** After a change of family: keeps the sub-family where the new one has it, else the regular or the first one. */
export function adjustSubfamilyForFamilyChanges<T extends TextFontAttrs>(
  style: T,
  previousSubfamily: string,
  list: GroupedFontList,
): T {
  const names = familyOf(style, list)?.subFontFamilys;
  if (!names?.size) {
    console.warn('font not found', style.fontSource, style.fontFamily);
    return style;
  }
  const fontSubfamily = [previousSubfamily, 'Regular'].find(name => names.has(name)) ?? [...names.keys()][0];
  return { ...style, fontSubfamily };
}
