// Opens the application: `npm start [-- SWITCHES] [FILE]`. Installs and builds first what is missing.
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build, dist, root } from './build.mjs';
import { ensureBrowser, ensurePackages } from './prepare.mjs';

ensurePackages();
await build({
  keepGoing: Boolean(process.env.LOOMWORK_KEEP_GOING),
  begins: part => console.log(`Building ${part}…`),
});
await ensureBrowser();

console.log('Opening Loomwork…');
// The host takes over this process: a second one would only cost time.
Object.assign(process.env, { LOOMWORK_ROOT: root, LOOMWORK_DIST: dist });
await import(pathToFileURL(join(dist, 'host/main.js')).href);
