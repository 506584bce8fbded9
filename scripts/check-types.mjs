// Checks each side of the application with only the types that it may use: `npm run check [core|host|pages|tests]`.
import { spawn } from 'node:child_process';

const sides = process.argv.length > 2 ? process.argv.slice(2) : ['core', 'host', 'pages', 'tests'];

const check = side =>
  new Promise(resolve => {
    const compiler = side === 'core' || side === 'host' ? 'tsc' : 'vue-tsc';
    const child = spawn('npx', [compiler, '--noEmit', '-p', `tsconfig.${side}.json`], { stdio: 'inherit' });
    child.on('exit', code => resolve(code === 0));
  });

const results = await Promise.all(sides.map(check));
process.exit(results.every(Boolean) ? 0 : 1);
