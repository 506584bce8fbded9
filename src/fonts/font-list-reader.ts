import { WorkerTasks } from '@/workers';
import { BUILT_IN_FONT_PATHS } from './built-in-fonts';
import { assetUrl, type FontEnvironment, isUrl, loadFontBuffer } from './font-environment';
import { readFontFile } from './font-file';
import { groupFamilies } from './font-families';
import { type CachedRecords, type StoredFontRecords, toFontRecords } from './font-records';
import { FontSource, type FontSourceEntry, type GroupedFontList, type SubFontRecord } from './types';

interface OpenConfig {
  /** Files read at the same time. */
  concurNum: number;
  /** Milliseconds of rest after each newly parsed file. */
  waitTime: number;
  /** Newly parsed files for each run. */
  maxLimit?: number;
}

function openConfig(stored: string | null | undefined): OpenConfig {
  const processors = globalThis.navigator?.hardwareConcurrency;
  const config: OpenConfig = {
    concurNum: processors ? Math.min(4, Math.max(1, Math.floor(processors / 4))) : 2,
    waitTime: 0,
  };
  try {
    const given = JSON.parse(stored ?? '{}') ?? {};
    if (Number.isFinite(given.concurNum) && given.concurNum > 0)
      config.concurNum = Math.max(1, Math.floor(given.concurNum));
    if (Number.isFinite(given.waitTime) && given.waitTime >= 0) config.waitTime = given.waitTime;
    if (Number.isFinite(given.maxLimit) && given.maxLimit >= 0) config.maxLimit = given.maxLimit;
  } catch (error) {
    console.warn('FontOpenConfig', error);
  }
  return config;
}

const FONT_FILE = /\.(?:ttf|ttc|otf|woff2?)$/i;

/** Where the font files of each source lie. */
async function getGroupedFontPaths(environment: FontEnvironment): Promise<{ key: FontSource; paths: string[] }[]> {
  const builtIn = BUILT_IN_FONT_PATHS.map(path => assetUrl(path, environment));
  let system: string[] = [];
  try {
    system = ((await environment.systemFontPaths?.()) ?? []).filter(path => FONT_FILE.test(path));
  } catch (error) {
    console.error('getSystemFontPaths error', error);
  }
  return [
    { key: FontSource.BUILD_IN, paths: builtIn },
    { key: FontSource.SYSTEM, paths: system },
  ].filter(({ paths }) => paths.length > 0);
}

type Cache = Map<string, CachedRecords>;

export type FileParsed = (records: SubFontRecord[], bytes: Uint8Array) => void;

type ReadRecords = (bytes: Uint8Array, path: string, source: FontSource) => Promise<SubFontRecord[]>;

/** Large fonts take a while: beside a page, a worker reads them. Who is in one already needn't send them to another. */
async function withReader<T>(use: (read: ReadRecords) => Promise<T>): Promise<T> {
  if (typeof Worker === 'undefined' || typeof document === 'undefined')
    return use(async (bytes, path, source) => toFontRecords(await readFontFile(bytes), path, source));
  const worker = new WorkerTasks(() => new Worker(new URL('./font-worker.ts', import.meta.url), { type: 'module' }));
  try {
    return await use((bytes, path, source) => worker.ask('readRecords', { bytes, path, source }));
  } finally {
    worker.end();
  }
}

/** How files are read, wherever they come from. */
interface Reading {
  config: OpenConfig;
  environment: FontEnvironment;
  readRecords: ReadRecords;
  parsed: FileParsed;
}

async function openPaths(
  source: FontSource,
  paths: string[],
  cache: Cache,
  { config, environment, readRecords, parsed }: Reading,
): Promise<FontSourceEntry> {
  const byPath = new Map<string, SubFontRecord[]>();
  const failed: string[] = [];
  const count = { reused: 0, added: 0, removed: 0 };
  const open = async (path: string) => {
    const remote = isUrl(path, environment) || path.startsWith('data:');
    const mtimeMs = remote ? undefined : await environment.modificationTime?.(path);
    const known = cache.get(path);
    if (known && (remote || known.mtimeMs === mtimeMs)) {
      count.reused++;
      byPath.set(path, known.data);
      return;
    }
    cache.delete(path);
    if (config.maxLimit !== undefined && count.added >= config.maxLimit) return;
    count.added++;
    const bytes = await loadFontBuffer(path, environment);
    if (!bytes) throw new Error('The file could not be loaded.');
    let records: SubFontRecord[] = [];
    try {
      records = await readRecords(bytes, path, source);
    } catch (error) {
      console.warn('ReadFontFileError:', `${path}\n`, error);
    }
    byPath.set(path, records);
    if (remote || mtimeMs !== undefined) cache.set(path, { data: records, mtimeMs });
    parsed(records, bytes);
    if (count.added % 200 === 0) console.log('[ OpenFontPaths ] progress:', source, count.added);
    if (config.waitTime) await new Promise(resolve => setTimeout(resolve, config.waitTime));
  };
  const waiting = paths.values();
  const work = async () => {
    for (const path of waiting)
      try {
        await open(path);
      } catch (error) {
        console.warn(path, error);
        failed.push(path);
      }
  };
  await Promise.all(Array.from({ length: config.concurNum }, work));
  if (failed.length) console.warn('load failed font list', failed);
  const seen = new Set(paths);
  for (const path of cache.keys()) if (!seen.has(path) && cache.delete(path)) count.removed++;
  console.log('[ FontRecordCache ]', source, count);
  // In the order of the paths, so that the same files always give the same list.
  const records = paths.flatMap(path => byPath.get(path) ?? []);
  return { key: source, fonts: groupFamilies(records, source) };
}

function usableRecords(
  stored: StoredFontRecords | undefined,
  environment: FontEnvironment,
  { maxLimit }: OpenConfig,
): Map<FontSource, Cache> {
  const usable = stored && (stored.appVersion === environment.appVersion || maxLimit !== undefined);
  return new Map(usable ? stored.fonts.map(([source, entries]) => [source, new Map(entries)]) : []);
}

/** Reads every font file of the application and the computer; unchanged ones from the records of the last time. */
export async function readFontList(environment: FontEnvironment, parsed: FileParsed): Promise<GroupedFontList> {
  const config = openConfig(environment.openConfig?.());
  const stored = await environment.records?.load().catch(error => {
    console.warn('FontRecordCache', error);
    return undefined;
  });
  const caches = usableRecords(stored, environment, config);
  const list: GroupedFontList = {
    [FontSource.BUILD_IN]: { key: FontSource.BUILD_IN, fonts: new Map() },
    [FontSource.SYSTEM]: { key: FontSource.SYSTEM, fonts: new Map() },
  };
  const groups = await getGroupedFontPaths(environment);
  const results = await withReader(readRecords =>
    Promise.allSettled(
      groups.map(({ key, paths }) => {
        const cache = caches.get(key) ?? new Map();
        caches.set(key, cache);
        return openPaths(key, paths, cache, { config, environment, readRecords, parsed });
      }),
    ),
  );
  for (const result of results)
    if (result.status === 'fulfilled') list[result.value.key] = result.value;
    else console.error('getFontList error', result.reason);
  await environment.records
    ?.save({ appVersion: environment.appVersion, fonts: [...caches].map(([key, cache]) => [key, [...cache]]) })
    .catch(error => console.warn('FontRecordCache', error));
  return list;
}
