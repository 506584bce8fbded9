import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { buildProcesses } from '../testing/build-processes';

/** A network of its own, which nobody else has and which may break down. */
const inOwnNetwork = (...command: string[]) => execFileSync('unshare', ['-n', ...command], { encoding: 'utf8' });
const canBreakNetwork = (() => {
  try {
    return inOwnNetwork('ip', 'link', 'set', 'lo', 'up') === '';
  } catch {
    return false;
  }
})();

it.runIf(canBreakNetwork)(
  'takes back what was said into a dead network: it would light the beam minutes later',
  async () => {
    const removeProgram = await buildProcesses('dead-network');
    try {
      const program = join(process.env.LOOMWORK_HOST_SCRIPTS!, 'dead-network.js');
      expect(JSON.parse(inOwnNetwork(process.execPath, program))).toEqual(['pause']);
    } finally {
      removeProgram();
    }
  },
  30_000,
);
