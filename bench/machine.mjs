// A job line by line, and a large file, to a simulated machine on a serial port.
import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { build } from 'esbuild';

const root = resolve(import.meta.dirname, '..');
const cache = join(root, 'node_modules/.cache');
mkdirSync(cache, { recursive: true });
/**
 * The bundles lie below node_modules, so that Node still finds the packages left external when it
 * looks upwards from there.
 */
const folder = mkdtempSync(join(cache, 'bench-'));
try {
  await build({
    absWorkingDir: root,
    alias: { '@': './src' },
    bundle: true,
    entryPoints: ['bench/machine/machine.ts', 'bench/machine/jobs.ts'],
    outdir: folder,
    platform: 'node',
    format: 'esm',
    external: ['serialport', 'usb', 'sharp'],
    banner: { js: "import { createRequire } from 'node:module'; const require = createRequire(import.meta.url);" },
  });
  // The path of the machine's bundle goes first, so a size given on the command line arrives as
  // the second argument of jobs.js.
  const { status } = spawnSync(
    process.execPath,
    [join(folder, 'jobs.js'), join(folder, 'machine.js'), ...process.argv.slice(2)],
    {
      stdio: 'inherit',
    },
  );
  // The status is null when a signal ended the child, which counts as a failure.
  process.exitCode = status ?? 1;
} finally {
  rmSync(folder, { recursive: true, force: true });
}
