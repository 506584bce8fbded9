import type * as Fontkit from 'fontkit';
import { splitFontFamily } from '@/canvas/model/text/text-records';
import { readCharacterTable, toRanges } from './code-points';
import { englishName, type FaceGlyph, type FontFileFace, pathNumber } from './font-face';
import { isStrokeFont, readStrokeFont } from './stroke-font';
import type { LocalNames } from './types';

/** What fontkit answers beyond its declared types. */
interface FontkitFont extends Omit<Fontkit.Font, 'type'> {
  type: string;
  fonts?: FontkitFont[];
  directory: { tag: string; tables: Record<string, { offset: number } | undefined> };
  stream: { buffer: Uint8Array };
  name?: { records?: Record<string, LocalNames | undefined> };
  GPOS?: { scriptList?: { tag: string }[] };
  'CFF '?: { stream: object };
  CFF2?: { stream: object };
  fvar?: {
    axis: { axisTag: string }[];
    instance: { name?: LocalNames; coord: number[] }[];
  };
}

let parser: Promise<typeof Fontkit> | undefined;

const LETTERS: Record<string, string> = {
  moveTo: 'M',
  lineTo: 'L',
  quadraticCurveTo: 'Q',
  bezierCurveTo: 'C',
  closePath: 'Z',
};

function outlineOf({ path }: Fontkit.Glyph, scale: number, x = 0, y = 0): string {
  return path.commands
    .map(({ command, args }) => {
      const numbers = (args as number[]).map((value, i) =>
        pathNumber(i % 2 ? -(value + y) * scale : (value + x) * scale),
      );
      return LETTERS[command] + numbers.join(' ');
    })
    .join('');
}

/** Several glyphs as the font places them on each other. */
function clusterGlyph({ glyphs, positions, advanceWidth, bbox }: Fontkit.GlyphRun, first: FaceGlyph): FaceGlyph {
  return {
    outline(scale) {
      let pen = 0;
      return glyphs
        .map((glyph, i) => {
          const { xOffset, yOffset, xAdvance } = positions[i];
          const path = outlineOf(glyph, scale, pen + xOffset, yOffset);
          pen += xAdvance;
          return path;
        })
        .join('');
    },
    metrics: () => ({ ...first.metrics(), advanceWidth }),
    bbox: Number.isFinite(bbox.minX)
      ? { minX: bbox.minX, minY: bbox.minY, maxX: bbox.maxX, maxY: bbox.maxY }
      : first.bbox,
  };
}

/** Of a glyph that is made of others; accents need a few. */
const MOST_PARTS = 1000;
/** Numbers and orders of PostScript outlines; the most ornate letters need some ten thousand. */
const MOST_STEPS = 1e6;

/**
 * Some glyphs that are made of one another, or PostScript routines that call one another, can ask for more than could be
 * drawn in a day: nothing for them.
 */
function readWithin<T>(font: FontkitFont, read: () => T): T | undefined {
  // The font is asked for each part, and each step is read, while an outline is put together.
  const postScript = font.directory.tables.CFF2 ?? font.directory.tables['CFF '];
  const { stream } = (postScript && (font.CFF2 ?? font['CFF '])) || {};
  const counted: [object | undefined, string, number][] = [
    [font, 'getGlyph', MOST_PARTS],
    [stream, 'readUInt8', MOST_STEPS],
  ];
  for (const [target, name, most] of counted) {
    if (!target) continue;
    const own = (Object.getPrototypeOf(target) as Record<string, (...given: unknown[]) => unknown>)[name];
    let count = 0;
    (target as Record<string, unknown>)[name] = (...given: unknown[]) => {
      if (++count > most) throw new RangeError('The glyph has too many parts');
      return own.apply(target, given);
    };
  }
  try {
    return read();
  } catch (error) {
    if (error instanceof RangeError) return undefined;
    throw error;
  } finally {
    for (const [target, name] of counted) if (target) delete (target as Record<string, unknown>)[name];
  }
}

const hasOutline = (glyph: Fontkit.Glyph): boolean => Boolean(glyph.path);

function faceGlyph(glyph: Fontkit.Glyph): FaceGlyph {
  return {
    outline: scale => outlineOf(glyph, scale),
    metrics: () => (glyph as unknown as { _getMetrics(): ReturnType<FaceGlyph['metrics']> })._getMetrics(),
    get bbox() {
      // An empty outline has an infinite box, which JSON can't hold.
      const { minX, minY, maxX, maxY } = glyph.bbox;
      return Number.isFinite(minX) ? { minX, minY, maxX, maxY } : { minX: 0, minY: 0, maxX: 0, maxY: 0 };
    },
  };
}

/** Where a font hangs its letters on one another, the first of these lie above the line. */
const HANGING = 'محبت';

const orEmpty = <T>(read: () => T, fallback: T): T => {
  try {
    return read() ?? fallback;
  } catch {
    return fallback;
  }
};

/** Line metrics; a face that moves part of its line into the gap has the whole line in its Windows metrics. */
function lineMetrics(font: FontkitFont) {
  const { ascent, descent, lineGap } = font;
  const os2 = font['OS/2'] as { winAscent?: number; winDescent?: number } | undefined;
  const { winAscent = 0, winDescent = 0 } = os2 ?? {};
  return lineGap > 0 && winAscent + winDescent === ascent - descent + lineGap
    ? { ascent: winAscent, descent: -winDescent, lineGap: 0 }
    : { ascent, descent, lineGap };
}

/** Names that are written for old systems may stay mere bytes. */
const readable = (names: LocalNames = {}): LocalNames =>
  Object.fromEntries(Object.entries(names).filter(([, name]) => typeof name === 'string'));

/** Fonts cut down for the web lack the names that keep all weights in one family: "X Thin" is the thin one of "X". */
function namesOf({ type, name }: FontkitFont): Pick<FontFileFace, 'familyNames' | 'subfamilyNames'> {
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

function faceOf(font: FontkitFont, instance?: { names: LocalNames; settings: Record<string, number> }): FontFileFace {
  const { familyNames, subfamilyNames: ownSubfamily } = namesOf(font);
  const os2 = font['OS/2'] as
    | { usWeightClass?: number; usWidthClass?: number; fsSelection?: { italic?: boolean; oblique?: boolean } }
    | undefined;
  let drawn: FontkitFont | undefined;
  const drawing = () => (drawn ??= instance ? (font.getVariation(instance.settings) as FontkitFont) : font);
  const name = instance && englishName(instance.names);
  return {
    type: font.type,
    postscriptName: instance
      ? `${englishName(familyNames)}-${englishName(ownSubfamily)}${name === 'Regular' ? '' : `_${name!.replace(/\s+/g, '-')}`}`
      : (font.postscriptName ?? ''),
    fullName: instance ? `${englishName(familyNames)} ${name}` : (font.fullName ?? ''),
    familyNames,
    subfamilyNames: instance?.names ?? ownSubfamily,
    isVariation: Boolean(instance),
    weight: instance?.settings.wght ?? os2?.usWeightClass,
    width: os2?.usWidthClass,
    italic: Boolean(os2?.fsSelection?.italic),
    oblique: Boolean(os2?.fsSelection?.oblique),
    numGlyphs: font.numGlyphs,
    scripts: orEmpty(() => font.GPOS?.scriptList?.map(({ tag }) => tag) ?? [], []),
    unitsPerEm: font.unitsPerEm || 1000,
    ...lineMetrics(font),
    capHeight: font.capHeight,
    xHeight: font.xHeight,
    characterRanges: () => charactersOf(font),
    hasGlyph: codePoint => font.hasGlyphForCodePoint(codePoint),
    glyph(codePoint) {
      const glyph = drawing().glyphForCodePoint(codePoint);
      return readWithin(drawing(), () => hasOutline(glyph)) ? faceGlyph(glyph) : undefined;
    },
    cluster(text) {
      // Where marks lie on letters may depend on their outlines.
      const run = readWithin(drawing(), () => {
        const laidOut = drawing().layout(text);
        return laidOut.glyphs.every(glyph => glyph.id && hasOutline(glyph)) ? laidOut : undefined;
      });
      return run?.glyphs.length ? clusterGlyph(run, faceGlyph(run.glyphs[0])) : undefined;
    },
    hangsLetters() {
      if (![...HANGING].every(letter => font.hasGlyphForCodePoint(letter.codePointAt(0)!))) return false;
      const { positions = [] } = readWithin(drawing(), () => drawing().layout(HANGING)) ?? {};
      // Marks take no room of their own.
      return positions.some(({ xAdvance, yOffset }) => xAdvance > 0 && yOffset > font.unitsPerEm / 10);
    },
  };
}

/** A variable font is listed by its named instances alone. */
function variationsOf(font: FontkitFont): FontFileFace[] | undefined {
  const fvar = font.fvar;
  if (!fvar?.instance?.length) return undefined;
  const { subfamilyNames: ownNames } = namesOf(font);
  let unnamed = 0;
  return fvar.instance.map(({ name, coord }) => {
    let names = name;
    if (!names || !englishName(names)) {
      names = { ...ownNames, en: ownNames.en || 'unknown' };
      if (unnamed) names.en += `_${unnamed}`;
      unnamed++;
    }
    const settings = Object.fromEntries(fvar.axis.map(({ axisTag }, i) => [axisTag.trim(), coord[i]]));
    return faceOf(font, { names, settings });
  });
}

/** Every face that a font file holds; throws when the file can't be read. */
export async function readFontFile(bytes: Uint8Array): Promise<FontFileFace[]> {
  if (isStrokeFont(bytes)) return [readStrokeFont(new TextDecoder().decode(bytes))];
  parser ??= import('fontkit');
  const { create } = await parser;
  const opened = create(bytes as never) as FontkitFont;
  const members = opened.fonts ?? [opened];
  return members.flatMap(font => variationsOf(font) ?? [faceOf(font)]);
}
