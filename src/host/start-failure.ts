import { chmodSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { isSilence } from '@/protocol/silent-drives';
import { paths } from './paths';

const reasons: Record<string, string> = {
  ENOSPC: 'the disk is full',
  EDQUOT: 'your share of the disk is full',
  EROFS: 'it can only be read',
  EACCES: 'you may not write there',
  EPERM: 'you may not write there',
  ENOENT: 'the folder can’t be made',
  ENOTDIR: 'there is a file in its place',
};

/** What the user is told when Loomwork can't start; where the folder of its data is the reason, this is named. */
export const describeStartFailure = (error: unknown): string => {
  const { code = '', message = String(error) } = error as NodeJS.ErrnoException;
  const reason = reasons[code] ?? (isSilence(error) ? 'the drive doesn’t answer' : undefined);
  return reason ? `Loomwork keeps its data in ${paths.appData}, but ${reason}.` : message;
};

/** What is drawn and made here concerns no other user of this computer, whatever their rights in the user's folder. */
const keepPrivate = (folder: string) => {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  try {
    chmodSync(folder, 0o700);
  } catch {
    // It belongs to another user, who decides.
  }
};

const tryToKeepData = (): unknown => {
  const trial = join(paths.userData, `.trial-${process.pid}`);
  try {
    for (const folder of [paths.userData, paths.data]) keepPrivate(folder);
    writeFileSync(trial, Buffer.alloc(4096));
    return undefined;
  } catch (error) {
    return error;
  } finally {
    try {
      rmSync(trial, { force: true });
    } catch {
      // Nothing was written, then.
    }
  }
};

const PATIENCE = 5000;

/**
 * The error of whoever would write into the folder that holds the settings; nothing when all is well. A network drive may
 * be away for a moment.
 */
export const findStartFailure = async (): Promise<unknown> => {
  for (const end = performance.now() + PATIENCE; ; await pause(100)) {
    const failure = tryToKeepData();
    if (!isSilence(failure) || performance.now() > end) return failure;
  }
};
