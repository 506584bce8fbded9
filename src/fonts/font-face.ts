import type { GlyphData, LocalNames } from './types';

/** A glyph in the font's own units. */
export interface FaceGlyph {
  /** The outline as SVG path data with y pointing down, every length multiplied by `scale`. */
  outline(scale: number): string;
  metrics(): { advanceWidth?: number; advanceHeight?: number; leftBearing: number; topBearing: number };
  bbox: GlyphData['bbox'];
}

/** One usable face of a font file, whatever its format. */
export interface FontFileFace {
  type: string;
  postscriptName: string;
  fullName: string;
  familyNames: LocalNames;
  subfamilyNames: LocalNames;
  isVariation: boolean;
  weight?: number;
  width?: number;
  italic: boolean;
  oblique: boolean;
  numGlyphs: number;
  scripts: string[];
  unitsPerEm: number;
  ascent: number;
  descent: number;
  lineGap: number;
  capHeight?: number;
  xHeight?: number;
  /** Ranges of code points: the first and last of each. A few may have no glyph. */
  characterRanges(): number[];
  hasGlyph(codePoint: number): boolean;
  /** The glyph of a code point; of one that the face lacks, its "missing" sign. */
  glyph(codePoint: number): FaceGlyph | undefined;
  /** One drawing for a letter with marks or an emoji of several parts; the face must have all of them. */
  cluster?(text: string): FaceGlyph | undefined;
  /** Arabic letters hang from one another, each higher than the next: only whole strokes can be drawn. */
  hangsLetters?(): boolean;
}

/** The English text, else the first one that isn't empty. */
export function englishName(names: LocalNames): string {
  return names.en || Object.values(names).find(Boolean) || '';
}

/** Writes numbers short, exact to a ten-thousandth. */
export const pathNumber = (value: number) => String(Math.round(value * 1e4) / 1e4 || 0);
