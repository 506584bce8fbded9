import type { FaceGlyph, FontFileFace } from './font-face';
import type { FontInfo, GlyphData } from './types';

const ONLY_TELLS_HOW = /[\u200d\ufe0e\ufe0f\u{e0100}-\u{e01ef}]/u;

/**
 * Unicode takes these Chinese characters for others; a family in whose name one stands doesn't. Those before them differ
 * only in how Koreans read them: the text's own font may have the others alone.
 */
const OWN_FORM = /[\ufa0e-\ufaff\u{2f800}-\u{2fa1f}]/u;

/** A letter and its accents as one sign, where there is one. */
export const compose = (character: string): string =>
  OWN_FORM.test(character) ? character : character.normalize('NFC');

/** The parts of a character that a font must have: joiners and variation selectors only tell how to draw them. */
export function codePointsOf(character: string): number[] {
  const signs = [...compose(character)];
  const parts = signs.map(sign => sign.codePointAt(0)!);
  const drawn = parts.filter((_, i) => !ONLY_TELLS_HOW.test(signs[i]));
  return drawn.length ? drawn : parts;
}

/** A joiner beside a letter asks for the form that it has there, a selector for another one of its forms. */
const ASKS_FOR_FORM = /[\u200d\u{e0100}-\u{e01ef}]/u;

/** How a face draws a character: as one sign of its own, else laid out of its parts. */
function findDrawing(face: FontFileFace, character: string): FaceGlyph | undefined {
  const parts = codePointsOf(character);
  const [first] = parts as [number];
  const layOut = () => face.cluster?.(compose(character));
  const isLaidOut = (parts.length > 1 || ASKS_FOR_FORM.test(character)) && parts.every(part => face.hasGlyph(part));
  if (isLaidOut) return layOut() || face.glyph(first);
  const own = face.glyph(first);
  // Some fonts have no drawing for a letter itself, but one for each form that it takes in a text.
  const isBlank = own && character.trim() && own.bbox.minX === own.bbox.maxX && own.bbox.minY === own.bbox.maxY;
  return (isBlank && face.hasGlyph(first) && layOut()) || own;
}

/** A face may tell nothing of a glyph but its box. */
function metricsOf(glyph: FaceGlyph, face: FontFileFace): Required<ReturnType<FaceGlyph['metrics']>> {
  const { bbox } = glyph;
  const spare = 0.1 * face.unitsPerEm;
  const fromBox = {
    advanceWidth: bbox.maxX - bbox.minX + spare,
    advanceHeight: bbox.maxY - bbox.minY + spare,
    leftBearing: bbox.minX,
    topBearing: face.ascent - bbox.maxY,
  };
  try {
    const { advanceWidth = fromBox.advanceWidth, advanceHeight = fromBox.advanceHeight, ...bearings } = glyph.metrics();
    return { advanceWidth, advanceHeight, ...bearings };
  } catch {
    return fromBox;
  }
}

const scaleBox = ({ minX, minY, maxX, maxY }: GlyphData['bbox'], factor: number): GlyphData['bbox'] => ({
  minX: minX * factor,
  minY: minY * factor,
  maxX: maxX * factor,
  maxY: maxY * factor,
});

/** The glyph of a character at a size, all lengths in the unit of the size. */
export function readGlyph(face: FontFileFace, character: string, size: number): GlyphData | undefined {
  const glyph = findDrawing(face, character);
  if (!glyph) return undefined;
  const scale = size / face.unitsPerEm;
  const { advanceWidth, advanceHeight, leftBearing, topBearing } = metricsOf(glyph, face);
  return {
    dPath: glyph.outline(scale),
    advanceWidth: advanceWidth * scale,
    advanceHeight: advanceHeight * scale,
    leftBearing: leftBearing * scale,
    topBearing: topBearing * scale,
    bbox: scaleBox(glyph.bbox, scale),
  };
}

export function readFontInfo(face: FontFileFace, size: number): FontInfo {
  const scale = size / face.unitsPerEm;
  const finite = (value: number | undefined, otherwise = 0) => (Number.isFinite(value) ? value! * scale : otherwise);
  const ascent = finite(face.ascent);
  const descent = finite(face.descent);
  return {
    unitsPerEm: face.unitsPerEm,
    lineHeight: Math.abs(ascent - descent),
    ascent,
    descent,
    // A face that doesn't tell its letter heights gets those of the default font.
    capHeight: finite(face.capHeight || undefined, (18.1991 / 25.4) * size),
    xHeight: finite(face.xHeight || undefined, (12.8651 / 25.4) * size),
    lineGap: finite(face.lineGap),
  };
}

/** The same glyph at another size. */
export function scaleGlyph(glyph: GlyphData, factor: number): GlyphData {
  if (factor === 1) return glyph;
  return {
    dPath: glyph.dPath.replace(/-?\d+(?:\.\d+)?(?:e-?\d+)?/g, number => String(Number(number) * factor)),
    advanceWidth: glyph.advanceWidth * factor,
    advanceHeight: glyph.advanceHeight * factor,
    leftBearing: glyph.leftBearing * factor,
    topBearing: glyph.topBearing * factor,
    bbox: scaleBox(glyph.bbox, factor),
  };
}

export function scaleFontInfo(info: FontInfo, factor: number): FontInfo {
  const scaled = { ...info };
  for (const key of Object.keys(info) as (keyof FontInfo)[]) if (key !== 'unitsPerEm') scaled[key] *= factor;
  return scaled;
}

/** A framed question mark for a character that no font has; a fresh copy each time. */
export function replacementGlyph(): GlyphData {
  return {
    dPath:
      'M0.57 0L0.57 -18.2L12.94 -18.2L12.94 0ZM1.21 -0.69L12.22 -0.69L12.22 -17.5L1.21 -17.5Z' +
      'M4.1 -11.9Q4.2 -14.9 6.8 -14.9Q9.4 -14.9 9.4 -12.4Q9.4 -11 8.2 -10Q7.4 -9.3 7.4 -8.2L7.4 -7.3L6.1 -7.3' +
      'L6.1 -8.4Q6.1 -9.9 7.2 -10.9Q8 -11.6 8 -12.4Q8 -13.7 6.8 -13.7Q5.5 -13.7 5.4 -11.9Z' +
      'M6 -5.4L7.5 -5.4L7.5 -3.9L6 -3.9Z',
    advanceWidth: 13.5001,
    advanceHeight: 25.4,
    leftBearing: 0.5715,
    topBearing: 2.2479,
    bbox: { minX: 0.5715, minY: 0, maxX: 12.9413, maxY: 18.1991 },
  };
}
