/*
 * Holds the list of usable fonts and answers lookups in it by name, by family or by CSS style. A
 * load fetches the list, sets the fields, registers the built-in faces with the page and builds
 * the search collections. The lookups are synchronous and read what is there at the moment, so
 * before the first load has ended they find no listed font. A subclass changes where the list
 * comes from by overriding `fetchFontList`.
 */
import { DEFAULT_FONT } from './built-in-fonts';
import { type CssFontStyle, cssFamilies, matchFace } from './css-font-match';
import { FontCollections, iterateFonts } from './font-collections';
import { assetUrl, type FontEnvironment } from './font-environment';
import { readFontList } from './font-list-reader';
import { toTextFontAttrs } from './text-font-attributes';
import { type FamilyEntry, FontSource, type GroupedFontList, type SubFontRecord, type TextFontAttrs } from './types';

export interface FontName {
  fontSource: string;
  fontFamily: string;
  fontSubfamily: string;
}

/** The fonts that the application may use, as their files describe them. */
export class ListedFonts {
  fontList: GroupedFontList | undefined;
  loaded = false;
  fonts: FontCollections | undefined;

  readonly fontFaceAdded = new Set<string>();
  #listFetch: Promise<GroupedFontList> | undefined;

  constructor(protected readonly environment: FontEnvironment) {}

  getGroupedFontList(): Promise<GroupedFontList> {
    // Callers share one promise, even while it is pending. A failed fetch doesn't reject it, so it
    // isn't tried again here, only through `getNewFontList`.
    return (this.#listFetch ??= this.#loadList());
  }

  /** Some may have been installed since, or their drive was away. */
  protected getNewFontList(): Promise<GroupedFontList> {
    // Replaces the shared promise at once: later callers wait for the new list, while the lookups
    // go on with the old one until it is there.
    return (this.#listFetch = this.#loadList(true));
  }

  async #loadList(isNew = false): Promise<GroupedFontList> {
    let list = this.fontList ?? {};
    try {
      const fetched = await this.fetchFontList(isNew);
      // `typeof` calls null and arrays objects too; with such an answer, as after an error, the
      // earlier list stays, or an empty one at first.
      if (fetched && typeof fetched === 'object' && !Array.isArray(fetched)) list = fetched;
    } catch (error) {
      console.error('getFontList error', error);
    }
    // Must come before the two calls below, which read this field.
    this.fontList = list;
    this.initFontFace();
    this.initFontCollections();
    this.loaded = true;
    return list;
  }

  /** `isNew`: what was read before isn't enough. */
  protected fetchFontList(_isNew = false): Promise<GroupedFontList> {
    // Where the reader hands over bytes, built-in faces are registered from them; `initFontFace`
    // then finds their names taken and adds only the others, by address.
    return readFontList(this.environment, (records, bytes) => {
      for (const record of records) if (record.source === FontSource.BUILD_IN) this.#addFontFace(record, bytes);
    });
  }

  initFontCollections(): void {
    this.fonts = new FontCollections(this.fontList ?? {});
  }

  iterateFonts(sources?: FontSource[]): Iterable<SubFontRecord> {
    return iterateFonts(this.fontList, sources);
  }

  getFamilyItem({ fontSource, fontFamily }: { fontSource: string; fontFamily: string }): FamilyEntry | undefined {
    return this.fontList?.[fontSource as FontSource]?.fonts.get(fontFamily);
  }

  protected listed(attributes: FontName): SubFontRecord | undefined {
    return this.getFamilyItem(attributes)?.subFontFamilys.get(attributes.fontSubfamily);
  }

  getFontPathInList(fontFamily: string, fontSubfamily: string, fontSource: FontSource): string | undefined {
    return this.listed({ fontFamily, fontSubfamily, fontSource })?.path;
  }

  getSubFontByName(...args: Parameters<FontCollections['getSubFontByName']>) {
    return this.fonts?.getSubFontByName(...args);
  }

  searchSubFontByFontFamily(names: string[]) {
    return this.fonts?.searchSubFontByFontFamily(names) ?? [];
  }

  /** The installed font closest to a CSS font description. */
  fuzzyMatchFontByCssStyle = (style: CSSStyleDeclaration | Record<string, string>): TextFontAttrs | null => {
    // A style declaration is asked through its method, a plain object by its hyphenated keys.
    const read = (name: keyof CssFontStyle) =>
      typeof style.getPropertyValue === 'function'
        ? (style as CSSStyleDeclaration).getPropertyValue(name)
        : (style as Record<string, string>)[name];
    const css: CssFontStyle = {
      'font-family': read('font-family'),
      'font-weight': read('font-weight'),
      'font-stretch': read('font-stretch'),
      'font-style': read('font-style'),
    };
    const families = cssFamilies(css['font-family']);
    // The first candidate with a matching face wins, so the order of the search result decides.
    for (const { fontSource, subFamilyItems } of this.searchSubFontByFontFamily(families)) {
      const face = matchFace(subFamilyItems, css);
      if (face) return { fontSource, fontFamily: face.familyName, fontSubfamily: face.subfamilyName };
    }
    // The default font is answered when it was asked for by name, even if the list lacks it.
    return families.includes(DEFAULT_FONT.familyName) ? toTextFontAttrs(DEFAULT_FONT) : null;
  };

  // ---- fonts as the page's own

  getCssFontFamilyName({ fullName, postscriptName }: Pick<SubFontRecord, 'fullName' | 'postscriptName'>): string {
    return this.environment.platform === 'win32' ? fullName : postscriptName;
  }

  /** Makes the built-in faces usable in the page's own texts, such as a list of fonts. */
  initFontFace(): void {
    for (const record of this.iterateFonts([FontSource.BUILD_IN])) this.#addFontFace(record);
  }

  #addFontFace(record: SubFontRecord, bytes?: Uint8Array): void {
    const name = this.getCssFontFamilyName(record);
    // Browsers don't take SVG fonts.
    if (typeof FontFace === 'undefined' || record.type === 'SVG' || this.fontFaceAdded.has(name)) return;
    // Noted before the face has loaded, so a second record of the same name is skipped, and so is
    // one whose loading failed.
    this.fontFaceAdded.add(name);
    const source = bytes ? (bytes as Uint8Array<ArrayBuffer>) : `url("${assetUrl(record.path, this.environment)}")`;
    const face = new FontFace(name, source);
    document.fonts.add(face);
    // With an address, the browser loads the file when a text first needs it.
    if (bytes) face.load().catch(error => console.warn('FontFace', name, error));
  }
}
