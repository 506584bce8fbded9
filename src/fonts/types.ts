import type { FontSource } from '@/canvas/model/text/text-style';

export { FontSource } from '@/canvas/model/text/text-style';
export type { FontInfo, Glyph as GlyphData, GlyphSet } from '@/canvas/model/text/glyph-set';

/** What names a font. */
export interface FontData {
  familyName: string;
  subfamilyName: string;
  source: FontSource;
  /** File path or address. */
  path?: string;
  postscriptName?: string;
}

/** The same as a text's style has it. */
export interface TextFontAttrs {
  fontFamily: string;
  fontSubfamily: string;
  fontSource: FontSource;
  isUppercase?: boolean;
}

/** Texts by language code. */
export type LocalNames = Record<string, string>;

/** One face of a family, as the font list has it. */
export interface SubFontRecord {
  /** The container: TTF, TTC, WOFF, … */
  type: string;
  path: string;
  postscriptName: string;
  fullName: string;
  familyName: string;
  subfamilyName: string;
  /** Sub-family names. */
  names: LocalNames;
  familyNames: LocalNames;
  'OS/2': { usWeightClass?: number; usWidthClass?: number; fsSelection?: { italic?: boolean; oblique?: boolean } };
  /** Ranges of code points: first, last, first, last, …; empty when not yet known. */
  characterSet: number[];
  numGlyphs: number;
  scriptList: string[];
  source: FontSource;
  /** A named instance of a variable font. */
  isVariation: boolean;
}

export interface FamilyEntry {
  type: string;
  names: LocalNames;
  /** Whether all faces come from one file ("intergration"). */
  subFontFamilyType: 'intergration' | 'single';
  subFontFamilys: Map<string, SubFontRecord>;
  postscriptName: string;
  fullName: string;
  source: FontSource;
}

type ByName = Map<string, SubFontRecord | SubFontRecord[]>;

export interface FontSourceEntry {
  key: FontSource;
  fonts: Map<string, FamilyEntry>;
  postscriptNames?: ByName;
  fullNames?: ByName;
}

export type GroupedFontList = Partial<Record<FontSource, FontSourceEntry>>;
