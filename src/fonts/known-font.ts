import type { FontFileFace } from './font-face';
import type { FontData, FontInfo, GlyphData } from './types';

export const fontKey = ({ familyName, subfamilyName, source }: FontData): string => {
  if (!familyName || !subfamilyName || !source) {
    console.warn('familyName, subfamilyName或source不应该为空', familyName, subfamilyName, source);
    return '';
  }
  return `[${familyName},${subfamilyName}],${source}`;
};

/** What stands for a character in a text. */
interface UsedGlyph {
  glyph: GlyphData;
  /** False for a font's sign of a missing character. */
  has: boolean;
}

/** All that is known of a font while its file may be closed again. */
export class KnownFont {
  info?: FontInfo;
  opening?: Promise<FontFileFace | undefined>;
  /** It is listed, but its file couldn't be read. */
  isUnreadable = false;
  /** Whether Arabic letters hang from one another there. */
  hangsLetters?: boolean;
  /** By character, what is drawn in texts of this font, also out of others. */
  readonly used = new Map<string, UsedGlyph>();
  private readonly own = new Map<string, GlyphData>();
  private missingSign?: GlyphData;

  /** The font's own drawing of a character. */
  drawn(character: string): GlyphData | undefined {
    return this.own.get(character);
  }

  /** Keeps one drawing of each character, whichever fonts it stands in for. */
  keep(character: string, glyph: GlyphData, has = true): GlyphData {
    if (!has) return (this.missingSign ??= glyph);
    const known = this.own.get(character);
    if (!known) this.own.set(character, glyph);
    return known ?? glyph;
  }
}
