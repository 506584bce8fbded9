/*
 * Turns a flat run of face records into families, sorted by name, each with its faces in a fixed
 * order of styles. Faces are first gathered by family name, then each group is sorted and summed
 * up in an entry that takes its type and PostScript name from the face that comes first. The
 * caller's records are copied before their Chinese names are filled in, so they stay as they were
 * read.
 */
import type { FamilyEntry, FontSource, LocalNames, SubFontRecord } from './types';

/** Many families call their upright face of usual weight otherwise. */
const SUBFAMILY_ORDER = `Regular, Normal, Roman, Book, Regular Italic, Italic, Oblique, Thin, Thin Italic, ExtraLight, ExtraLight Italic,
UltraLight, UltraLight Italic, Light, Light Italic, Light Oblique, Medium, Medium Italic, Medium Oblique, Semibold,
SemiBold Italic, Demi, DemiBold, DemiBold Italic, Bold, Bold Italic, Bold Oblique, ExtraBold, ExtraBold Italic,
UltraBold, UltraBold Italic, Black, Black Italic, Black Oblique, Heavy, Heavy Italic, Heavy Oblique, ExtraBlack,
UltraBlack, Condensed, Condensed Thin, Condensed Light, Condensed Medium, Condensed Bold, Condensed ExtraBold,
Condensed Black`;

const squeeze = (name: string) => name.replace(/\s+/g, '').toLowerCase();
/**
 * Squeezing also drops the line breaks of the list. "Regular" has rank 0 and "Italic" 5, while a
 * style that isn't listed gets 9999 and goes to the end.
 */
const RANKS = new Map(SUBFAMILY_ORDER.split(',').map((name, rank) => [squeeze(name), rank]));
const rankOf = (name: string) => RANKS.get(squeeze(name)) ?? 9999;

/** Latin sub-family names in simplified and traditional Chinese. */
const CHINESE: Record<string, [string, string]> = {
  regular: ['常规', '標準'],
  normal: ['常规', '標準'],
  roman: ['常规', '標準'],
  book: ['常规', '標準'],
  italic: ['斜体', '斜體'],
  oblique: ['斜体', '斜體'],
  thin: ['极细', '極細'],
  extralight: ['特细', '特細'],
  ultralight: ['特细', '特細'],
  light: ['细体', '細體'],
  lightitalic: ['细斜体', '細斜體'],
  medium: ['中等', '中等'],
  mediumitalic: ['中等斜体', '中等斜體'],
  semibold: ['半粗体', '半粗體'],
  demibold: ['半粗体', '半粗體'],
  bold: ['粗体', '粗體'],
  bolditalic: ['粗斜体', '粗斜體'],
  extrabold: ['特粗', '特粗'],
  ultrabold: ['特粗', '特粗'],
  black: ['黑体', '黑體'],
  heavy: ['超粗', '超粗'],
  condensed: ['窄体', '窄體'],
};

function withChineseNames(names: LocalNames): LocalNames {
  const result = { ...names };
  for (const language of ['zh', 'zh-TW', 'zh-HK', 'zh-Hant']) {
    const name = result[language];
    // Only names in plain Latin letters are looked up: "Bold Italic" becomes "bolditalic" and,
    // under zh, 粗斜体. A name already in Chinese, or one that isn't in the table, stays.
    const chinese = name && /^[A-Za-z\s]+$/.test(name) ? CHINESE[squeeze(name)] : undefined;
    if (chinese) result[language] = chinese[language === 'zh' ? 0 : 1];
  }
  return result;
}

const natural = new Intl.Collator(undefined, { numeric: true });

/**
 * Two unlisted styles have the same rank and fall to the natural order, where "W3" comes before
 * "W10".
 */
const inUsualOrder = ({ subfamilyName: one }: SubFontRecord, { subfamilyName: other }: SubFontRecord) =>
  rankOf(one) - rankOf(other) || natural.compare(one, other);

/** A later face replaces one of the same name. */
function facesByFamily(records: Iterable<SubFontRecord>): Map<string, SubFontRecord[]> {
  const families = new Map<string, SubFontRecord[]>();
  for (const record of records) {
    const faces = families.get(record.familyName) ?? [];
    const same = faces.findIndex(face => face.subfamilyName === record.subfamilyName);
    const named = { ...record, names: withChineseNames(record.names) };
    // The new face takes the place of the earlier one, so sub-family names stay unique within a
    // family, as the map in toFamily needs.
    if (same >= 0) faces[same] = named;
    else faces.push(named);
    families.set(record.familyName, faces);
  }
  return families;
}

function toFamily(faces: readonly SubFontRecord[], source: FontSource): FamilyEntry {
  // The names are merged from the last face to the first, so where two faces differ in a language,
  // the first in order wins.
  const ordered = faces.toSorted(inUsualOrder);
  const [first] = ordered as [SubFontRecord];
  return {
    type: first.type,
    // A face may name its family in more languages than another.
    names: Object.assign({}, ...ordered.map(face => face.familyNames).reverse()),
    subFontFamilyType: ordered.every(({ path }) => path === first.path) ? 'intergration' : 'single',
    subFontFamilys: new Map(ordered.map(face => [face.subfamilyName, face])),
    postscriptName: first.postscriptName,
    fullName: first.fullName,
    source,
  };
}

/** Groups faces by family, in the order in which people look for them. */
export function groupFamilies(records: Iterable<SubFontRecord>, source: FontSource): Map<string, FamilyEntry> {
  const sorted = [...facesByFamily(records)].sort(([one], [other]) => natural.compare(one, other));
  return new Map(sorted.map(([family, faces]) => [family, toFamily(faces, source)]));
}
