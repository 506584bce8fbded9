/*
 * Gathers the paths of built-in and system fonts, has the files read beside the page where a
 * worker can be had, and returns one list of both sources. Records stored last time are loaded
 * first, handed to FontFiles as caches that it changes in place, and saved again once both sources
 * are done. A failure in one source, in loading or in saving is logged, and the rest goes on.
 */
import { WorkerTasks } from '@/workers';
import { BUILT_IN_FONT_PATHS } from './built-in-fonts';
import { assetUrl, type FontEnvironment } from './font-environment';
import { readFontFile } from './font-file';
import { type Cache, type FileParsed, FontFiles, type ReadRecords } from './font-files';
import { type StoredFontRecords, toFontRecords } from './font-records';
import { openConfig, type OpenConfig } from './open-config';
import { FontSource, type GroupedFontList } from './types';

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
  // A source without paths isn't read at all: its cached records are left alone, and are saved
  // again, when the system gives no list this time.
  return [
    { key: FontSource.BUILD_IN, paths: builtIn },
    { key: FontSource.SYSTEM, paths: system },
  ].filter(({ paths }) => paths.length > 0);
}

/** Large fonts take a while: beside a page, a worker reads them. Who is in one already needn't send them to another. */
async function withReader<T>(use: (read: ReadRecords) => Promise<T>): Promise<T> {
  if (typeof Worker === 'undefined' || typeof document === 'undefined')
    return use(async (bytes, path, source) => toFontRecords(await readFontFile(bytes), path, source));
  const worker = new WorkerTasks(() => new Worker(new URL('./font-worker.ts', import.meta.url), { type: 'module' }));
  try {
    // The await matters: without it, the worker would end before the files are read.
    return await use((bytes, path, source) => worker.ask('readRecords', { bytes, path, source }));
  } finally {
    worker.end();
  }
}

function usableRecords(
  stored: StoredFontRecords | undefined,
  environment: FontEnvironment,
  { maxLimit }: OpenConfig,
): Map<FontSource, Cache> {
  // Records of another application version are dropped, unless a limit on files is set.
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
  // Both sources have an entry from the start, so one that fails or has no files is empty instead
  // of absent.
  const list: GroupedFontList = {
    [FontSource.BUILD_IN]: { key: FontSource.BUILD_IN, fonts: new Map() },
    [FontSource.SYSTEM]: { key: FontSource.SYSTEM, fonts: new Map() },
  };
  const groups = await getGroupedFontPaths(environment);
  const results = await withReader(readRecords =>
    Promise.allSettled(
      groups.map(({ key, paths }) => {
        const cache = caches.get(key) ?? new Map();
        // A new cache must be in the map, too, or what is read into it wouldn't be saved.
        caches.set(key, cache);
        return new FontFiles(key, cache, { config, environment, readRecords, parsed }).read(paths);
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
