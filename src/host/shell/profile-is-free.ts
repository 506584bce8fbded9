import { readFile, readlink } from 'node:fs/promises';
import { join } from 'node:path';

const PATIENCE = 10_000;

const isRunning = (pid: number) => {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
};

/** The browser that a killed host has left behind takes a moment to end; a new one would give way to it until then. */
export const profileIsFree = async (profile: string): Promise<void> => {
  for (
    const end = performance.now() + PATIENCE;
    performance.now() < end;
    await new Promise(done => setTimeout(done, 50))
  ) {
    // "computer-process"; the system of Windows has no such link, and no need for it.
    const owner = await readlink(join(profile, 'SingletonLock')).catch(() => '');
    const pid = Number(owner.split('-').at(-1));
    if (!pid || !isRunning(pid)) return;
    // After a restart of the computer the number may be another program's.
    const command = await readFile(`/proc/${pid}/cmdline`, 'utf8').catch(() => profile);
    if (!command.includes(profile)) return;
  }
};
