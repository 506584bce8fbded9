// Opens the application: `npm start [-- SWITCHES] [FILE]`. Installs and builds first what is missing.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { build, dist, root } from './build.mjs';
import { ensureBrowser, ensurePackages } from './prepare.mjs';

ensurePackages();
await build({ keepGoing: Boolean(process.env.LOOMWORK_KEEP_GOING) });
await ensureBrowser();

const child = spawn(process.execPath, ['--enable-source-maps', join(dist, 'host/main.js'), ...process.argv.slice(2)], {
  stdio: 'inherit',
  env: { ...process.env, LOOMWORK_ROOT: root, LOOMWORK_DIST: dist },
});
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal));
child.on('exit', (code, signal) => process.exit(code ?? (signal ? 1 : 0)));
