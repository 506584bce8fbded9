/*
 * Puts together the file helper that pages use: archives, dialogs, G-code and image methods are
 * spread in, and reading, renaming, removing and downloading are added here. Most methods resolve
 * or convert their arguments and hand the work to `host`, or to `hostNow` where the result is used
 * without waiting. Reads go through `readExisting`, which settles first whether the file is there.
 * Downloads run under a ticket, which ties progress and cancelling to the one transfer.
 */
import { toPlainName } from '@/protocol/paths';
import { isSilence } from '@/protocol/silent-drives';
import type { Bytes, FileHelper } from '../file-types';
import { host, hostNow, withTicket } from '../host-operations';
import { log } from '../logger';
import { absolute, dataPath, path as paths } from '../paths';
import { environment, sendPicture } from '../transport';
import { archives } from './archives';
import { dialogs } from './dialogs';
import { contentOf, PART_SIZE, read, statusOf, writeOptions } from './file-system';
import { gcodeFiles } from './gcode-writer';
import { imageFiles } from './image-files';

/** Callers know a missing file by this very text. */
const readExisting = async (path: string, options?: string | { encoding?: string }) => {
  // Any failure but a silent drive leaves `facts` undefined, and so counts as a missing file.
  const facts = await host.stat(path).catch((error: unknown) => {
    // It may well be there: whoever took it for missing would write over it.
    if (isSilence(error)) throw error;
  });
  if (!facts) throw 'file is not exists.';
  // The facts go along so that `read` needn't ask for them again.
  return read(path, options, facts);
};

const readText = (path: string, encoding = 'utf8') => readExisting(path, encoding) as Promise<string>;

const readLineByLine = async (path: string, onLine: (line: string) => void) => {
  if (!(await host.exists(path))) throw `path: "${path}" is not exists.`;
  const decoder = new TextDecoder();
  let rest = '';
  for (let start = 0; ; start += PART_SIZE) {
    const part = await host.readPart(path, start, PART_SIZE);
    // While parts are full the decoder holds back a character cut in two at the boundary, and a
    // shorter part flushes it. The last piece of the split may be an unfinished line, so it waits
    // in `rest`: parts ending in `ab` and starting with `c\n` give the one line `abc`.
    const lines = (rest + decoder.decode(part, { stream: part.length === PART_SIZE })).split(/\r?\n/);
    rest = lines.pop()!;
    lines.forEach(onLine);
    // Only a part that isn't full ends the loop. A file of exactly `PART_SIZE` bytes therefore
    // takes a second, empty read.
    if (part.length < PART_SIZE) break;
  }
  // A last line without a line break is still reported; a break at the very end adds no empty
  // line.
  if (rest) onLine(rest);
};

const emptyAppDirSync = (path: string, isAbsolute = false): string => {
  const folder = absolute(path, isAbsolute);
  log.info('[文件处理] 清理文件夹', folder);
  hostNow.emptyFolder(folder);
  log.info(`[文件处理] ${path} 清理完毕`);
  return `清理文件夹${folder}`;
};

const showFolderOf = (path: string) => host.showInFileManager(paths.dirname(path));

/** Where upper and lower case are one, two names may be one file's: then its folder has only one of them. */
const isOther = async (path: string, target: string): Promise<boolean> => {
  if (target.toLowerCase() !== path.toLowerCase()) return host.exists(target);
  const names = await host.list(paths.dirname(path));
  return [path, target].every(file => names.includes(paths.basename(file)));
};

/**
 * `name` comes without an extension, since the old one is added: `/x/a.txt` and `b` give
 * `/x/b.txt`. A name with a folder in it is refused, as it would move the file. If the source is
 * missing, the target is returned and nothing is renamed.
 */
const rename = async (path: string, name: string): Promise<string> => {
  if (paths.basename(name) !== name) throw new Error(`"${name}" can't be the name of a file.`);
  const target = paths.join(paths.dirname(path), name + paths.extname(path));
  if (target === path || !(await host.exists(path))) return target;
  if (await isOther(path, target)) throw new Error(`"${target}" exists already.`);
  await host.rename(path, target);
  return target;
};

/** The address's own file name, without anything that a file system wouldn't take. */
export const nameOf = (url: string): string => {
  // A path that ends in a slash has an empty last segment. `/a%20b.png` is decoded to `a b.png`,
  // while a badly encoded segment goes on undecoded; if only dots remain in the end, the name is
  // `download`.
  const last = new URL(url).pathname.split('/').at(-1) ?? '';
  let name = last;
  try {
    name = decodeURIComponent(last);
  } catch {
    // Not every address is well encoded.
  }
  return toPlainName(name).replace(/^\.+$/, '') || 'download';
};

interface TransferSettings {
  onProgress?: (fraction: number) => void;
  onCancel?: (cancel: () => void) => void;
}

/** A transfer that the caller may cancel, and then knows by the message. */
const transfer = async (
  run: (ticket: string) => Promise<string>,
  { onProgress, onCancel }: TransferSettings,
): Promise<string> => {
  // Set before `cancel()` runs, so that the rejection it causes is already known as a
  // cancellation. The original error stays available as `cause`.
  let isCancelled = false;
  try {
    // Progress is a fraction: 50 of 200 gives 0.25, and a total of zero gives 0 instead of a
    // division by zero.
    return await withTicket(run, onProgress && ((loaded, total) => onProgress(total ? loaded / total : 0)), cancel =>
      onCancel?.(() => {
        isCancelled = true;
        cancel();
      }),
    );
  } catch (error) {
    throw isCancelled ? new Error('canceled', { cause: error }) : error;
  }
};

/**
 * The file is named after the address by `nameOf`, inside `pathToSave`. What remains in `settings`
 * are the callbacks that `transfer` takes.
 */
const downloadFile: FileHelper['downloadFile'] = (url, { pathToSave, timeout = 0, ...settings }) =>
  transfer(
    ticket => host.download(url, paths.join(pathToSave, nameOf(url)), { ticket, timeout, replace: true }),
    settings,
  );

const downloadVerified: FileHelper['downloadVerified'] = ({ url, path, md5 }, { timeout = 0, ...settings } = {}) =>
  transfer(ticket => host.downloadVerified(url, path, md5, { ticket, timeout }), settings);

/** Files for pages; which paths are relative to the data folder stands in the type. */
export const fileHelper: FileHelper = {
  ...archives,
  ...dialogs,
  ...gcodeFiles,
  ...imageFiles,

  appDataDir: environment.appDataPath,
  exists: path => hostNow.exists(path),
  realPath: path => host.realPath(path),
  rename,
  read: readExisting as FileHelper['read'],
  read2Str: readText,
  read2JSON: async path => JSON.parse(await readText(path)),
  // Here paths are absolute unless told otherwise; in `readGcode` and `getFileSize` the same flag
  // defaults to false.
  read2Buffer: async (path, isAbsolute = true) => readExisting(absolute(path, isAbsolute)) as Promise<Bytes>,
  readPart: (path, start, length) => host.readPart(path, start, length),
  readGcode: async (path, isAbsolute = false) => readText(absolute(path, isAbsolute)),
  write: async (path, data, options) => host.write(path, await contentOf(data), writeOptions(options)),
  writeSync: (path, data, options) => hostNow.write(path, data, writeOptions(options)),
  writeJson: (path, value) => host.write(path, JSON.stringify(value)),
  writeBlob: async (path, blob) => host.write(path, await blob.arrayBuffer()),
  // Differs from `write` only in resolving the path with `dataPath` first.
  exactWriteFile: async (path, data, options) =>
    host.write(dataPath(path), await contentOf(data), writeOptions(options)),
  writePictureText: (path, picture) => sendPicture(dataPath(path), picture),
  appendFile: (path, from, part) => host.append(dataPath(path), dataPath(from), part),
  writeProcessParam: async (data, path) => host.write(dataPath(path), await contentOf(data)),
  // A missing file rejects with the plain text from `readExisting`, not with an `Error`; text that
  // isn't JSON rejects with a `SyntaxError`.
  readProcessParam: async path => JSON.parse(await readText(dataPath(path))),

  // Resolves to true for a file that was already gone, and to false on any failure, so callers
  // have no rejection to handle.
  removeFile: async path => {
    try {
      const file = dataPath(path);
      if (await host.exists(file)) await host.unlink(file);
      return true;
    } catch {
      return false;
    }
  },
  remove: path => host.remove(path),
  removeSync: path => hostNow.remove(path),
  // With `sub` that subfolder is removed; without it, or with an empty one, the folder itself is
  // emptied. Failures are only logged.
  removeProjectDirSync: (folder, sub) => {
    try {
      if (sub) hostNow.remove(dataPath(paths.join(folder, sub)));
      else emptyAppDirSync(folder);
    } catch (error) {
      log.error('removeProjectDirSync', error);
    }
  },
  emptyAppDirSync,

  getCacheFiles: folder => hostNow.list(dataPath(folder)),
  readdirSync: path => hostNow.list(path),
  readDirectory: path => host.listDeep(path),
  // A failure is logged and still thrown on, so a result of 0 means an empty file, not a missing
  // one.
  getFileSize: async (path, isAbsolute = false) => {
    try {
      return (await host.stat(absolute(path, isAbsolute))).size || 0;
    } catch (error) {
      log.error('getFileSize error', error);
      throw error;
    }
  },
  // Resolves to undefined for a missing file, after a warning; other failures of the host reject.
  statFile: async path => {
    const file = dataPath(path);
    if (await host.exists(file)) return statusOf(await host.stat(file));
    log.warn('文件不存在', file);
  },
  copy: (from, to) => host.copy(from, to),
  calculateMd5: path => host.md5(path),
  readLineByLine,
  openFileDirectory: async path => showFolderOf(dataPath(path)),
  // Shows the folder that holds `path`, not the path's own content. The path is used as given,
  // while `openFileDirectory` resolves it first.
  openPath: path => {
    log.info('[ path ] >', path);
    return showFolderOf(path);
  },

  // Progress comes as a fraction with the raw counts beside it. Unlike `downloadFile`, this one
  // takes the full target path and offers no way to cancel.
  download: (url, path, onProgress) =>
    withTicket(
      ticket => host.download(url, path, { ticket }),
      onProgress && ((loaded, total) => onProgress(total ? loaded / total : 0, { loaded, total })),
    ),
  downloadFile,
  downloadVerified,
};
