// Checks types, builds, and runs all tests: `npm test [-- unit|end-to-end] [FILE…]`. Installs first what is missing.
import { spawnSync } from 'node:child_process';
import { build, root } from './build.mjs';
import { ensureBrowser, ensurePackages } from './prepare.mjs';

const run = (command, args) => {
  const { status } = spawnSync(command, args, { cwd: root, stdio: 'inherit', shell: process.platform === 'win32' });
  if (status !== 0) process.exit(status ?? 1);
};

const wanted = process.argv.slice(2);
const kinds = ['unit', 'end-to-end'].filter(kind => wanted.includes(kind));
const files = wanted.filter(name => !kinds.includes(name));

ensurePackages();
run(process.execPath, ['scripts/check-types.mjs']);
await build();
await ensureBrowser();
// One kind after the other: unit tests keep all processors busy, and a window that must answer in time can't share them.
for (const kind of kinds.length ? kinds : ['unit', 'end-to-end'])
  run('npx', ['vitest', 'run', '--project', kind, ...(files.length ? ['--passWithNoTests', ...files] : [])]);
