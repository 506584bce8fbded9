// Lets one build at a time write into the folder of built files.
import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { uptime } from 'node:os';
import { join } from 'node:path';
import { dist } from './folders.mjs';

const isRunning = pid => {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return error.code === 'EPERM';
  }
};

const lock = join(dist, '.building');
/** Whoever takes the lock writes its name into it at once, if the disk has room. */
const NAMELESS = 1000;

/** Nothing without a lock. One that is older than the computer's last start is left of a power cut. */
const readLock = () => {
  const status = statSync(lock, { throwIfNoEntry: false });
  if (!status) return undefined;
  const since = status.mtimeMs;
  const isLost = since < Date.now() - uptime() * 1000;
  let owner = 0;
  try {
    owner = Number(readFileSync(lock, 'utf8'));
  } catch {
    // It has just gone, or belongs to somebody else.
  }
  const isHeld = owner ? owner !== process.pid && isRunning(owner) : Date.now() - since < NAMELESS;
  return { since, isLost, isHeld: isHeld && !isLost };
};

/** Resolves when no other build is at work; `waits` hears that one is. */
export const othersEnd = async waits => {
  while (readLock()?.isHeld) {
    waits();
    await new Promise(done => setTimeout(done, 200));
  }
};

/** Nothing can be written into the folder of built files, and nothing there has been touched. */
export class NoPlaceToBuild extends Error {}

export const takeLock = async waits => {
  for (;;) {
    await othersEnd(waits);
    try {
      mkdirSync(dist, { recursive: true });
      rmSync(lock, { force: true });
      writeFileSync(lock, String(process.pid), { flag: 'wx' });
      return;
    } catch (cause) {
      if (cause.code === 'EEXIST') continue;
      throw new NoPlaceToBuild(`Loomwork can’t be built: ${cause.message}`, { cause });
    }
  }
};
export const giveLockBack = () => rmSync(lock, { force: true });

/** When a power cut has ended a build, by its lock. */
export const findPowerCut = () => {
  const left = readLock();
  return left?.isLost ? left.since : undefined;
};
