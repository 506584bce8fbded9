/*
 * Runs the font manager and service on real font files, with the network, the bridge and the
 * stored records replaced by functions that read from the disk or from memory. One manager is
 * opened at the start and shared by many tests; those about lost drives, early texts and restarts
 * make their own. Their environments load and save the same stored records, so a later manager
 * finds what an earlier one has read. Some tests therefore depend on what ran before, above all
 * the last one.
 */
import { readFile } from 'node:fs/promises';
import { beforeAll, describe, expect, it, vi } from 'vitest';
import { formsOfLine } from '@/canvas/model/text/letter-forms';
import type { FontEnvironment } from './font-environment';
import type { FontFileFace } from './font-face';
import { FontManager } from './font-manager';
import type { StoredFontRecords } from './font-records';
import { FontService } from './font-service';
import { readGlyph } from './glyph-data';
import { FontSource } from './types';

const LATO = 'node_modules/lato-font/fonts';

/** Serves the pages' font files from the disk. */
const served = vi.fn(async (address: string) => {
  const { pathname } = new URL(address);
  // Everything up to node_modules goes, and so does the percent encoding that URL gives to a
  // space, say.
  const path = decodeURIComponent(pathname).replace(/^.*?\/node_modules\//, 'node_modules/');
  return new Response(await readFile(path));
});

let stored: StoredFontRecords | undefined;
const modified = new Map<string, number>();

const environment = (): FontEnvironment => ({
  appVersion: '1.0.0',
  platform: 'linux',
  origin: 'http://common.loomwork.localhost',
  // One real font, one file with the ending of a font but no font in it, and one that its ending
  // rules out.
  systemFontPaths: async () => [`${LATO}/lato-black/lato-black.woff`, '/fonts/broken.ttf', '/fonts/readme.txt'],
  readFile: async path => (path.endsWith('broken.ttf') ? new Uint8Array(8) : readFile(path)),
  // The time stays 1 until a test sets another, so records from an earlier manager still match.
  modificationTime: async path => modified.get(path) ?? 1,
  records: {
    // Each manager gets a copy of its own, since the caches made from the records are changed
    // while fonts are read.
    load: async () => structuredClone(stored),
    save: async records => {
      stored = records;
    },
  },
});

const lato = { fontFamily: 'Lato', fontSubfamily: 'Regular', fontSource: FontSource.BUILD_IN, isUppercase: false };

describe('FontManager', () => {
  let fonts: FontManager;

  const shown = async (text: string) => {
    await fonts.preloadTextGlyphs({ ...lato, text });
    return fonts.getTextGlyphsSync({ ...lato, text }).glyphData;
  };

  beforeAll(async () => {
    // Built-in fonts have http addresses, so loadFontBuffer fetches them instead of using
    // readFile.
    vi.stubGlobal('fetch', served);
    vi.spyOn(console, 'log').mockImplementation(() => {});
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    fonts = new FontManager(environment());
    await fonts.getGroupedFontList();
  });

  it('lists built-in and system fonts, sub-families in their usual order', () => {
    const families = fonts.fontList![FontSource.BUILD_IN]!.fonts;
    expect([...families.get('Lato')!.subFontFamilys.keys()]).toEqual(['Regular', 'Italic', 'Bold', 'Bold Italic']);
    expect(families.get('Lato')!.subFontFamilyType).toBe('single');
    expect([...families.get('Grandstander')!.subFontFamilys.keys()]).toContain('Light Italic');
    expect(families.get('EMS Readability')!.subFontFamilys.has('Single Line')).toBe(true);
    // The broken file adds no family and the text file isn't even opened; only Lato is left.
    expect([...fonts.fontList![FontSource.SYSTEM]!.fonts.keys()]).toEqual(['Lato']);
  });

  const black = { fontFamily: 'Lato', fontSubfamily: 'Black', fontSource: FontSource.SYSTEM };
  const blackText = { type: 'TEXT', text: 'H', style: black };
  /** Each failure stands in the way once. */
  const failing = (failures: Error[]) => async (path: string) => {
    const failure = failures.shift();
    if (failure) throw failure;
    return environment().readFile!(path);
  };

  it('finds a font again whose drive was away', async () => {
    const failures: Error[] = [];
    // The first call finds no system fonts, as if their drive were away; later calls give the true
    // list.
    const systemFontPaths = vi.fn(environment().systemFontPaths!).mockResolvedValueOnce([]);
    const own = new FontManager({ ...environment(), systemFontPaths, readFile: failing(failures) });
    await own.getGroupedFontList();
    expect(own.getFont(black)).toBeUndefined();
    const drawn = async () => {
      await own.preloadTextGlyphs({ ...black, text: 'H' });
      return own.getTextGlyphsSync({ ...black, text: 'H' }).glyphData.H.dPath;
    };
    const stoodIn = await drawn();
    // The next two reads fail with EIO and the third succeeds, so the search has to outlast both.
    failures.push(Object.assign(new Error(), { code: 'EIO' }), Object.assign(new Error(), { code: 'EIO' }));
    await own.findFontsOf([blackText]);
    expect(own.getFont(black)).toBeDefined();
    // The H of the other font must not be kept once the right one is back.
    expect(await drawn()).not.toBe(stoodIn);
  });

  it('takes a font for lost that can’t be read, until it can', async () => {
    const failures: Error[] = [];
    const other = new FontManager({ ...environment(), readFile: failing(failures) });
    await other.getGroupedFontList();
    // Added after the list is read, so that it meets the opening of the font and not the listing.
    failures.push(new Error('It has gone.'));
    await other.findFontsOf([blackText]);
    expect(other.getFont(black)).toBeUndefined();
    await other.preloadTextGlyphs({ ...black, isUppercase: false, text: 'H' });
    // The failure has been used up, so the next preload reads the file and the font counts again.
    expect(other.getFont(black)).toBeDefined();
  });

  it('keeps no letter of another font for one whose drive was away while it was typed', async () => {
    // Only setTimeout is faked: the test moves that clock itself, while reading from the disk goes
    // on as usual.
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    try {
      const failures: Error[] = [];
      const own = new FontManager({ ...environment(), readFile: failing(failures) });
      await own.getGroupedFontList();
      const type = async (text: string) => {
        await own.preloadTextGlyphs({ ...black, isUppercase: false, text });
        return own.getTextGlyphsSync({ ...black, isUppercase: false, text }).glyphData[text].dPath;
      };
      await type('H');
      // Its file is closed again.
      vi.advanceTimersByTime(20_000);
      failures.push(new Error('It has gone.'));
      // H was drawn while the font was there; Q comes when its file can't be read.
      const stoodIn = await type('Q');
      expect(own.hasStandIns({ ...blackText, text: 'HQ' })).toBe(true);
      expect(own.hasStandIns(blackText)).toBe(false);
      expect(await type('Q')).not.toBe(stoodIn);
      expect(own.hasStandIns({ ...blackText, text: 'HQ' })).toBe(false);
    } finally {
      // Later tests need the real timers, even if this one fails.
      vi.useRealTimers();
    }
  });

  it('knows the default text before any font is open', () => {
    const { fontInfo, glyphData } = new FontManager(environment()).getTextGlyphsSync({ ...lato, text: 'HELLO' });
    // The two L's share one key, so four glyphs serve five letters. 30.48 is 1.2 times the default
    // size of 25.4.
    expect([fontInfo.lineHeight, Object.keys(glyphData)]).toEqual([30.48, ['H', 'E', 'L', 'O']]);
  });

  it('measures the default text as wide as it has always been', async () => {
    await fonts.preloadTextGlyphs({ ...lato, text: 'HELLO' });
    const { fontInfo, glyphData } = fonts.getTextGlyphsSync({ ...lato, text: 'HELLO' });
    const width = [...'HELLO'].reduce((sum, letter) => sum + glyphData[letter].advanceWidth, 0);
    expect(width).toBeCloseTo(80.4799, 4);
    expect(fontInfo.lineHeight).toBeCloseTo(30.48, 4);
    expect(fontInfo.ascent).toBeCloseTo(25.0698, 4);
    expect(glyphData.L.dPath).toMatch(/^M12\.6492 -2\.0701L/);
  });

  it('keeps the glyphs of two sources and sizes apart', async () => {
    const black = { ...lato, fontSubfamily: 'Black', fontSource: FontSource.SYSTEM };
    await fonts.preloadTextGlyphs({ ...lato, text: 'H' });
    await fonts.preloadTextGlyphs({ ...black, text: 'H' });
    const regular = fonts.getTextGlyphsSync({ ...lato, text: 'H' }).glyphData.H;
    expect(fonts.getTextGlyphsSync({ ...black, text: 'H' }).glyphData.H.dPath).not.toBe(regular.dPath);
    const half = fonts.getTextGlyphsSync({ ...lato, text: 'H', fontSize: 12.7 });
    expect(half.glyphData.H.advanceWidth).toBeCloseTo(regular.advanceWidth / 2);
    // 9.09955 is half of 18.1991 and keeps its fifth place, so the path isn't rounded to four
    // places after it is halved.
    expect(half.glyphData.H.dPath.startsWith('M8.5344 -9.09955L')).toBe(true);
    expect(half.fontInfo.capHeight).toBeCloseTo(18.1991 / 2);
  });

  it('finds a character in other fonts, and frames one that none has', async () => {
    // A newline, a zero-width space, a soft hyphen and a byte order mark get no glyph, and two
    // emoji joined by U+200D get one between them.
    const text = '汉\n\u200B\u00AD\uFEFF\u{1F468}\u200D\u{1F469}\u{13000}';
    await fonts.preloadTextGlyphs({ ...lato, text });
    const { glyphData } = fonts.getTextGlyphsSync({ ...lato, text });
    expect(Object.keys(glyphData)).toEqual(['汉', '\u{1F468}\u200D\u{1F469}', '\u{13000}']);
    expect(glyphData['汉'].advanceWidth).toBeCloseTo(25.4);
    expect(glyphData['\u{13000}'].advanceWidth).toBe(13.5001);
    // A frame is drawn for it, yet it still counts as missing.
    expect(await fonts.findMissing({ ...lato, text })).toContain('\u{13000}');
    expect(await fonts.findMissing({ ...lato, text: '汉 e\u0301' })).toEqual([]);
  });

  it('draws a character of a name in its own form, or in the usual one where no font has that', async () => {
    const [own, usual] = ['\ufa10', '\u585a'];
    const has = (codePoint: number) => [own, usual].includes(String.fromCodePoint(codePoint));
    const glyph = (codePoint: number) => ({
      // The outline is the character itself, so dPath tells which code point was drawn.
      outline: () => String.fromCodePoint(codePoint),
      metrics: () => ({ leftBearing: 0, topBearing: 0 }),
      bbox: { minX: 0, minY: 0, maxX: 1, maxY: 1 },
    });
    const japanese = { hasGlyph: has, glyph, unitsPerEm: 1000 } as unknown as FontFileFace;
    expect([own, usual].map(one => readGlyph(japanese, one, 1)?.dPath)).toEqual([own, usual]);
    const glyphs = await shown(own + usual);
    // Here the usual drawing serves both, and the name's own form isn't reported as missing.
    expect(glyphs[own].dPath).toBe(glyphs[usual].dPath);
    expect(await fonts.findMissing({ ...lato, text: own })).toEqual([]);
    // A Korean keyboard writes the first letter of “李舜臣” with a number of its own; a Chinese font has just the usual one.
    const chinese = { ...japanese, hasGlyph: (codePoint: number) => codePoint === 0x674e } as FontFileFace;
    expect(readGlyph(chinese, '\uf9e1', 1)?.dPath).toBe('\u674e');
  });

  it('draws what no font here has as the text brings it along, unless that was missing there, too', async () => {
    const [hieroglyph, other] = ['\u{13001}', '\u{13002}'];
    const glyph = { ...(await shown('H')).H, dPath: 'M0 0L9 0L9 -9Z' };
    const missing = (await shown(other))[other];
    const text = { type: 'TEXT', text: hieroglyph + other + 'H', style: lato };
    const fontData = { glyphData: { [hieroglyph]: glyph, [other]: missing, H: glyph } };
    await fonts.preloadFontAndGlyphsForObjs([{ ...text, fontData }]);
    const { glyphData } = fonts.getTextGlyphsSync({ ...lato, text: text.text });
    // Only the hieroglyph has the drawing from the text: H exists in Lato, which wins over what
    // the text brings.
    expect([hieroglyph, other, 'H'].map(letter => glyphData[letter].dPath === glyph.dPath)).toEqual([
      true,
      false,
      false,
    ]);
    // What the text brought is no longer missing, but a frame brought along doesn't count as a
    // drawing.
    expect(await fonts.findMissing({ ...lato, text: text.text })).toEqual([other]);
  });

  it('draws a text in its own font, though that is pasted before the fonts are known', async () => {
    const lobster = { ...lato, fontFamily: 'Lobster', text: 'H' };
    const early = new FontManager(environment());
    // Nobody waits for the early manager's list; its preload has to, or another font would be
    // drawn.
    await Promise.all([fonts, early].map(one => one.preloadTextGlyphs(lobster)));
    expect(early.getTextGlyphsSync(lobster)).toEqual(fonts.getTextGlyphsSync(lobster));
  });

  it('draws whole strokes where Arabic letters hang from one another, and letters that have no drawing alone', async () => {
    const drawing = (text: string) => ({
      outline: () => text,
      metrics: () => ({ leftBearing: 0, topBearing: 0 }),
      bbox: { minX: 0, minY: 0, maxX: text.length, maxY: text.length },
    });
    const nastaliq = {
      unitsPerEm: 1,
      characterRanges: () => [0, 0xffff],
      hasGlyph: (codePoint: number) => codePoint !== 0x62b,
      // Single letters come out empty, so a filled outline can only come from cluster.
      glyph: () => drawing(''),
      cluster: drawing,
      hangsLetters: () => true,
    } as unknown as FontFileFace;
    const own = new FontManager(environment());
    vi.spyOn(own, 'resolveFont').mockResolvedValue(nastaliq);
    vi.spyOn(own, '_getCachedFont').mockReturnValue(nastaliq);
    const text = 'محبت نور بث';
    await own.preloadTextGlyphs({ ...lato, text });
    const { glyphData } = own.getTextGlyphsSync({ ...lato, text });
    const { forms } = formsOfLine(text, glyphData);
    // Each letter keeps its place: the first of a stroke holds the whole of it and the others are
    // empty. In نور the stroke ends after و, which doesn't join the next letter.
    expect(forms.slice(0, 9)).toEqual(['محبت', '', '', '', ' ', 'نو', '', 'ر', ' ']);
    expect(['محبت', 'نو', 'ر'].map(form => glyphData[form].dPath)).toEqual(['محبت', 'نو', 'ر']);
    // Where a letter is missing, the others are still drawn.
    expect(forms.slice(9)).toEqual(['ب\u200d', '\u200dث']);
  });

  it('draws letters with their marks, composed or not', async () => {
    const text = 'e\u0301\u00e9q\u0301q';
    await fonts.preloadTextGlyphs({ ...lato, text });
    const { glyphData } = fonts.getTextGlyphsSync({ ...lato, text });
    expect(glyphData['e\u0301']).toEqual(glyphData['\u00e9']);
    // No single character exists for q with an accent, so its drawing is put together from two and
    // has a longer path.
    expect(glyphData['q\u0301'].dPath.length).toBeGreaterThan(glyphData.q.dPath.length);
    expect(glyphData['q\u0301'].bbox.maxY).toBeGreaterThan(glyphData.q.bbox.maxY);
    expect(glyphData['q\u0301'].advanceWidth).toBeCloseTo(glyphData.q.advanceWidth);
  });

  // Names in the list are tried in turn, without regard to quotes or capitals; a list with no
  // known family gives no match, not a default font.
  it.each([
    ['Foo, Lato', 'normal', 'normal', 'build-in/Regular'],
    ['"Lato"', '700', 'italic', 'build-in/Bold Italic'],
    ['Lato', 'bolder', 'normal', 'build-in/Regular'],
    ['Grandstander', '600', 'normal', 'build-in/Bold'],
    ['grandstander', '600', 'normal', 'build-in/Bold'],
    ['Foo', '400', 'normal', undefined],
  ])('matches %s %s %s', (family, weight, style, expected) => {
    // The system's black face of the same family would come first.
    const system = fonts.fontList![FontSource.SYSTEM]!.fonts;
    // A copy, because clear empties the very map that the shared manager searches.
    const kept = new Map(system);
    system.clear();
    const match = fonts.fuzzyMatchFontByCssStyle({
      'font-family': family,
      'font-weight': weight,
      'font-style': style,
      'font-stretch': '100%',
    });
    // Put back before the check, so that a failed one doesn't leave later tests without system
    // fonts.
    for (const [name, entry] of kept) system.set(name, entry);
    expect(match ? `${match.fontSource}/${match.fontSubfamily}` : undefined).toBe(expected);
  });

  it('replaces a lost font by the other source, else by the default font', () => {
    const ask = (fontFamily: string, fontSubfamily: string) =>
      fonts.getSubstitutedFontData({ fontFamily, fontSubfamily, fontSource: FontSource.SYSTEM });
    expect(ask('Lobster', 'Regular')).toMatchObject({ fontFamily: 'Lobster', fontSource: 'build-in' });
    expect(ask('Arial', 'Bold')).toMatchObject({ fontFamily: 'Lato', fontSubfamily: 'Regular' });
    // This face is there, so nothing has to replace it.
    expect(ask('Lato', 'Black')).toBeUndefined();
  });

  it('reads the files itself when the tab bar gives no list', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    const service = new FontService(environment(), () => Promise.reject(new Error('No answer')));
    await service.getGroupedFontList();
    expect(service.getFont(lato)).toBeDefined();
  });

  it('parses no file at the next start, except changed ones', async () => {
    served.mockClear();
    const read = vi.fn(environment().readFile);
    const again = new FontManager({ ...environment(), readFile: read });
    const list = await again.getGroupedFontList();
    expect(list[FontSource.BUILD_IN]!.fonts.size).toBe(fonts.fontList![FontSource.BUILD_IN]!.fonts.size);
    expect(served).not.toHaveBeenCalled();
    // Even the broken file isn't read: its empty result is among the records.
    expect(read).not.toHaveBeenCalled();
    modified.set(`${LATO}/lato-black/lato-black.woff`, 2);
    await new FontManager({ ...environment(), readFile: read }).getGroupedFontList();
    // Just the one file with a new time is read; the broken one still has time 1.
    expect(read).toHaveBeenCalledOnce();
  });
});
