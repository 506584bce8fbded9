// Checks each side of the application with only the types that it may use, that its rooms keep their order, and that
// nothing is left which nobody calls, makes the host wait for a disk, works on one system alone or names a style that isn't
// there: `npm run check [core|host|pages|tests|order|unused|waiting|systems|styles]`.
import { spawn } from 'node:child_process';
import { findOneSystem } from './find-one-system.mjs';
import { findUnknownVariables } from './find-unknown-variables.mjs';
import { findWaiting } from './find-waiting.mjs';

/** Done here, in no time. */
const searches = { waiting: findWaiting, systems: findOneSystem, styles: findUnknownVariables };
const all = ['core', 'host', 'pages', 'tests', 'order', 'unused', ...Object.keys(searches)];
const sides = process.argv.length > 2 ? process.argv.slice(2) : all;

const commandOf = side => {
  if (side === 'order') return ['depcruise', 'src', 'extensions', 'simulator', '--config', '.dependency-cruiser.mjs'];
  if (side === 'unused')
    return ['knip', '--production', '--no-progress', '--preprocessor', './scripts/known-names.mjs'];
  const compiler = side === 'core' || side === 'host' ? 'tsc' : 'vue-tsc';
  // What hasn't changed since the last check is taken from there.
  const memory = ['--incremental', '--tsBuildInfoFile', `node_modules/.cache/${side}.tsbuildinfo`];
  return [compiler, '--noEmit', ...memory, '-p', `tsconfig.${side}.json`];
};

const check = side =>
  new Promise(resolve => {
    const child = spawn('npx', commandOf(side), { stdio: 'inherit', shell: process.platform === 'win32' });
    child.on('exit', code => resolve(code === 0));
  });

const results = await Promise.all(sides.map(side => searches[side]?.() ?? check(side)));
process.exit(results.every(Boolean) ? 0 : 1);
