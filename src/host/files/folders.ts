import { copyFile, cp, mkdir, open, readdir, rm, stat } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { dataFolder, deletable, holds } from './data-paths';
import { replaceBy, type ReplaceOptions } from './replace-file';

export const remove = (path: string): Promise<void> =>
  rm(deletable(path), { recursive: true, force: true, maxRetries: 3 });

/** Makes the folder when it is missing. */
export const emptyFolder = async (path: string): Promise<void> => {
  const folder = deletable(path);
  await mkdir(folder, { recursive: true });
  const names = await readdir(folder);
  await Promise.all(names.map(name => rm(join(folder, name), { recursive: true, force: true, maxRetries: 3 })));
};

/** Without this, a power failure could leave the new name with no content. */
const flush = async (path: string) => {
  // One that may only be read was copied from a disc or a protected folder.
  const file = await open(path, 'r+').catch(() => undefined);
  try {
    await file?.sync();
  } finally {
    await file?.close();
  }
};

/**
 * A replaced file of the user's is safe only when the disk has its new name as well: on a stick or a second disk a power
 * failure could bring the old one back, while the copy of the project is gone. Windows opens no folders.
 */
export const keepName = async (path: string): Promise<void> => {
  if (holds(dataFolder(), path)) return;
  const folder = await open(dirname(path)).catch(() => undefined);
  try {
    await folder?.sync();
  } catch (error) {
    // Not every drive can do so.
    console.warn('=> folder of a saved file', error);
  } finally {
    await folder?.close();
  }
};

/** A file or a folder with all it holds, over what is there. A file is replaced as a whole or not at all. */
export const copy = async (from: string, to: string, options?: ReplaceOptions): Promise<void> => {
  if (resolve(from) === resolve(to)) return;
  if ((await stat(from)).isDirectory()) return cp(from, to, { recursive: true, force: true });
  await mkdir(dirname(to), { recursive: true });
  const fill = async (part: string) => {
    await copyFile(from, part);
    await flush(part);
  };
  await replaceBy(to, fill, options);
};

const isRefused = (error: unknown) => ['EACCES', 'EPERM'].includes((error as NodeJS.ErrnoException).code ?? '');

/** All files below a folder, but for what the system keeps to itself: each disk and stick has such folders at its root. */
export const listDeep = async (folder: string): Promise<{ file: string; path: string }[]> => {
  const entries = await readdir(folder, { withFileTypes: true });
  const listInner = (path: string) =>
    listDeep(path).catch((error: unknown) => {
      if (isRefused(error)) return [];
      throw error;
    });
  const found = await Promise.all(
    entries.map(entry => {
      const path = join(folder, entry.name);
      return entry.isDirectory() ? listInner(path) : [{ file: entry.name, path }];
    }),
  );
  return found.flat();
};
