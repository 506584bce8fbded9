/*
 * Indexes a grouped font list so that faces can be found by name, by script or by glyph count.
 * Building the index also writes the name maps into the entries of the list passed in, and later
 * lookups read them from there, so the list and its index belong together. System fonts come
 * before built-in ones by default, and a family search falls back on face names before it ignores
 * capitals.
 */
import { type FamilyEntry, FontSource, type GroupedFontList, type SubFontRecord } from './types';

const SEARCHED_SOURCES: FontSource[] = [FontSource.SYSTEM, FontSource.BUILD_IN];

type NameType = 'postscriptName' | 'fullName';

/**
 * A key's first record is stored bare and a second turns it into an array: a, then [a, b], then
 * [a, b, c]. Readers must take both shapes.
 */
const addTo = <K>(map: Map<K, SubFontRecord | SubFontRecord[]>, key: K, record: SubFontRecord) => {
  const known = map.get(key);
  map.set(key, known ? [known, record].flat() : record);
};

export function* iterateFonts(
  list: GroupedFontList | undefined,
  sources: FontSource[] = SEARCHED_SOURCES,
): Generator<SubFontRecord> {
  for (const source of sources)
    for (const family of list?.[source]?.fonts.values() ?? []) yield* family.subFontFamilys.values();
}

/** As CSS finds it: whoever wrote it took no care of capitals, or called it by its name in another language. */
function findFamily(fonts: Map<string, FamilyEntry> | undefined, name: string): FamilyEntry | undefined {
  const wanted = name.toLowerCase();
  for (const [family, entry] of fonts ?? [])
    if ([family, ...Object.values(entry.names)].some(known => known.toLowerCase() === wanted)) return entry;
  return undefined;
}

/** The font list by name, by script and by size, for searches. */
export class FontCollections {
  readonly scripts = new Map<string, SubFontRecord | SubFontRecord[]>();
  readonly sortedFontsByNumGlyphs: SubFontRecord[];

  constructor(private readonly list: GroupedFontList) {
    for (const source of SEARCHED_SOURCES) {
      const entry = list[source];
      if (!entry) continue;
      entry.postscriptNames = new Map();
      entry.fullNames = new Map();
      for (const record of iterateFonts(list, [source])) {
        addTo(entry.postscriptNames, record.postscriptName, record);
        addTo(entry.fullNames, record.fullName, record);
        for (const script of record.scriptList) addTo(this.scripts, script, record);
      }
    }
    // The sort is stable, so of two faces with equally many glyphs the system's stays first.
    this.sortedFontsByNumGlyphs = [...iterateFonts(list)].sort((one, other) => other.numGlyphs - one.numGlyphs);
  }

  getSubFontByName(
    name: string,
    {
      nameType = ['postscriptName', 'fullName'],
      source = SEARCHED_SOURCES,
    }: { nameType?: NameType | NameType[]; source?: FontSource | FontSource[] } = {},
  ): SubFontRecord | SubFontRecord[] | undefined {
    // Types are the outer loop: a PostScript name in the last source wins over a full name in the
    // first.
    for (const type of [nameType].flat())
      for (const key of [source].flat()) {
        const entry = this.list[key];
        const found = (type === 'postscriptName' ? entry?.postscriptNames : entry?.fullNames)?.get(name);
        if (found) return found;
      }
    return undefined;
  }

  *searchSubFontByFontFamily(names: string[]): Generator<{ fontSource: FontSource; subFamilyItems: SubFontRecord[] }> {
    for (const name of names)
      for (const fontSource of SEARCHED_SOURCES) {
        const fonts = this.list[fontSource]?.fonts;
        // A face name counts only where no family has exactly this name; the family search that
        // ignores capitals comes last.
        const face = fonts?.has(name) ? undefined : this.getSubFontByName(name, { source: fontSource });
        const family = fonts?.get(name) ?? findFamily(fonts, name);
        const subFamilyItems = face ? [face].flat() : [...(family?.subFontFamilys.values() ?? [])];
        if (subFamilyItems.length) yield { fontSource, subFamilyItems };
      }
  }
}
