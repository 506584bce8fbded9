import type * as Fontkit from 'fontkit';
import { type FaceGlyph, pathNumber } from './font-face';
import type { LocalNames } from './types';

/** What fontkit answers beyond its declared types. */
export interface FontkitFont extends Omit<Fontkit.Font, 'type'> {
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

/** Several glyphs as the font places them on each other. */
function clusterGlyph({ glyphs, positions, advanceWidth, bbox }: Fontkit.GlyphRun): FaceGlyph {
  const first = faceGlyph(glyphs[0]);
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

/** From now on, a method of the target fails when it is called too often. The answer ends that. */
function limitCalls(target: object, name: string, most: number): () => void {
  const own = (Object.getPrototypeOf(target) as Record<string, (...given: unknown[]) => unknown>)[name];
  const counting = target as Record<string, unknown>;
  let count = 0;
  counting[name] = (...given: unknown[]) => {
    if (++count > most) throw new RangeError('The glyph has too many parts');
    return own.apply(target, given);
  };
  return () => {
    delete counting[name];
  };
}

/**
 * Some glyphs that are made of one another, or PostScript routines that call one another, can ask for more than could be
 * drawn in a day: nothing for them.
 */
function readWithin<T>(font: FontkitFont, read: () => T): T | undefined {
  // The font is asked for each part, and each step is read, while an outline is put together.
  const limits = [limitCalls(font, 'getGlyph', MOST_PARTS)];
  const postScript = font.directory.tables.CFF2 ?? font.directory.tables['CFF '];
  const { stream } = (postScript && (font.CFF2 ?? font['CFF '])) || {};
  if (stream) limits.push(limitCalls(stream, 'readUInt8', MOST_STEPS));
  try {
    return read();
  } catch (error) {
    if (error instanceof RangeError) return undefined;
    throw error;
  } finally {
    for (const end of limits) end();
  }
}

/** The glyph of a code point; nothing where it can't be drawn. */
export function readGlyphOf(font: FontkitFont, codePoint: number): FaceGlyph | undefined {
  const glyph = font.glyphForCodePoint(codePoint);
  return readWithin(font, () => hasOutline(glyph)) ? faceGlyph(glyph) : undefined;
}

/** One drawing of a text whose letters belong together; nothing when the font lacks one of them. */
export function readCluster(font: FontkitFont, text: string): FaceGlyph | undefined {
  // Where marks lie on letters may depend on their outlines.
  const run = readWithin(font, () => {
    const laidOut = font.layout(text);
    return laidOut.glyphs.every(glyph => glyph.id && hasOutline(glyph)) ? laidOut : undefined;
  });
  return run?.glyphs.length ? clusterGlyph(run) : undefined;
}

/** Where a font hangs its letters on one another, the first of these lie above the line. */
const HANGING = 'محبت';

export function hangsLetters(font: FontkitFont): boolean {
  if (![...HANGING].every(letter => font.hasGlyphForCodePoint(letter.codePointAt(0)!))) return false;
  const { positions = [] } = readWithin(font, () => font.layout(HANGING)) ?? {};
  // Marks take no room of their own.
  return positions.some(({ xAdvance, yOffset }) => xAdvance > 0 && yOffset > font.unitsPerEm / 10);
}
