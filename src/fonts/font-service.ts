import { TextGlyphs } from '@/canvas/model/text/text-glyphs';
import type { FontEnvironment } from './font-environment';
import { FontManager } from './font-manager';
import { isSingleLineFont } from './single-line';
import { FontSource, type GroupedFontList } from './types';

/** The fonts of a project page: the list comes from the tab bar's page, which has read all the files. */
export class FontService extends FontManager {
  constructor(
    environment: FontEnvironment,
    /** Asks the tab bar's page; without it the page reads the files itself. */
    private readonly askForList?: (isNew: boolean) => Promise<GroupedFontList>,
  ) {
    super(environment);
  }

  protected override async fetchFontList(isNew = false): Promise<GroupedFontList> {
    try {
      if (this.askForList) return await this.askForList(isNew);
    } catch (error) {
      // Without a list, every text of the project would seem to have lost its font.
      console.error('getFontList error', error);
    }
    return super.fetchFontList();
  }

  readonly isSingleLineFont = isSingleLineFont;

  /** Lets the text layout of the canvas ask this service. */
  install(): this {
    TextGlyphs.measureText = this.getTextGlyphsSync;
    TextGlyphs.preloadFontAndGlyphs = this.preloadFontAndGlyphs;
    TextGlyphs.fuzzyMatchFontByCssStyle = this.fuzzyMatchFontByCssStyle;
    TextGlyphs.isSingleLineFont = this.isSingleLineFont;
    TextGlyphs.fontsKnown = () => this.getGroupedFontList();
    TextGlyphs.pageFontName = font => {
      const record = font.fontSource === FontSource.BUILD_IN ? this.getFont(font) : undefined;
      return record && this.getCssFontFamilyName(record);
    };
    return this;
  }
}
