/*
 * Brings the faces of one source's font files together, reading just those files that the cache
 * doesn't know in their present state. Several runners take paths from one shared iterator, and
 * each result lands in a map by path, which is finally read in the order of the paths. The cache
 * passed in is changed in place, so the caller can store it after the reading. A file that fails
 * is logged and left out.
 */
import { type FontEnvironment, isUrl, loadFontBuffer } from './font-environment';
import { groupFamilies } from './font-families';
import type { CachedRecords } from './font-records';
import type { OpenConfig } from './open-config';
import type { FontSource, FontSourceEntry, SubFontRecord } from './types';

/** What was read of each file the last time, by its path. */
export type Cache = Map<string, CachedRecords>;
export type FileParsed = (records: SubFontRecord[], bytes: Uint8Array) => void;
export type ReadRecords = (bytes: Uint8Array, path: string, source: FontSource) => Promise<SubFontRecord[]>;

/** How files are read, wherever they come from. */
export interface Reading {
  config: OpenConfig;
  environment: FontEnvironment;
  readRecords: ReadRecords;
  parsed: FileParsed;
}

/** The font files of one source. Unchanged ones are known from the last time. */
export class FontFiles {
  private readonly byPath = new Map<string, SubFontRecord[]>();
  private readonly count = { reused: 0, added: 0, removed: 0 };

  constructor(
    private readonly source: FontSource,
    private readonly cache: Cache,
    private readonly reading: Reading,
  ) {}

  async read(paths: string[]): Promise<FontSourceEntry> {
    await this.openAll(paths);
    const present = new Set(paths);
    // Files that are gone lose their record; deleting from a map while its keys are walked is
    // allowed.
    for (const path of this.cache.keys()) if (!present.has(path) && this.cache.delete(path)) this.count.removed++;
    console.log('[ FontRecordCache ]', this.source, this.count);
    // In the order of the paths, so that the same files always give the same list.
    const records = paths.flatMap(path => this.byPath.get(path) ?? []);
    return { key: this.source, fonts: groupFamilies(records, this.source) };
  }

  /** Several at the same time. */
  private async openAll(paths: string[]): Promise<void> {
    const failed: string[] = [];
    // One iterator for all runners, so each path is taken once.
    const waiting = paths.values();
    const openNext = async () => {
      for (const path of waiting)
        try {
          await this.open(path);
        } catch (error) {
          console.warn(path, error);
          failed.push(path);
        }
    };
    await Promise.all(Array.from({ length: this.reading.config.concurNum }, openNext));
    if (failed.length) console.warn('load failed font list', failed);
  }

  private async open(path: string): Promise<void> {
    const { config, environment, parsed } = this.reading;
    const isServed = isUrl(path, environment) || path.startsWith('data:');
    const mtimeMs = isServed ? undefined : await environment.modificationTime?.(path);
    const known = this.cache.get(path);
    // Served files have no time to compare, so a record of the same address is enough.
    if (known && (isServed || known.mtimeMs === mtimeMs)) {
      this.count.reused++;
      this.byPath.set(path, known.data);
      return;
    }
    // The old record is outdated from here on. It goes even if the limit or a failed load keeps a
    // new one from coming.
    this.cache.delete(path);
    if (config.maxLimit !== undefined && this.count.added >= config.maxLimit) return;
    // Counted before the next wait, so that runners at work together can't pass the limit.
    this.count.added++;
    const bytes = await loadFontBuffer(path, environment);
    if (!bytes) throw new Error('The file could not be loaded.');
    const data = await this.parse(bytes, path);
    this.byPath.set(path, data);
    // A local file without a time is not kept, since a later change to it couldn't be noticed.
    if (isServed || mtimeMs !== undefined) this.cache.set(path, { data, mtimeMs });
    parsed(data, bytes);
    if (this.count.added % 200 === 0) console.log('[ OpenFontPaths ] progress:', this.source, this.count.added);
    if (config.waitTime) await new Promise(resolve => setTimeout(resolve, config.waitTime));
  }

  /** Nothing for a file that holds no font. */
  private async parse(bytes: Uint8Array, path: string): Promise<SubFontRecord[]> {
    try {
      return await this.reading.readRecords(bytes, path, this.source);
    } catch (error) {
      // The empty result is cached like any other, so a broken local file isn't parsed again until
      // its time changes.
      console.warn('ReadFontFileError:', `${path}\n`, error);
      return [];
    }
  }
}
