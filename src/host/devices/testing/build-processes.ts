import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { build } from 'esbuild';

const root = resolve(import.meta.dirname, '../../../..');

type Name = 'discover' | 'discovery' | 'socket' | 'usb-detect' | 'file.worker' | 'files' | 'dead-network';
const folders: Partial<Record<Name, string>> = {
  'file.worker': 'files/workers',
  files: 'files',
  'dead-network': 'devices/testing',
};
const sourceOf = (name: Name) => `src/host/${folders[name] ?? 'devices/processes'}/${name}.ts`;

/** Builds the host's other programs for a test, below the packages that they use. Gives the function that removes them. */
export const buildProcesses = async (...names: Name[]) => {
  const cache = join(root, 'node_modules/.cache');
  mkdirSync(cache, { recursive: true });
  const outdir = mkdtempSync(join(cache, 'devices-'));
  await build({
    absWorkingDir: root,
    bundle: true,
    alias: { '@': './src' },
    entryPoints: Object.fromEntries(names.map(name => [name, sourceOf(name)])),
    outdir,
    platform: 'node',
    format: 'esm',
    external: ['serialport', 'usb', 'sharp', 'svgo'],
    banner: {
      js: "import { createRequire as requireOf } from 'node:module'; const require = requireOf(import.meta.url);",
    },
  });
  process.env.LOOMWORK_HOST_SCRIPTS = outdir;
  return () => rmSync(outdir, { recursive: true, force: true });
};
