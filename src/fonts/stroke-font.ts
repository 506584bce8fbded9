import { type FaceGlyph, type FontFileFace, pathNumber } from './font-face';
import { toRanges } from './code-points';

/**
 * Single-line fonts draw open strokes. No TrueType or OpenType file can hold those, so they come as SVG fonts whose
 * glyphs are path data in absolute commands.
 */
export function isStrokeFont(bytes: Uint8Array): boolean {
  const start = new TextDecoder().decode(bytes.subarray(0, 64)).trimStart();
  return start.startsWith('<?xml') || start.startsWith('<svg');
}

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

const decode = (text: string) =>
  text.replace(/&(?:#x([0-9a-f]+)|#(\d+)|(\w+));/gi, (all, hex, decimal, name) =>
    name ? (ENTITIES[name] ?? all) : String.fromCodePoint(parseInt(hex ?? decimal, hex ? 16 : 10)),
  );

const attribute = (tag: string, name: string) => new RegExp(`\\s${name}="([^"]*)"`).exec(tag)?.[1];

interface Stroke {
  letter: string;
  /** Of points: x, y, x, y… */
  numbers: number[];
}

function readStrokes(path: string): Stroke[] {
  const strokes: Stroke[] = [];
  for (const token of path.match(/[A-Za-z]|-?\d*\.?\d+(?:e-?\d+)?/g) ?? [])
    // Numbers like 2e-14 have a letter, too.
    if (/^[A-Za-z]/.test(token)) strokes.push({ letter: token, numbers: [] });
    else strokes.at(-1)?.numbers.push(Number(token));
  return strokes;
}

function boxOf(strokes: readonly Stroke[]): FaceGlyph['bbox'] {
  const numbers = strokes.flatMap(stroke => stroke.numbers.map((value, i) => ({ value, isX: i % 2 === 0 })));
  const xs = numbers.flatMap(({ value, isX }) => (isX ? value : []));
  const ys = numbers.flatMap(({ value, isX }) => (isX ? [] : value));
  if (!xs.length) return { minX: 0, minY: 0, maxX: 0, maxY: 0 };
  return { minX: Math.min(...xs), minY: Math.min(...ys), maxX: Math.max(...xs), maxY: Math.max(...ys) };
}

function strokeGlyph(tag: string, defaultAdvance: number, unitsPerEm: number): FaceGlyph {
  const strokes = readStrokes(attribute(tag, 'd') ?? '');
  const bbox = boxOf(strokes);
  return {
    bbox,
    metrics: () => ({
      advanceWidth: Number(attribute(tag, 'horiz-adv-x') ?? defaultAdvance),
      advanceHeight: unitsPerEm,
      leftBearing: bbox.minX,
      topBearing: unitsPerEm * 0.8 - bbox.maxY,
    }),
    outline: scale =>
      strokes
        .map(({ letter, numbers }) => {
          const scaled = numbers.map((value, i) => pathNumber(value * (i % 2 ? -scale : scale)));
          return letter + scaled.join(' ');
        })
        .join(''),
  };
}

export function readStrokeFont(svg: string): FontFileFace {
  const font = /<font\s[^>]*>/.exec(svg)?.[0];
  const face = /<font-face\s[^>]*>/.exec(svg)?.[0];
  if (!font || !face) throw new Error('The SVG file holds no font.');
  const unitsPerEm = Number(attribute(face, 'units-per-em') ?? 1000);
  const defaultAdvance = Number(attribute(font, 'horiz-adv-x') ?? unitsPerEm / 2);
  const glyphs = new Map<number, FaceGlyph>();
  for (const [tag] of svg.matchAll(/<glyph\s[^>]*>/g)) {
    const unicode = decode(attribute(tag, 'unicode') ?? '');
    const codePoint = unicode.codePointAt(0);
    if (codePoint !== undefined && String.fromCodePoint(codePoint) === unicode)
      glyphs.set(codePoint, strokeGlyph(tag, defaultAdvance, unitsPerEm));
  }
  const fullName = decode(attribute(face, 'font-family') ?? '');
  const italic = / italic$/i.test(fullName);
  const family = fullName.replace(/ italic$/i, '').replace(/ 1-stroke$/, '');
  // The stated heights of these files are the same for all; the letters tell the true ones.
  const heightOf = (letter: string) => glyphs.get(letter.codePointAt(0)!)?.bbox.maxY;
  return {
    type: 'SVG',
    postscriptName: `${fullName.replace(/\s+/g, '')}-SingleLine`,
    fullName: `${fullName} Single Line`,
    familyNames: { en: family },
    subfamilyNames: { en: italic ? 'Italic Single Line' : 'Single Line' },
    isVariation: false,
    weight: 400,
    width: 5,
    italic,
    oblique: false,
    numGlyphs: glyphs.size,
    scripts: ['latn'],
    unitsPerEm,
    ascent: Number(attribute(face, 'ascent') ?? unitsPerEm * 0.8),
    descent: Number(attribute(face, 'descent') ?? -unitsPerEm * 0.2),
    lineGap: 0,
    capHeight: heightOf('H'),
    xHeight: heightOf('x'),
    characterRanges: () => toRanges([...glyphs.keys()]),
    hasGlyph: codePoint => glyphs.has(codePoint),
    glyph: codePoint => glyphs.get(codePoint),
  };
}
