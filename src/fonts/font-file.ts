import type * as Fontkit from 'fontkit';
import { splitFontFamily } from '@/canvas/model/text/text-records';
import { readCharacterTable } from './character-table';
import { toRanges } from './code-points';
import { englishName, type FontFileFace } from './font-face';
import { type FontkitFont, hangsLetters, readCluster, readGlyphOf } from './fontkit-glyphs';
import { isStrokeFont, readStrokeFont } from './stroke-font';
import type { LocalNames } from './types';

let parser: Promise<typeof Fontkit> | undefined;

/** Every face that a font file holds; throws when the file can't be read. */
export async function readFontFile(bytes: Uint8Array): Promise<FontFileFace[]> {
  if (isStrokeFont(bytes)) return [readStrokeFont(new TextDecoder().decode(bytes))];
  parser ??= import('fontkit');
  const { create } = await parser;
  const opened = create(bytes as never) as FontkitFont;
  const members = opened.fonts ?? [opened];
  return members.flatMap(font => variationsOf(font) ?? [faceOf(font)]);
}

/** A variable font has some of these: "Bold" is one setting of its axes. */
interface Instance {
  names: LocalNames;
  settings: Record<string, number>;
}

/** A variable font is listed by its named instances alone. */
function variationsOf(font: FontkitFont): FontFileFace[] | undefined {
  const { fvar } = font;
  if (!fvar?.instance?.length) return undefined;
  const { subfamilyNames: ownNames } = namesOf(font);
  let unnamed = 0;
  const nameNext = (): LocalNames => {
    const name = ownNames.en || 'unknown';
    const number = unnamed++;
    return { ...ownNames, en: number ? `${name}_${number}` : name };
  };
  return fvar.instance.map(({ name, coord }) => {
    const names = name && englishName(name) ? name : nameNext();
    const settings = Object.fromEntries(fvar.axis.map(({ axisTag }, i) => [axisTag.trim(), coord[i]]));
    return faceOf(font, { names, settings });
  });
}

function faceOf(font: FontkitFont, instance?: Instance): FontFileFace {
  const os2 = font['OS/2'] as
    | { usWeightClass?: number; usWidthClass?: number; fsSelection?: { italic?: boolean; oblique?: boolean } }
    | undefined;
  let drawn: FontkitFont | undefined;
  const drawing = () => (drawn ??= instance ? (font.getVariation(instance.settings) as FontkitFont) : font);
  return {
    type: font.type,
    ...(instance ? nameInstance(font, instance) : nameFont(font)),
    isVariation: Boolean(instance),
    weight: instance?.settings.wght ?? os2?.usWeightClass,
    width: os2?.usWidthClass,
    italic: Boolean(os2?.fsSelection?.italic),
    oblique: Boolean(os2?.fsSelection?.oblique),
    numGlyphs: font.numGlyphs,
    scripts: scriptsOf(font),
    unitsPerEm: font.unitsPerEm || 1000,
    ...lineMetrics(font),
    capHeight: font.capHeight,
    xHeight: font.xHeight,
    characterRanges: () => charactersOf(font),
    hasGlyph: codePoint => font.hasGlyphForCodePoint(codePoint),
    glyph: codePoint => readGlyphOf(drawing(), codePoint),
    cluster: text => readCluster(drawing(), text),
    hangsLetters: () => hangsLetters(drawing()),
  };
}

// ---- names

type Names = Pick<FontFileFace, 'familyNames' | 'subfamilyNames'>;
type AllNames = Names & Pick<FontFileFace, 'postscriptName' | 'fullName'>;

const nameFont = (font: FontkitFont): AllNames => ({
  ...namesOf(font),
  postscriptName: font.postscriptName ?? '',
  fullName: font.fullName ?? '',
});

function nameInstance(font: FontkitFont, { names }: Instance): AllNames {
  const { familyNames, subfamilyNames } = namesOf(font);
  const [family, style, instance] = [familyNames, subfamilyNames, names].map(englishName);
  const ending = instance === 'Regular' ? '' : `_${instance.replace(/\s+/g, '-')}`;
  return {
    familyNames,
    subfamilyNames: names,
    postscriptName: `${family}-${style}${ending}`,
    fullName: `${family} ${instance}`,
  };
}

/** Names that are written for old systems may stay mere bytes. */
const readable = (names: LocalNames = {}): LocalNames =>
  Object.fromEntries(Object.entries(names).filter(([, name]) => typeof name === 'string'));

/** Fonts cut down for the web lack the names that keep all weights in one family: "X Thin" is the thin one of "X". */
function namesOf({ type, name }: FontkitFont): Names {
  const records = name?.records ?? {};
  const familyNames = readable(records.preferredFamily ?? records.fontFamily);
  const subfamilyNames = readable(records.preferredSubfamily ?? records.fontSubfamily);
  const { fontFamily, fontSubfamily } = splitFontFamily(englishName(familyNames));
  if (type !== 'WOFF' || records.preferredFamily || !fontSubfamily) return { familyNames, subfamilyNames };
  const style = englishName(subfamilyNames);
  return {
    familyNames: { en: fontFamily },
    subfamilyNames: { en: style === 'Regular' ? fontSubfamily : `${fontSubfamily} ${style}` },
  };
}

// ---- what it holds

/** Nothing where the table can't be read: only searches want them. */
function scriptsOf(font: FontkitFont): string[] {
  try {
    return font.GPOS?.scriptList?.map(({ tag }) => tag) ?? [];
  } catch {
    return [];
  }
}

/** Line metrics; a face that moves part of its line into the gap has the whole line in its Windows metrics. */
function lineMetrics(font: FontkitFont) {
  const { ascent, descent, lineGap } = font;
  const os2 = font['OS/2'] as { winAscent?: number; winDescent?: number } | undefined;
  const { winAscent = 0, winDescent = 0 } = os2 ?? {};
  return lineGap > 0 && winAscent + winDescent === ascent - descent + lineGap
    ? { ascent: winAscent, descent: -winDescent, lineGap: 0 }
    : { ascent, descent, lineGap };
}

/** Where fonts of symbols have what the keys of letters and digits stand for. */
const SYMBOLS = 0xf0;

function charactersOf(font: FontkitFont): number[] {
  // In files for the web, tables are packed.
  const table = font.type.startsWith('WOFF') ? undefined : font.directory.tables.cmap;
  const ranges = table && readCharacterTable(font.stream.buffer, table.offset);
  if (ranges) return ranges;
  const { characterSet } = font;
  const typed = characterSet.filter(code => code >> 8 === SYMBOLS).map(code => code & 0xff);
  return toRanges([...characterSet, ...typed.filter(code => font.hasGlyphForCodePoint(code))]);
}
