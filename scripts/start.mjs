// Opens the application: `npm start [-- SWITCHES] [FILE]`. Installs and builds first what is missing.
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { dist, root } from './folders.mjs';

// The host takes over this process: a second one would only cost time.
Object.assign(process.env, { LOOMWORK_ROOT: root, LOOMWORK_DIST: dist });
const load = program => import(pathToFileURL(join(dist, `host/${program}.js`)).href);

/**
 * The browser needs longest, so it starts before anybody has looked whether packages and built files are there and up to
 * date. If they aren't, it ends again before its window comes.
 */
let beginning = await load('begin')
  .then(({ begin }) => begin())
  // Another instance has taken this start over, and the host says so.
  .then(begun => begun ?? load('main'))
  .catch(() => undefined);
const undo = () => {
  beginning?.undo();
  beginning = undefined;
};

const { ensureBrowser, ensurePackages } = await import('./prepare.mjs');
ensurePackages(undo);
const { build, isBuilt } = await import('./build.mjs');
const { NoPlaceToBuild } = await import('./build-lock.mjs');
await build({
  keepGoing: Boolean(process.env.LOOMWORK_KEEP_GOING),
  begins(part) {
    undo();
    console.log(`Building ${part}…`);
  },
  waits: undo,
}).catch(error => {
  const hasBuilt = error instanceof NoPlaceToBuild && isBuilt();
  console.error(error instanceof NoPlaceToBuild ? error.message : error);
  if (hasBuilt) return console.log('What was built before opens.');
  undo();
  process.exit(1);
});
if (!beginning?.browser) {
  undo();
  await ensureBrowser();
}

console.log('Opening Loomwork…');
await load('main');
