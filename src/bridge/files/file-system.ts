/*
 * Reads files for the other helpers and offers a set of file operations on absolute paths. `read`
 * picks the form from the encoding: bytes without one, text with one. Bytes of large files are
 * fetched in parts by `readBytes`, which compares the file's facts before and after to be sure
 * that the parts belong together. UTF-8 is decoded here from those bytes, other encodings by the
 * host.
 */
import type { FileFacts, WriteOptions } from '@/protocol/file-requests';
import type { Bytes, FileContent, FileStatus, PageFileSystem, WriteSettings } from '../file-types';
import { host, hostNow } from '../host-operations';

export const writeOptions = (settings?: WriteSettings): WriteOptions | undefined =>
  typeof settings === 'string' ? { encoding: settings } : settings;

/** Blobs don't travel; their bytes do. */
export const contentOf = async (data: FileContent | Blob): Promise<FileContent> =>
  data instanceof Blob ? data.arrayBuffer() : data;

/**
 * The two flags become functions and the millisecond times also become dates; the remaining facts
 * pass through unchanged.
 */
export const statusOf = ({ file, directory, ...facts }: FileFacts): FileStatus => ({
  ...facts,
  mtime: new Date(facts.mtimeMs),
  ctime: new Date(facts.ctimeMs),
  birthtime: new Date(facts.birthtimeMs),
  atime: new Date(facts.atimeMs),
  isFile: () => file,
  isDirectory: () => directory,
});

const encodingOf = (options?: string | { encoding?: string }) =>
  typeof options === 'string' ? options : options?.encoding;

/** How much of a large file one message carries: as a whole it would stand several times in the host's memory. */
export const PART_SIZE = 4 << 20;

const readBytes = async (path: string, facts?: FileFacts): Promise<Bytes> => {
  // Facts that the caller already has save a request. They are also what the file is compared with
  // after the last part.
  const before = facts ?? (await host.stat(path));
  if (before.size <= PART_SIZE) return host.read(path);
  const bytes = new Uint8Array(before.size);
  // A file of 10 MiB is read as 4, 4 and 2 MiB: the last request is cut to what remains, so `set`
  // can't run past the end of `bytes`.
  for (let start = 0; start < bytes.length; start += PART_SIZE) {
    bytes.set(await host.readPart(path, start, Math.min(PART_SIZE, bytes.length - start)), start);
  }
  const after = await host.stat(path);
  // Parts of two versions don't make a file.
  const isSame = after.size === before.size && after.mtimeMs === before.mtimeMs && after.ctimeMs === before.ctimeMs;
  // If the file changed in between, the parts are dropped and it is read once more in a single
  // request, whatever its size.
  return isSame ? bytes : host.read(path);
};

/**
 * With `ignoreBOM` a byte order mark is kept in the text instead of being stripped.
 */
const utf8 = new TextDecoder('utf-8', { ignoreBOM: true });

export const readText = async (path: string, facts?: FileFacts): Promise<string> => {
  const bytes = await readBytes(path, facts);
  const text = utf8.decode(bytes);
  // The browser gives an empty text for one that it can't hold.
  if (bytes.length > 0 && !text) throw new RangeError(`"${path}" is too long for a text.`);
  return text;
};

export const read = async (path: string, options?: string | { encoding?: string }, facts?: FileFacts) => {
  const encoding = encodingOf(options);
  if (!encoding) return readBytes(path, facts);
  // Matches `utf8` and `utf-8` in either case.
  return /^utf-?8$/i.test(encoding) ? readText(path, facts) : host.readText(path, encoding);
};

/** File operations on absolute paths. */
export const fileSystem = {
  emptyDirSync: path => hostNow.emptyFolder(path),
  readdirSync: path => hostNow.list(path),
  ensureDir: path => host.ensureFolder(path),
  copyFile: (from, to) => host.copy(from, to),
  copy: (from, to) => host.copy(from, to),
  readJSON: async path => JSON.parse(await readText(path)),
  // Without `spaces` the JSON stands on a single line.
  writeJSON: (path, value, { spaces } = {}) => host.write(path, JSON.stringify(value, undefined, spaces)),
  unlinkSync: path => hostNow.unlink(path),
  ensureDirSync: path => hostNow.ensureFolder(path),
  unlink: path => host.unlink(path),
  stat: async path => statusOf(await host.stat(path)),
  writeFileSync: (path, data, options) => hostNow.write(path, data, writeOptions(options)),
  removeSync: path => hostNow.remove(path),
  readFileSync: ((path: string, options?: string | { encoding?: string }) => {
    // An empty encoding counts as none and gives bytes, as in `read`.
    const encoding = encodingOf(options);
    return encoding ? hostNow.readText(path, encoding) : hostNow.read(path);
  }) as PageFileSystem['readFileSync'],
  isExists: path => hostNow.exists(path),
} satisfies PageFileSystem as PageFileSystem;
