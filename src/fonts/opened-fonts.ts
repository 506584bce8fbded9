import { withMasks } from '@/canvas/model/record';
import { DEFAULT_FONT, FALLBACK_FONT } from './built-in-fonts';
import { assetUrl, type FontEnvironment, loadFontBuffer } from './font-environment';
import { englishName, type FontFileFace } from './font-face';
import { readFontFile } from './font-file';
import { fontKey, KnownFont } from './known-font';
import { type FontName, ListedFonts } from './listed-fonts';
import { ParsedFontCache } from './parsed-font-cache';
import { getTextFontAttrs, textFontAttrsToFontData, toTextFontAttrs } from './text-font-attributes';
import { type FontData, FontSource, type SubFontRecord, type TextFontAttrs } from './types';

interface MaybeText {
  type?: string;
  style?: unknown;
}

/** What the texts among some records name as their fonts, by the fonts' keys. */
function fontsOf(records: MaybeText[]): Map<string, TextFontAttrs> {
  const fonts = new Map<string, TextFontAttrs>();
  for (const record of withMasks(records)) {
    const font = getTextFontAttrs(record);
    const isNamed = font.fontFamily && font.fontSubfamily && font.fontSource;
    if (record.type === 'TEXT' && isNamed) fonts.set(fontKey(textFontAttrsToFontData(font)), font);
  }
  return fonts;
}

/** The fonts that the application may use, and the faces of their files while texts need them. */
export class OpenedFonts extends ListedFonts {
  currentFont: FontData | undefined;
  readonly #parsed = new ParsedFontCache();
  readonly #known = new Map<string, KnownFont>();

  constructor(environment: FontEnvironment) {
    super(environment);
    for (const font of [DEFAULT_FONT, FALLBACK_FONT]) this.#parsed.setPersistent(fontKey(font));
  }

  protected know(font: FontData): KnownFont {
    const key = fontKey(font);
    const known = this.#known.get(key) ?? new KnownFont();
    this.#known.set(key, known);
    return known;
  }

  /** So that the first text needn't wait. The large fallback font is opened by the first character that needs it. */
  async openDefaultFont(): Promise<void> {
    if (!(await this.resolveFont(DEFAULT_FONT))) console.error('The default font is missing.');
  }

  getFont(attributes: FontName): SubFontRecord | undefined {
    const listed = this.listed(attributes);
    return listed && this.#known.get(fontKey(listed))?.isUnreadable ? undefined : listed;
  }

  /**
   * Called before stored texts are shown. A font that isn't listed may have been installed since, or its drive was away
   * while the list was read. One whose file can't be read counts as lost, so that the user decides.
   */
  async findFontsOf(records: MaybeText[]): Promise<void> {
    const wanted = fontsOf(records);
    // Nobody else waits until all fonts of the computer are known.
    if (wanted.size === 0) return;
    await this.getGroupedFontList();
    const missed = [...wanted].filter(([, font]) => !this.getFont(font));
    if (missed.length) await this.getNewFontList();
    // Others stood for them while they weren't there.
    for (const [key, font] of missed) if (this.getFont(font)) this.#known.delete(key);
    for (const font of wanted.values()) {
      const data = textFontAttrsToFontData(font);
      if (this.getFont(font) && !(await this.resolveFont(data))) this.know(data).isUnreadable = true;
    }
  }

  /** What stands in for a font that isn't there: the same one of the other source, else the default font. */
  getSubstitutedFontData(attributes: TextFontAttrs): TextFontAttrs | undefined {
    if (!this.loaded || this.getFont(attributes)) return undefined;
    const fontSource = attributes.fontSource === FontSource.SYSTEM ? FontSource.BUILD_IN : FontSource.SYSTEM;
    const other = { ...attributes, fontSource };
    return this.getFont(other) ? other : toTextFontAttrs(DEFAULT_FONT);
  }

  _getCachedFont(font: FontData): FontFileFace | undefined {
    return this.#parsed.get(fontKey(font));
  }

  async resolveFont(font: FontData): Promise<FontFileFace | undefined> {
    const key = fontKey(font);
    const parsed = this.#parsed.get(key);
    if (parsed) return parsed;
    const known = this.know(font);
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
}
