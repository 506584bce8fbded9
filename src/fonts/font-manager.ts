import { withMasks } from '@/canvas/model/record';
import { BUILT_IN_GLYPHS } from '@/canvas/model/text/built-in-glyphs';
import { splitTextToLines } from '@/canvas/model/text/characters';
import { formsOfLine, strokesOfLine } from '@/canvas/model/text/letter-forms';
import { DEFAULT_FONT, FALLBACK_FONT } from './built-in-fonts';
import { rangesHave } from './code-points';
import { assetUrl, type FontEnvironment, loadFontBuffer } from './font-environment';
import { englishName, type FontFileFace } from './font-face';
import { readFontFile } from './font-file';
import {
  codePointsOf,
  compose,
  readFontInfo,
  readGlyph,
  replacementGlyph,
  scaleFontInfo,
  scaleGlyph,
} from './glyph-data';
import { fontKey, KnownFont } from './known-font';
import { type FontName, ListedFonts } from './listed-fonts';
import { ParsedFontCache } from './parsed-font-cache';
import { PLATFORM_FALLBACKS } from './platform-fallbacks';
import { getTextFontAttrs, textFontAttrsToFontData, toTextFontAttrs } from './text-font-attributes';
import {
  type FontData,
  type FontInfo,
  FontSource,
  type GlyphData,
  type GlyphSet,
  type SubFontRecord,
  type TextFontAttrs,
} from './types';

export interface TextGlyphsRequest extends TextFontAttrs {
  text: string;
  /** Millimetres; one em of the text layout when absent. */
  fontSize?: number;
}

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

const linesOf = ({ text, isUppercase }: Pick<TextGlyphsRequest, 'text' | 'isUppercase'>): string[] =>
  splitTextToLines(isUppercase ? text.toUpperCase() : text);
const strokesOf = (request: Pick<TextGlyphsRequest, 'text' | 'isUppercase'>): string[] =>
  linesOf(request).flatMap(strokesOfLine);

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
export class FontManager extends ListedFonts {
  currentFont: FontData | undefined;
  readonly #parsed = new ParsedFontCache();
  readonly #known = new Map<string, KnownFont>();

  constructor(environment: FontEnvironment) {
    super(environment);
    for (const font of [DEFAULT_FONT, FALLBACK_FONT]) this.#parsed.setPersistent(fontKey(font));
  }

  #know(font: FontData): KnownFont {
    const key = fontKey(font);
    const known = this.#known.get(key) ?? new KnownFont();
    this.#known.set(key, known);
    return known;
  }

  /** So that the first text needn't wait. The large fallback font is opened by the first character that needs it. */
  async openDefaultFont(): Promise<void> {
    if (!(await this.resolveFont(DEFAULT_FONT))) console.error('The default font is missing.');
  }

  /**
   * Called before stored texts are shown. A font that isn't listed may have been installed since, or its drive was away
   * while the list was read. One whose file can't be read counts as lost, so that the user decides.
   */
  async findFontsOf(records: { type?: string; style?: unknown }[]): Promise<void> {
    const texts = withMasks(records).filter(({ type }) => type === 'TEXT');
    const wanted = new Map(
      texts.flatMap(text => {
        const font = getTextFontAttrs(text);
        const isComplete = font.fontFamily && font.fontSubfamily && font.fontSource;
        return isComplete ? [[fontKey(textFontAttrsToFontData(font)), font] as const] : [];
      }),
    );
    // Nobody else waits until all fonts of the computer are known.
    if (wanted.size === 0) return;
    await this.getGroupedFontList();
    const missed = [...wanted].filter(([, font]) => !this.getFont(font));
    if (missed.length) await this.getNewFontList();
    // Others stood for them while they weren't there.
    for (const [key, font] of missed) if (this.getFont(font)) this.#known.delete(key);
    for (const font of wanted.values()) {
      const data = textFontAttrsToFontData(font);
      if (this.getFont(font) && !(await this.resolveFont(data))) this.#know(data).isUnreadable = true;
    }
  }

  getFont(attributes: FontName): SubFontRecord | undefined {
    const listed = this.listed(attributes);
    return listed && this.#known.get(fontKey(listed))?.isUnreadable ? undefined : listed;
  }

  /** What stands in for a font that isn't there: the same one of the other source, else the default font. */
  getSubstitutedFontData(attributes: TextFontAttrs): TextFontAttrs | undefined {
    if (!this.loaded || this.getFont(attributes)) return undefined;
    const fontSource = attributes.fontSource === FontSource.SYSTEM ? FontSource.BUILD_IN : FontSource.SYSTEM;
    const other = { ...attributes, fontSource };
    return this.getFont(other) ? other : toTextFontAttrs(DEFAULT_FONT);
  }

  // ---- parsed fonts

  _getCachedFont(font: FontData): FontFileFace | undefined {
    return this.#parsed.get(fontKey(font));
  }

  async resolveFont(font: FontData): Promise<FontFileFace | undefined> {
    const key = fontKey(font);
    const parsed = this.#parsed.get(key);
    if (parsed) return parsed;
    const known = this.#know(font);
    known.opening ??= this.#openFont(font).finally(() => (known.opening = undefined));
    const face = await known.opening;
    if (face) {
      this.#parsed.set(key, face);
      known.isUnreadable = false;
    } else console.warn('font is not available', font);
    return face;
  }

  async #openFont({ familyName, subfamilyName, source, path }: FontData): Promise<FontFileFace | undefined> {
    const file = path ?? this.getFontPathInList(familyName, subfamilyName, source);
    if (!file) return undefined;
    const bytes = await loadFontBuffer(
      source === FontSource.BUILD_IN ? assetUrl(file, this.environment) : file,
      this.environment,
    );
    if (!bytes) return undefined;
    try {
      const faces = await readFontFile(bytes);
      const named = faces.filter(face => englishName(face.subfamilyNames) === subfamilyName);
      const face = named.find(({ familyNames }) => englishName(familyNames) === familyName) ?? named[0];
      if (!face) console.warn(`There has no actual font of [${familyName}, ${subfamilyName}]`);
      return face;
    } catch (error) {
      console.warn('ignore createFont fail', error);
      return undefined;
    }
  }

  setCurrentFont(font: FontData): void {
    if (this.currentFont && fontKey(this.currentFont) === fontKey(font)) return;
    this.clearCurrentFont();
    this.#parsed.setPersistent(fontKey(font));
    this.currentFont = font;
  }

  clearCurrentFont(): void {
    const key = this.currentFont && fontKey(this.currentFont);
    if (key && key !== fontKey(DEFAULT_FONT) && key !== fontKey(FALLBACK_FONT)) this.#parsed.cancelPersistent(key);
    this.currentFont = undefined;
  }

  // ---- glyphs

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
        const record = this.getFont(toTextFontAttrs(candidate));
        if (record?.characterSet.length && !parts.every(part => rangesHave(record.characterSet, part))) continue;
        if (candidate.source === FontSource.SYSTEM && !record) continue;
        const face = await this.resolveFont(candidate);
        if (!face) continue;
        if (record && !record.characterSet.length) record.characterSet = face.characterRanges();
        const has = parts.every(part => face.hasGlyph(part));
        const glyph = readGlyph(face, character, CACHED_SIZE);
        if (!glyph) {
          console.warn('ignore empty glyphData  for', character, candidate);
          continue;
        }
        if (has && (glyph.dPath || !character.trim())) return { font: candidate, glyph, has };
        if (glyph.dPath) missingSign ??= { font: candidate, glyph, has: false };
      } catch (error) {
        console.warn('fail resolve glyph', character, candidate, error);
      }
    return missingSign;
  }

  /** The characters of a text that have glyphs, each once. */
  #charactersOf(request: Pick<TextGlyphsRequest, 'text' | 'isUppercase'>): Set<string> {
    const forms = linesOf(request).flatMap(line => formsOfLine(line).forms);
    return new Set(forms.filter(form => form && !NEVER_LOOKED_UP.test(form)));
  }

  /** In such a font whole strokes are drawn in place of their letters; one that it can't draw is left out. */
  #strokesOf(font: FontData, strokes: readonly string[]): GlyphSet['glyphData'] {
    const known = this.#know(font);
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

  async preloadTextGlyphs(request: TextGlyphsRequest): Promise<void> {
    if (request.fontSize) console.warn('calling preloadTextGlyphs with fontSize may be unexpected', request.fontSize);
    const font = textFontAttrsToFontData(request);
    // What is found now, the text keeps: without the list, no font is but the default one and its stand-in.
    if (!this.loaded && fontKey(font) !== fontKey(DEFAULT_FONT)) await this.getGroupedFontList();
    const known = this.#know(font);
    // The metrics of the font itself are needed even where another one has the glyphs.
    if (!known.info) {
      const own = await this.resolveFont(font);
      const face = own ?? (await this.resolveFont(DEFAULT_FONT));
      // What stands in for a font that can't be read now isn't kept: the next text may find it.
      if (!own && this.listed(request)) return;
      if (face) known.info = readFontInfo(face, CACHED_SIZE);
    }
    const strokes = strokesOf(request);
    if (strokes.length && known.hangsLetters !== false) {
      const face = await this.resolveFont(font);
      if (face) known.hangsLetters = face.hangsLetters?.() ?? false;
      this.#strokesOf(font, strokes);
    }
    for (const character of this.#charactersOf(request)) {
      if (known.used.has(character)) continue;
      let found = await this.#findGlyph(font, character);
      if (!found?.has && !this.loaded) {
        await this.getGroupedFontList();
        found = await this.#findGlyph(font, character);
      }
      const { font: owner, glyph, has } = found ?? { font: DEFAULT_FONT, glyph: replacementGlyph(), has: false };
      known.used.set(character, { glyph: this.#know(owner).keep(character, glyph, has), has });
    }
  }

  /** The characters of a text that no font has: boxes would stand for them. */
  async findMissing(request: TextGlyphsRequest): Promise<string[]> {
    await this.preloadTextGlyphs(request);
    const { used } = this.#know(textFontAttrsToFontData(request));
    return [...this.#charactersOf(request)].filter(character => used.get(character)?.has === false);
  }

  #glyphSync(font: FontData, character: string): GlyphData | undefined {
    const used = this.#know(font).used.get(character);
    if (used) return used.glyph;
    const parts = codePointsOf(character);
    let missingSign: GlyphData | undefined;
    for (const candidate of this.fontsForSearchGlyph(font)) {
      const face = this._getCachedFont(candidate);
      if (!face) continue;
      const known = this.#know(candidate);
      const drawn = known.drawn(character);
      if (drawn) return drawn;
      const glyph = readGlyph(face, character, CACHED_SIZE);
      if (!glyph) continue;
      if (parts.every(part => face.hasGlyph(part))) return known.keep(character, glyph);
      if (glyph.dPath) missingSign ??= glyph;
    }
    // The first text may be drawn before the default font has been opened.
    return missingSign ?? (fontKey(font) === fontKey(DEFAULT_FONT) ? BUILT_IN_GLYPHS.glyphData[character] : undefined);
  }

  getTextGlyphsSync = (request: TextGlyphsRequest): GlyphSet => {
    const { fontSize = CACHED_SIZE } = request;
    const factor = fontSize / CACHED_SIZE;
    const font = textFontAttrsToFontData(request);
    const glyphData: GlyphSet['glyphData'] = {};
    for (const character of this.#charactersOf(request)) {
      const glyph = this.#glyphSync(font, character);
      if (glyph) glyphData[character] = scaleGlyph(glyph, factor);
    }
    for (const [stroke, glyph] of Object.entries(this.#strokesOf(font, strokesOf(request))))
      glyphData[stroke] = scaleGlyph(glyph, factor);
    return { fontInfo: this.getFontInfo(font, fontSize), glyphData };
  };

  /** Empty while neither the font nor the default one has been loaded; the default one's own is known at any time. */
  getFontInfo(font: FontData, size: number): FontInfo {
    const known = this.#know(font);
    let { info } = known;
    if (!info) {
      const own = this._getCachedFont(font);
      const face = own ?? this._getCachedFont(DEFAULT_FONT);
      if (!face && fontKey(font) === fontKey(DEFAULT_FONT))
        return scaleFontInfo(BUILT_IN_GLYPHS.fontInfo, size / CACHED_SIZE);
      if (!face) return {} as FontInfo;
      info = readFontInfo(face, CACHED_SIZE);
      if (own) known.info = info;
    }
    return scaleFontInfo(info, size / CACHED_SIZE);
  }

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
    const { used } = this.#know(textFontAttrsToFontData(font));
    for (const character of this.#charactersOf({ ...font, text })) {
      const sign = used.get(character);
      if (!sign || sign.has || !Object.hasOwn(brought, character)) continue;
      const glyph = brought[character];
      // There, it may have been missing, too.
      if (isGlyph(glyph) && glyph.dPath !== sign.glyph.dPath) used.set(character, { glyph, has: true });
    }
  }
}
