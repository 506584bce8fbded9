import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Whatever a run leaves in the folder for temporary files goes with it. */
export default (): (() => void) => {
  const folder = mkdtempSync(join(tmpdir(), 'loomwork-tests-'));
  process.env.TMPDIR = folder;
  return () => rmSync(folder, { recursive: true, force: true });
};
