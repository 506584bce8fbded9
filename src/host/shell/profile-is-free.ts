import { open, readFile, readlink, rm, utimes, writeFile } from 'node:fs/promises';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';

const PATIENCE = 10_000;

/** A running Loomwork touches this file again and again: its process can't be seen from another computer. */
const SIGN = 'in-use';
const SIGN_PERIOD = 3000;
/** A network drive shows a change a moment later. */
const SIGN_PATIENCE = 7000;

const isRunning = (pid: number) => {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
};

/** Whether a browser with this profile runs on this computer. */
const isOurs = async (pid: number, profile: string): Promise<boolean> => {
  if (!isRunning(pid)) return false;
  // After a restart of the computer the number may be another program's. Only Linux tells it here.
  if (process.platform !== 'linux') return true;
  const command = await readFile(`/proc/${pid}/cmdline`, 'utf8').catch(() => profile);
  return command.includes(profile);
};

/** As it is now: only who opens a file on a network drive learns that. */
const lastSign = async (profile: string): Promise<number> => {
  const file = await open(join(profile, SIGN)).catch(() => undefined);
  try {
    return (await file?.stat())?.mtimeMs ?? 0;
  } finally {
    await file?.close();
  }
};

const showsLife = async (profile: string, patience: number): Promise<boolean> => {
  const before = await lastSign(profile);
  if (!before) return false;
  for (const end = performance.now() + patience; performance.now() < end; await pause(patience / 20))
    if ((await lastSign(profile)) !== before) return true;
  return false;
};

/** One sign after the other: a drive that sleeps keeps no more than one thread. */
export const showLife = async (profile: string, period = SIGN_PERIOD): Promise<void> => {
  const file = join(profile, SIGN);
  for (; ; await pause(period, undefined, { ref: false })) {
    const now = new Date();
    await utimes(file, now, now).catch(() => writeFile(file, '').catch(() => {}));
  }
};

/**
 * The browser that a killed host has left behind takes a moment to end; a new one would give way to it until then. And it
 * would refuse a profile that another computer has locked: that one may have lost its power, have another name by now, or
 * be the one that the folder was copied from. Fails when somebody works there.
 */
export const profileIsFree = async (profile: string, signPatience = SIGN_PATIENCE): Promise<void> => {
  const lock = join(profile, 'SingletonLock');
  for (const end = performance.now() + PATIENCE; performance.now() < end; await pause(50)) {
    // "computer-process"; the system of Windows has no such link, and no need for it.
    const owner = await readlink(lock).catch(() => '');
    const [, computer, pid] = /^(.*)-(\d+)$/.exec(owner) ?? [];
    if (!pid) return;
    if (await isOurs(Number(pid), profile)) continue;
    if (computer === hostname()) return;
    if (await showsLife(profile, signPatience))
      throw new Error(`Loomwork runs with the same data on the computer “${computer}”. Please end it there first.`);
    await rm(lock, { force: true });
    return;
  }
};
