import { fileHelper, fs, path } from '@/platform/bridge';
import { delay } from '@/platform/async';
import { findFile } from '@/platform/files/find-file';

interface State {
  size: number;
  mtimeMs: number;
}

interface Seen extends State {
  file: string;
  /** Of what it held then; nothing when that can't be told. */
  digest: Promise<string | undefined>;
}

/** The project's file as this page has read or written it last. */
let seen: Seen | undefined;

const isSame = (one: State, other: State) => one.size === other.size && one.mtimeMs === other.mtimeMs;

async function digestOf(file: string, before: State): Promise<string | undefined> {
  try {
    const digest = await fileHelper.calculateMd5(file);
    // Another program may have come in between.
    return isSame(await fs.stat(file), before) ? digest : undefined;
  } catch {
    return undefined;
  }
}

/** Called before the file is read, and after so many bytes were written. */
export async function noteOwnFile(file: string, written?: number): Promise<void> {
  seen = undefined;
  const now = await fs.stat(file).catch(() => undefined);
  if (!now) return;
  // Somebody else was there right after this page: nobody here knows what it holds.
  const isOurs = written === undefined || written === now.size;
  seen = isOurs
    ? { file, size: now.size, mtimeMs: now.mtimeMs, digest: digestOf(file, now) }
    : { file, size: written, mtimeMs: 0, digest: Promise.resolve(undefined) };
}

/** What stands in the way of writing the project into its own file again. "gone" is the folder, too. */
export type Obstacle = 'changed' | 'gone' | 'missing' | 'protected';

/** A new project has only a name. */
export const hasPlace = (file: string): boolean => path.dirname(file) !== '.';

/** Fails when the drive doesn't answer. */
export async function findObstacle(file: string): Promise<Obstacle | undefined> {
  const now = await findFile(file);
  if (!now) return (await findFile(path.dirname(file))) ? 'missing' : 'gone';
  if (!(now.mode & 0o222)) return 'protected';
  return (await isChangedElsewhere(file, now)) ? 'changed' : undefined;
}

/** A drive that answers at all has done so by then, in milliseconds. */
const PATIENCE = 1000;

/**
 * Somebody has moved or deleted the file that the project was read from, or saved in. Nobody knows that of a silent drive,
 * or when the folder has gone as well: the stick with both was pulled out.
 */
export async function isOwnFileGone(): Promise<boolean> {
  if (!seen) return false;
  const { file } = seen;
  const isGone = async () => !(await findFile(file)) && Boolean(await findFile(path.dirname(file)));
  return Promise.race([isGone().catch(() => false), delay(PATIENCE).then(() => false)]);
}

/** Whether the file holds what another program, computer or tab has written. */
async function isChangedElsewhere(file: string, now: State): Promise<boolean> {
  const known = seen;
  if (known?.file !== file || isSame(now, known)) return false;
  const digest = await known.digest;
  if (digest === undefined || digest !== (await digestOf(file, now))) return true;
  seen = { ...known, size: now.size, mtimeMs: now.mtimeMs };
  return false;
}

/** Another stick may have the place of the one that was there, or another computer has written. */
export async function hasOtherContent(): Promise<boolean> {
  if (!seen) return false;
  const { file } = seen;
  const now = await findFile(file);
  return now ? isChangedElsewhere(file, now) : false;
}

/** This page has given it another name. */
export function renameOwnFile(file: string): void {
  if (seen) seen.file = file;
}

export function forgetOwnFile(): void {
  seen = undefined;
}
