import { withMasks } from '@/canvas/model/record';
import { BUILT_IN_GLYPHS } from '@/canvas/model/text/built-in-glyphs';
import { splitTextToLines } from '@/canvas/model/text/characters';
import { formsOfLine, strokesOfLine } from '@/canvas/model/text/letter-forms';
import { DEFAULT_FONT, FALLBACK_FONT } from './built-in-fonts';
import { rangesHave } from './code-points';
import {
  codePointsOf,
  compose,
  readFontInfo,
  readGlyph,
  replacementGlyph,
  scaleFontInfo,
  scaleGlyph,
} from './glyph-data';
import { fontKey, type KnownFont } from './known-font';
import { OpenedFonts } from './opened-fonts';
import { PLATFORM_FALLBACKS } from './platform-fallbacks';
import { getTextFontAttrs, textFontAttrsToFontData, toTextFontAttrs } from './text-font-attributes';
import { type FontData, type FontInfo, FontSource, type GlyphData, type GlyphSet, type TextFontAttrs } from './types';

export interface TextGlyphsRequest extends TextFontAttrs {
  text: string;
  /** Millimetres; one em of the text layout when absent. */
  fontSize?: number;
}
type Letters = Pick<TextGlyphsRequest, 'text' | 'isUppercase'>;

interface FoundGlyph {
  font: FontData;
  glyph: GlyphData;
  /** False for a font's sign of a missing character. */
  has: boolean;
}

/** The size at which glyphs are kept; others are scaled from it. */
const CACHED_SIZE = 25.4;
/** Control characters and those that only guide the layout, such as zero-width spaces, which pasted text is full of. */
const NEVER_LOOKED_UP = /^[\p{Cc}\p{Default_Ignorable_Code_Point}]+$/u;

const linesOf = ({ text, isUppercase }: Letters): string[] => splitTextToLines(isUppercase ? text.toUpperCase() : text);

/** The characters of a text that have glyphs, each once. */
function charactersOf(letters: Letters): Set<string> {
  const forms = linesOf(letters).flatMap(line => formsOfLine(line).forms);
  return new Set(forms.filter(form => form && !NEVER_LOOKED_UP.test(form)));
}

/** Arabic letters that are joined. */
const strokesOf = (letters: Letters): string[] => linesOf(letters).flatMap(strokesOfLine);

const isDefault = (font: FontData): boolean => fontKey(font) === fontKey(DEFAULT_FONT);

interface StoredText {
  type?: string;
  text?: string;
  style?: unknown;
  fontData?: Partial<GlyphSet> | null;
}

/** It comes from a file, from whomever. */
const isGlyph = ({ dPath, advanceWidth, bbox }: Partial<GlyphData>): boolean =>
  Boolean(dPath) && [advanceWidth, bbox?.minX, bbox?.maxX, bbox?.minY, bbox?.maxY].every(Number.isFinite);

/**
 * Knows every font that the application may use, and answers the outline and the metrics of any character, from other
 * fonts where the wanted one lacks it. `preloadTextGlyphs` finds them, `getTextGlyphsSync` then answers at once.
 */
export class FontManager extends OpenedFonts {
  async preloadTextGlyphs(request: TextGlyphsRequest): Promise<void> {
    if (request.fontSize) console.warn('calling preloadTextGlyphs with fontSize may be unexpected', request.fontSize);
    const font = textFontAttrsToFontData(request);
    // What is found now, the text keeps: without the list, no font is but the default one and its stand-in.
    if (!this.loaded && !isDefault(font)) await this.getGroupedFontList();
    const known = this.know(font);
    const isNew = [...charactersOf(request)].some(character => !known.used.has(character));
    if ((isNew || !known.info) && !(await this.#learnMetrics(known, font, request))) return;
    await this.#preloadStrokes(known, font, strokesOf(request));
    for (const character of charactersOf(request))
      if (!known.used.has(character)) await this.#preloadCharacter(known, font, character);
  }

  /** The metrics of the font itself are needed even where another one has the glyphs. False while it can't be read. */
  async #learnMetrics(known: KnownFont, font: FontData, attributes: TextFontAttrs): Promise<boolean> {
    const own = await this.resolveFont(font);
    const face = own ?? (await this.resolveFont(DEFAULT_FONT));
    // What stands in for a font that can't be read now isn't kept: the next text may find it.
    if (!own && this.listed(attributes)) return false;
    if (face) known.info ??= readFontInfo(face, CACHED_SIZE);
    return true;
  }

  /** Whether letters of other fonts stand in a text that has just been loaded, since the file of its own can't be read. */
  hasStandIns(record: StoredText): boolean {
    const font = getTextFontAttrs(record);
    if (!record.text || !this.listed(font)) return false;
    const { used } = this.know(textFontAttrsToFontData(font));
    return [...charactersOf({ ...font, text: record.text })].some(character => !used.has(character));
  }

  async #preloadStrokes(known: KnownFont, font: FontData, strokes: readonly string[]): Promise<void> {
    if (!strokes.length || known.hangsLetters === false) return;
    const face = await this.resolveFont(font);
    if (face) known.hangsLetters = face.hangsLetters?.() ?? false;
    this.#drawStrokes(font, strokes);
  }

  async #preloadCharacter(known: KnownFont, font: FontData, character: string): Promise<void> {
    let found = await this.#findGlyph(font, character);
    if (!found?.has && !this.loaded) {
      await this.getGroupedFontList();
      found = await this.#findGlyph(font, character);
    }
    const { font: owner, glyph, has } = found ?? { font: DEFAULT_FONT, glyph: replacementGlyph(), has: false };
    known.used.set(character, { glyph: this.know(owner).keep(character, glyph, has), has });
  }

  /** The characters of a text that no font has: boxes would stand for them. */
  async findMissing(request: TextGlyphsRequest): Promise<string[]> {
    await this.preloadTextGlyphs(request);
    const { used } = this.know(textFontAttrsToFontData(request));
    return [...charactersOf(request)].filter(character => used.get(character)?.has === false);
  }

  getTextGlyphsSync = (request: TextGlyphsRequest): GlyphSet => {
    const { fontSize = CACHED_SIZE } = request;
    const factor = fontSize / CACHED_SIZE;
    const font = textFontAttrsToFontData(request);
    const glyphData: GlyphSet['glyphData'] = {};
    for (const character of charactersOf(request)) {
      const glyph = this.#glyphSync(font, character);
      if (glyph) glyphData[character] = scaleGlyph(glyph, factor);
    }
    for (const [stroke, glyph] of Object.entries(this.#drawStrokes(font, strokesOf(request))))
      glyphData[stroke] = scaleGlyph(glyph, factor);
    return { fontInfo: this.getFontInfo(font, fontSize), glyphData };
  };

  /** Empty while neither the font nor the default one has been loaded; the default one's own is known at any time. */
  getFontInfo(font: FontData, size: number): FontInfo {
    const known = this.know(font);
    const info = known.info ?? this.#readInfo(known, font);
    return info ? scaleFontInfo(info, size / CACHED_SIZE) : ({} as FontInfo);
  }

  #readInfo(known: KnownFont, font: FontData): FontInfo | undefined {
    const own = this._getCachedFont(font);
    if (own) return (known.info = readFontInfo(own, CACHED_SIZE));
    const face = this._getCachedFont(DEFAULT_FONT);
    if (face) return readFontInfo(face, CACHED_SIZE);
    return isDefault(font) ? BUILT_IN_GLYPHS.fontInfo : undefined;
  }

  // ---- single glyphs

  /** Where a character is looked for, in this order. */
  *fontsForSearchGlyph(font: FontData): Generator<FontData> {
    yield font;
    yield DEFAULT_FONT;
    yield FALLBACK_FONT;
    yield* PLATFORM_FALLBACKS[this.environment.platform] ?? [];
    const families = new Set<string>();
    for (const record of this.fonts?.sortedFontsByNumGlyphs ?? this.iterateFonts([FontSource.SYSTEM])) {
      const { familyName, subfamilyName, source, path, postscriptName } = record;
      if (families.has(familyName) || (families.size >= 31 && !familyName.startsWith('Noto'))) continue;
      families.add(familyName);
      yield { familyName, subfamilyName, source, path, postscriptName };
    }
  }

  /** Where no font has all parts of a character, the first part alone stands for it. */
  async #findGlyph(font: FontData, character: string): Promise<FoundGlyph | undefined> {
    const parts = codePointsOf(character);
    const found = await this.#findParts(font, character, parts);
    if (found?.has) return found;
    // Better the usual form of a name's character than none.
    const usual = character.normalize('NFC');
    if (usual !== compose(character)) return this.#findGlyph(font, usual);
    if (parts.length < 2) return found;
    return (await this.#findParts(font, String.fromCodePoint(parts[0]), parts.slice(0, 1))) ?? found;
  }

  async #findParts(font: FontData, character: string, parts: number[]): Promise<FoundGlyph | undefined> {
    let missingSign: FoundGlyph | undefined;
    for (const candidate of this.fontsForSearchGlyph(font))
      try {
        const found = await this.#readFrom(candidate, character, parts);
        if (found?.has) return found;
        missingSign ??= found;
      } catch (error) {
        console.warn('fail resolve glyph', character, candidate, error);
      }
    return missingSign;
  }

  /** Nothing when the font isn't there, or is known not to have it. */
  async #readFrom(font: FontData, character: string, parts: number[]): Promise<FoundGlyph | undefined> {
    const record = this.getFont(toTextFontAttrs(font));
    if (record?.characterSet.length && !parts.every(part => rangesHave(record.characterSet, part))) return undefined;
    if (font.source === FontSource.SYSTEM && !record) return undefined;
    const face = await this.resolveFont(font);
    if (!face) return undefined;
    if (record && !record.characterSet.length) record.characterSet = face.characterRanges();
    const glyph = readGlyph(face, character, CACHED_SIZE);
    if (!glyph) {
      console.warn('ignore empty glyphData  for', character, font);
      return undefined;
    }
    const has = parts.every(part => face.hasGlyph(part)) && Boolean(glyph.dPath || !character.trim());
    return has || glyph.dPath ? { font, glyph, has } : undefined;
  }

  #glyphSync(font: FontData, character: string): GlyphData | undefined {
    const used = this.know(font).used.get(character);
    if (used) return used.glyph;
    const parts = codePointsOf(character);
    let missingSign: GlyphData | undefined;
    for (const candidate of this.fontsForSearchGlyph(font)) {
      const face = this._getCachedFont(candidate);
      if (!face) continue;
      const known = this.know(candidate);
      const drawn = known.drawn(character);
      if (drawn) return drawn;
      const glyph = readGlyph(face, character, CACHED_SIZE);
      if (!glyph) continue;
      if (parts.every(part => face.hasGlyph(part))) return known.keep(character, glyph);
      if (glyph.dPath) missingSign ??= glyph;
    }
    // The first text may be drawn before the default font has been opened.
    return missingSign ?? (isDefault(font) ? BUILT_IN_GLYPHS.glyphData[character] : undefined);
  }

  /** In some fonts whole strokes are drawn in place of their letters; one that can't be drawn is left out. */
  #drawStrokes(font: FontData, strokes: readonly string[]): GlyphSet['glyphData'] {
    const known = this.know(font);
    const drawn: GlyphSet['glyphData'] = {};
    if (!known.hangsLetters) return drawn;
    const face = this._getCachedFont(font);
    for (const stroke of strokes) {
      const canDraw = () => face && codePointsOf(stroke).every(part => face.hasGlyph(part));
      const glyph = known.drawn(stroke) ?? (canDraw() ? readGlyph(face!, stroke, CACHED_SIZE) : undefined);
      if (glyph) drawn[stroke] = known.keep(stroke, glyph);
    }
    return drawn;
  }

  // ---- stored texts

  preloadFontAndGlyphs = async (texts: string[], style: Partial<TextFontAttrs>): Promise<void> => {
    for (const text of texts)
      try {
        await this.preloadTextGlyphs({ ...getTextFontAttrs({ style }), text });
      } catch (error) {
        console.error('preloadFontAndGlyphs', text, error);
      }
  };

  async preloadFontAndGlyphsForObjs(records: StoredText[]): Promise<void> {
    for (const record of withMasks(records))
      if (record.type === 'TEXT' && record.text) {
        await this.preloadFontAndGlyphs([record.text], getTextFontAttrs(record));
        this.#takeGlyphsOf(record.text, record);
      }
  }

  /** A letter that no font of this computer has is drawn as the text brings it along from where it was written. */
  #takeGlyphsOf(text: string, record: StoredText): void {
    const font = getTextFontAttrs(record);
    const brought = record.fontData?.glyphData ?? {};
    const { used } = this.know(textFontAttrsToFontData(font));
    for (const character of charactersOf({ ...font, text })) {
      const sign = used.get(character);
      if (!sign || sign.has || !Object.hasOwn(brought, character)) continue;
      const glyph = brought[character];
      // There, it may have been missing, too.
      if (isGlyph(glyph) && glyph.dPath !== sign.glyph.dPath) used.set(character, { glyph, has: true });
    }
  }
}
