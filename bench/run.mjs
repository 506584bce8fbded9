// Measures what users feel, each beside a reference in the same run: `npm run bench [-- NAME…]`.
import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { basename, join } from 'node:path';

const folder = import.meta.dirname;
const wanted = process.argv.slice(2);
const names = readdirSync(folder)
  .filter(file => file.endsWith('.mjs') && file !== 'run.mjs')
  .map(file => basename(file, '.mjs'))
  .filter(name => wanted.length === 0 || wanted.includes(name));

let failed = false;
for (const name of names) {
  console.log(`\n${name}`);
  failed = spawnSync(process.execPath, [join(folder, `${name}.mjs`)], { stdio: 'inherit' }).status !== 0 || failed;
}
process.exit(failed ? 1 : 0);
