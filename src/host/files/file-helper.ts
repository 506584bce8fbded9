/*
 * Bundles file access, digests, archives and downloads into one object, and keeps a registry
 * through which a download can be ended by id. `cancellable` registers an abort controller for as
 * long as its transfer runs, and `cancelDownload` triggers it. JSON is written only below the data
 * folder, but can be read from elsewhere too.
 */
import { createHash } from 'node:crypto';
import { createReadStream, existsSync, mkdirSync, readFileSync, statSync } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { decompress, unzip } from './archives';
import { dataPath } from './data-paths';
import { download, type DownloadSettings } from './download';
import { copy } from './folders';
import { replaceFileSync } from './replace-file';

/** Ends running downloads by their cancel id; a later download under the same id takes its place. */
const cancellers = new Map<string, AbortController>();

/**
 * An id that is unknown or already finished is ignored.
 */
export const cancelDownload = (id: string): void => cancellers.get(id)?.abort();

/** Runs a transfer that `cancelDownload` can end. */
export const cancellable = async <T>(id: string | undefined, run: (signal: AbortSignal) => Promise<T>): Promise<T> => {
  const abort = new AbortController();
  // A second transfer under the same id replaces the first, which goes on but can't be ended by id
  // any more.
  if (id) cancellers.set(id, abort);
  try {
    return await run(abort.signal);
  } finally {
    // Only its own entry is removed. If A was replaced by B under the same id, the end of A must
    // leave B cancellable.
    if (id && cancellers.get(id) === abort) cancellers.delete(id);
  }
};

/** Files, digests and downloads for the host's own services. */
export const fileHelper = {
  exists: existsSync,

  // Gives a buffer when no encoding is named, which `read2Buffer` relies on.
  async read(path: string, encoding?: BufferEncoding): Promise<string | Buffer> {
    if (!existsSync(path)) throw new Error('file is not exists.');
    return readFile(path, encoding);
  },

  read2Buffer: (path: string) => fileHelper.read(path) as Promise<Buffer>,

  async getFileSize(path: string): Promise<number> {
    try {
      return (await stat(path)).size || 0;
    } catch (error) {
      console.error('getFileSize error', error);
      throw error;
    }
  },

  async calculateMd5(path: string): Promise<string> {
    const hash = createHash('md5');
    await pipeline(createReadStream(path), hash);
    return hash.digest('hex');
  },

  download(
    url: string,
    path: string,
    onProgress?: DownloadSettings['onProgress'],
    cancelId?: string,
    timeout?: number,
    settings: DownloadSettings = {},
  ): Promise<string> {
    // The separate arguments win over fields of the same name in `settings`, even when they are
    // undefined.
    return cancellable(cancelId, signal => download(url, path, { ...settings, onProgress, timeout, signal }));
  },

  // Counts line feeds, so a last line without one is left out: `a\nb` gives 1, `a\nb\n` gives 2,
  // and an empty file 0.
  async countLinesInFile(path: string): Promise<number> {
    let count = 0;
    for await (const chunk of createReadStream(path, { highWaterMark: 1 << 20 }) as AsyncIterable<Buffer>) {
      // Searches the raw bytes for 10, the line feed. In UTF-8 this byte is never part of another
      // character, so pieces may be cut anywhere.
      for (let at = chunk.indexOf(10); at !== -1; at = chunk.indexOf(10, at + 1)) count++;
    }
    return count;
  },

  /** The default stands for a file that is missing or can't be read as JSON. */
  readJSON<T = unknown>(path: string, fallback: T = {} as T, absolute = false): T {
    // An absolute path skips the check that keeps relative ones inside the data folder.
    const place = absolute ? resolve(path) : dataPath(path);
    if (!existsSync(place)) {
      console.log(`${place} is not exists.`);
      return fallback;
    }
    // A folder would make the read below fail; here it gets its own message.
    if (!statSync(place).isFile()) {
      console.error(`${place} is not file.`);
      return fallback;
    }
    try {
      return JSON.parse(readFileSync(place, 'utf8')) as T;
    } catch {
      return fallback;
    }
  },

  // Has no absolute variant: a path that leaves the data folder makes `dataPath` throw before
  // anything is created.
  writeJSON(path: string, value: unknown): void {
    const place = dataPath(path);
    mkdirSync(dirname(place), { recursive: true });
    replaceFileSync(place, JSON.stringify(value));
  },

  unzipFile: unzip,
  decompress,
  copy,
};
