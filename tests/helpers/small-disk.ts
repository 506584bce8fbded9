import { execFileSync } from 'node:child_process';
import { appendFileSync, mkdtempSync, rmdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const PIECES = [1 << 20, 1 << 12, 1];

/** A disk that can be full. Linux only, as root or below `unshare -Urm`. */
export const smallDisk = (megabytes: number) => {
  const folder = mkdtempSync(join(tmpdir(), 'small-disk-'));
  execFileSync('mount', ['-t', 'tmpfs', '-o', `size=${megabytes}m`, 'small', folder]);
  const filler = join(folder, 'filler');
  let refill: NodeJS.Timeout | undefined;
  /** To the last byte. */
  const fillOnce = () => {
    for (const size of PIECES)
      try {
        for (;;) appendFileSync(filler, Buffer.alloc(size));
      } catch {
        // No more of this size.
      }
  };
  return {
    folder,
    /** It stays full, also when a browser tidies up. */
    fill() {
      fillOnce();
      refill ??= setInterval(fillOnce, 20).unref();
    },
    makeRoom() {
      clearInterval(refill);
      refill = undefined;
      rmSync(filler, { force: true });
    },
    remove() {
      clearInterval(refill);
      execFileSync('umount', ['-l', folder]);
      rmdirSync(folder);
    },
  };
};
