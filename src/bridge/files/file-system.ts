import type { FileFacts, WriteOptions } from '@/protocol/file-requests';
import type { FileContent, FileStatus, PageFileSystem, WriteSettings } from '../file-types';
import { host, hostNow } from '../host-operations';

export const writeOptions = (settings?: WriteSettings): WriteOptions | undefined =>
  typeof settings === 'string' ? { encoding: settings } : settings;

/** Blobs don't travel; their bytes do. */
export const contentOf = async (data: FileContent | Blob): Promise<FileContent> =>
  data instanceof Blob ? data.arrayBuffer() : data;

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

export const read = async (path: string, options?: string | { encoding?: string }) => {
  const encoding = encodingOf(options);
  return encoding ? host.readText(path, encoding) : host.read(path);
};

/** File operations on absolute paths. */
export const fileSystem = {
  emptyDirSync: path => hostNow.emptyFolder(path),
  readdirSync: path => hostNow.list(path),
  ensureDir: path => host.ensureFolder(path),
  copyFile: (from, to) => host.copy(from, to),
  copy: (from, to) => host.copy(from, to),
  readJSON: async path => JSON.parse(await host.readText(path)),
  writeJSON: (path, value, { spaces } = {}) => host.write(path, JSON.stringify(value, undefined, spaces)),
  unlinkSync: path => hostNow.unlink(path),
  ensureDirSync: path => hostNow.ensureFolder(path),
  unlink: path => host.unlink(path),
  stat: async path => statusOf(await host.stat(path)),
  writeFileSync: (path, data, options) => hostNow.write(path, data, writeOptions(options)),
  removeSync: path => hostNow.remove(path),
  readFileSync: ((path: string, options?: string | { encoding?: string }) => {
    const encoding = encodingOf(options);
    return encoding ? hostNow.readText(path, encoding) : hostNow.read(path);
  }) as PageFileSystem['readFileSync'],
  isExists: path => hostNow.exists(path),
} satisfies PageFileSystem as PageFileSystem;
