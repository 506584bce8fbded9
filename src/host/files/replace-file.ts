import { randomUUID } from 'node:crypto';
import { chmodSync, chownSync, realpathSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { chmod, chown, realpath, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { CHANGED_MEANWHILE } from '@/protocol/file-requests';
import { renameWhenFree } from './rename-when-free';

/** Files that an end of the process would leave behind. */
const unfinished = new Set<string>();
process.once('exit', () => unfinished.forEach(part => rmSync(part, { force: true })));

/** The same for a process that must not stand still at its end. */
export const removeUnfinished = (): Promise<unknown> =>
  Promise.allSettled([...unfinished].map(part => rm(part, { force: true })));

/** A name of its own: the file's with an addition could be longer than a disk allows. */
const partBeside = (file: string): string => {
  const part = join(dirname(file), `.${randomUUID()}.part`);
  unfinished.add(part);
  return part;
};

const attempt = (change: () => void): void => {
  try {
    change();
  } catch {
    // Some disks know neither owners nor modes.
  }
};
const ignore = () => {};
/** Only an administrator gives a file away; but whoever shares it by its group must not lose it. */
const SAME_OWNER = -1;

const turns = new Map<string, Promise<void>>();

const inTurn = async (path: string, work: () => Promise<void>): Promise<void> => {
  const file = resolve(path);
  const turn = (turns.get(file) ?? Promise.resolve()).then(work);
  const ended = turn.catch(ignore);
  turns.set(file, ended);
  await turn.finally(() => turns.get(file) === ended && turns.delete(file));
};

export interface ReplaceOptions {
  mode?: number;
  keepsNewer?: boolean;
}

const stateOf = (file: string) => stat(file).catch(() => undefined);

/**
 * Has a file written beside this one and puts it in its place, so that this one is replaced as a whole or stays as it
 * is. Owner and mode stay, and a link goes on naming its file. Whoever wants the same file meanwhile waits. `keepsNewer`:
 * this fails when another program or computer has written there meanwhile.
 */
export const replaceBy = (
  path: string,
  fill: (part: string, mode: number | undefined) => Promise<void>,
  { mode, keepsNewer = false }: ReplaceOptions = {},
): Promise<void> =>
  inTurn(path, async () => {
    const file = await realpath(path).catch(() => path);
    const old = await stateOf(file);
    const wanted = mode ?? old?.mode;
    const part = partBeside(file);
    try {
      await fill(part, wanted);
      if (old)
        await chown(part, old.uid, old.gid)
          .catch(() => chown(part, SAME_OWNER, old.gid))
          .catch(ignore);
      if (wanted !== undefined) await chmod(part, wanted).catch(ignore);
      await renameWhenFree(part, file, async () => {
        const now = keepsNewer ? await stateOf(file) : undefined;
        if (now && (now.size !== old?.size || now.mtimeMs !== old.mtimeMs))
          throw Object.assign(new Error(`"${file}" has been changed meanwhile.`), { code: CHANGED_MEANWHILE });
      });
    } catch (error) {
      await rm(part, { force: true });
      throw error;
    } finally {
      unfinished.delete(part);
    }
  });

/** When this settles, the disk has all of the content; when there is no room for it, this fails and the old file stays. */
export const replaceFile = (path: string, content: string | Uint8Array, options?: ReplaceOptions): Promise<void> =>
  replaceBy(path, (part, wanted) => writeFile(part, content, { mode: wanted, flush: true }), options);

/** The same for those who can't wait. */
export const replaceFileSync = (path: string, content: string | Uint8Array, mode?: number): void => {
  let file = path;
  attempt(() => (file = realpathSync(path)));
  const old = statSync(file, { throwIfNoEntry: false });
  const wanted = mode ?? old?.mode;
  const part = partBeside(file);
  try {
    writeFileSync(part, content, { mode: wanted, flush: true });
    if (old) for (const owner of [SAME_OWNER, old.uid]) attempt(() => chownSync(part, owner, old.gid));
    if (wanted !== undefined) attempt(() => chmodSync(part, wanted));
    renameSync(part, file);
  } catch (error) {
    rmSync(part, { force: true });
    throw error;
  } finally {
    unfinished.delete(part);
  }
};
