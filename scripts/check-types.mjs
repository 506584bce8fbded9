// Checks each side of the application with only the types that it may use, and that its rooms keep their order:
// `npm run check [core|host|pages|tests|order]`.
import { spawn } from 'node:child_process';

const sides = process.argv.length > 2 ? process.argv.slice(2) : ['core', 'host', 'pages', 'tests', 'order'];

const commandOf = side => {
  if (side === 'order') return ['depcruise', 'src', '--config', '.dependency-cruiser.mjs'];
  return [side === 'core' || side === 'host' ? 'tsc' : 'vue-tsc', '--noEmit', '-p', `tsconfig.${side}.json`];
};

const check = side =>
  new Promise(resolve => {
    const child = spawn('npx', commandOf(side), { stdio: 'inherit', shell: process.platform === 'win32' });
    child.on('exit', code => resolve(code === 0));
  });

const results = await Promise.all(sides.map(check));
process.exit(results.every(Boolean) ? 0 : 1);
