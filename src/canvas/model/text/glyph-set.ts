/** A glyph of a font. Lengths are millimetres at the size that was asked for, one em (25.4 mm) in the text layout. */
export interface Glyph {
  /** SVG path data, baseline at y = 0, y pointing down. */
  dPath: string;
  advanceWidth: number;
  advanceHeight: number;
  leftBearing: number;
  topBearing: number;
  /** Around the ink, y pointing up. */
  bbox: { minX: number; minY: number; maxX: number; maxY: number };
}

export interface FontInfo {
  /** The only value in the font's own units. */
  unitsPerEm: number;
  lineHeight: number;
  ascent: number;
  /** Negative below the baseline. */
  descent: number;
  capHeight: number;
  xHeight: number;
  lineGap: number;
}

export interface GlyphSet {
  fontInfo: FontInfo;
  /** By user-perceived character. */
  glyphData: Record<string, Glyph>;
}

/** True for the answer of a font service that doesn't know the font. */
export function isEmptyGlyphSet(set: Partial<GlyphSet> | null | undefined): boolean {
  return !set?.glyphData || !Number.isFinite(set.fontInfo?.lineHeight);
}
