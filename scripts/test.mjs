// Checks types, builds, and runs all tests: `npm test [-- unit|end-to-end] [FILE…]`. Installs first what is missing.
import { spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, relative } from 'node:path';
import { build, root } from './build.mjs';
import { ensureBrowser, ensureDesktop, ensurePackages } from './prepare.mjs';

const tryRun = (command, args) =>
  spawnSync(command, args, { cwd: root, stdio: 'inherit', shell: process.platform === 'win32' }).status ?? 1;
const run = (command, args) => {
  const status = tryRun(command, args);
  if (status !== 0) process.exit(status);
};

/** What passed only when it was tried again: each is a fault, of the test or of the application. */
const lucky = [];

/**
 * On a busy machine an answer may come too late. So in CI the files that failed are run again, one by one; what is
 * broken fails each time.
 */
const runTests = (kind, wanted) => {
  const report = join(mkdtempSync(join(tmpdir(), 'loomwork-report-')), 'tests.json');
  let status = 1;
  const failed = new Set();
  for (let tries = process.env.CI ? 3 : 1, files = wanted, alone = []; tries > 0 && status !== 0; tries--) {
    const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`];
    rmSync(report, { force: true });
    status = tryRun('npx', ['vitest', 'run', '--project', kind, ...reporters, ...alone, ...files]);
    if (!existsSync(report)) break;
    const { testResults } = JSON.parse(readFileSync(report, 'utf8'));
    files = testResults.filter(file => file.status !== 'passed').map(({ name }) => relative(root, name));
    for (const { name, assertionResults } of testResults.filter(file => file.status !== 'passed')) {
      const titles = assertionResults.filter(test => test.status === 'failed').map(({ fullName }) => fullName);
      for (const title of titles.length ? titles : ['all of it']) failed.add(`${relative(root, name)}: ${title}`);
    }
    if (files.length === 0) break;
    alone = ['--no-file-parallelism'];
  }
  rmSync(dirname(report), { recursive: true, force: true });
  if (status !== 0) process.exit(status);
  lucky.push(...failed);
};

const wanted = process.argv.slice(2);
const kinds = ['unit', 'end-to-end'].filter(kind => wanted.includes(kind));
const files = wanted.filter(name => !kinds.includes(name));

ensurePackages();
run(process.execPath, ['scripts/check-types.mjs']);
await build();
await ensureBrowser();
ensureDesktop();
// One kind after the other: unit tests keep all processors busy, and a window that must answer in time can't share them.
for (const kind of kinds.length ? kinds : ['unit', 'end-to-end'])
  runTests(kind, files.length ? ['--passWithNoTests', ...files] : []);
if (lucky.length) console.log(['', 'These tests needed a second try:', ...lucky].join('\n  '));
