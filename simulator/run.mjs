// Runs a program of this folder that is written in TypeScript.
import { mkdirSync, rmSync } from 'node:fs';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { build } from 'esbuild';

const root = fileURLToPath(new URL('..', import.meta.url));
// Where the packages that it uses are found.
const folder = `${root}/node_modules/.cache/simulator`;

export const run = async entry => {
  const outfile = `${folder}/${process.pid}.mjs`;
  mkdirSync(folder, { recursive: true });
  try {
    await build({
      absWorkingDir: root,
      alias: { '@': './src' },
      entryPoints: [fileURLToPath(entry)],
      outfile,
      bundle: true,
      packages: 'external',
      platform: 'node',
      format: 'esm',
      logLevel: 'warning',
    });
    await import(pathToFileURL(outfile).href);
  } finally {
    rmSync(outfile, { force: true });
  }
};
