import { mkdir, open, readdir, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { exists } from '../files/exists';
import { listDeep } from '../files/folders';
import { renameWhenFree } from '../files/rename-when-free';
import { withUnlock } from '../files/unlock-files';

const remove = (path: string) => rm(path, { recursive: true, force: true, maxRetries: 3 });
const beside = (target: string, role: 'new' | 'old') => join(dirname(target), `.${basename(target)}.${role}`);

/** Otherwise a power failure could leave the new folder with empty files. */
const flush = async (folder: string) => {
  for (const { path } of await listDeep(folder)) {
    const file = await open(path, 'r+');
    await file.sync().finally(() => file.close());
  }
};

/**
 * Replaces a folder as a whole: `fill` builds the new one beside it. Whenever this ends, be it by a failure, a full disk or
 * a kill, the old or the new one is there, if need be after `recoverFolder`.
 */
export const installFolder = async (target: string, fill: (folder: string) => Promise<unknown>): Promise<void> => {
  const [next, old] = [beside(target, 'new'), beside(target, 'old')];
  await remove(next);
  try {
    await mkdir(next, { recursive: true });
    await fill(next);
    await flush(next);
    await remove(old);
    if (await exists(target)) await withUnlock(target, () => renameWhenFree(target, old));
    try {
      await renameWhenFree(next, target);
    } catch (error) {
      if (await exists(old)) await renameWhenFree(old, target);
      throw error;
    }
  } catch (error) {
    await remove(next);
    throw error;
  }
  await remove(old).catch((error: unknown) => console.warn('=> old folder', old, error));
};

/** Cleans up what a kill has left of an installation. */
export const recoverFolder = async (target: string): Promise<void> => {
  const old = beside(target, 'old');
  if ((await exists(old)) && !(await exists(target))) await renameWhenFree(old, target);
  await Promise.all([remove(old), remove(beside(target, 'new'))]);
};

/** The same for all folders below one that holds nothing else. */
export const recoverFolders = async (parent: string): Promise<void> => {
  const names = await readdir(parent).catch(() => []);
  const targets = new Set(names.flatMap(name => /^\.(.+)\.(new|old)$/.exec(name)?.[1] ?? []));
  for (const name of targets) await recoverFolder(join(parent, name));
};
