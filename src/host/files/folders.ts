import { cp, mkdir, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { deletable } from './data-paths';

export const remove = (path: string): Promise<void> =>
  rm(deletable(path), { recursive: true, force: true, maxRetries: 3 });

/** Makes the folder when it is missing. */
export const emptyFolder = async (path: string): Promise<void> => {
  const folder = deletable(path);
  await mkdir(folder, { recursive: true });
  const names = await readdir(folder);
  await Promise.all(names.map(name => rm(join(folder, name), { recursive: true, force: true, maxRetries: 3 })));
};

/** A file or a folder with all it holds, over what is there. */
export const copy = (from: string, to: string): Promise<void> => cp(from, to, { recursive: true, force: true });

export const listDeep = async (folder: string): Promise<{ file: string; path: string }[]> => {
  const entries = await readdir(folder, { withFileTypes: true });
  const found = await Promise.all(
    entries.map(entry => {
      const path = join(folder, entry.name);
      return entry.isDirectory() ? listDeep(path) : [{ file: entry.name, path }];
    }),
  );
  return found.flat();
};
