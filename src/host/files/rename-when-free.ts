import { rename } from 'node:fs/promises';
import { setTimeout as pause } from 'node:timers/promises';

const PATIENCE = 5000;
const PAUSE = 50;

/** How systems say that another program has a file. Windows says the same of one that nobody may change. */
const LOCKED = new Set(process.platform === 'win32' ? ['EBUSY', 'EPERM', 'EACCES'] : ['EBUSY']);

/**
 * Gives a file or folder its name. A virus scanner looks at whatever was just written, and keeps it for a moment. What
 * `check` finds wrong right before the file is replaced, keeps it from that.
 */
export const renameWhenFree = async (from: string, to: string, check?: () => Promise<void>): Promise<void> => {
  for (const end = performance.now() + PATIENCE; ; await pause(PAUSE)) {
    await check?.();
    try {
      return await rename(from, to);
    } catch (error) {
      if (!LOCKED.has((error as NodeJS.ErrnoException).code ?? '')) throw error;
      // Its folder has taken the new content, so it isn't protected: it is in use.
      if (performance.now() > end) throw Object.assign(error as Error, { code: 'EBUSY' });
    }
  }
};
