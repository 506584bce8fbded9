// Checks types, builds, and runs all tests: `npm test [-- unit|end-to-end] [FILE…]`. Installs first what is missing.
import { spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { build } from './build.mjs';
import { root } from './folders.mjs';
import { ensureBrowser, ensureDesktop, ensurePackages } from './prepare.mjs';

const tryRun = (command, args) =>
  spawnSync(command, args, { cwd: root, stdio: 'inherit', shell: process.platform === 'win32' }).status ?? 1;
const run = (command, args) => {
  const status = tryRun(command, args);
  if (status !== 0) process.exit(status);
};

/** What passed only when it was tried again: each is a fault, of the test or of the application. */
const lucky = new Set();

/** The tests that have failed, by their files; none when the run broke off before it could tell. */
const readFailures = report => {
  if (!existsSync(report)) return [];
  const { testResults } = JSON.parse(readFileSync(report, 'utf8'));
  return testResults
    .filter(({ status }) => status !== 'passed')
    .map(({ name, assertionResults }) => {
      const titles = assertionResults.filter(({ status }) => status === 'failed').map(({ fullName }) => fullName);
      return { file: relative(root, name), titles: titles.length ? titles : ['all of it'] };
    });
};

/**
 * On a busy machine an answer may come too late. So in CI the files that failed are run again, one by one; what is
 * broken fails each time.
 */
const runTests = (kind, wanted) => {
  const folder = mkdtempSync(join(tmpdir(), 'loomwork-report-'));
  const report = join(folder, 'tests.json');
  const runOnce = (...files) => {
    const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`];
    rmSync(report, { force: true });
    const status = tryRun('npx', ['vitest', 'run', '--project', kind, ...reporters, ...files]);
    return { status, failures: status === 0 ? [] : readFailures(report) };
  };
  let { status, failures } = runOnce(...wanted);
  for (let tries = process.env.CI ? 2 : 0; tries > 0 && failures.length > 0; tries--) {
    for (const { file, titles } of failures) for (const title of titles) lucky.add(`${file}: ${title}`);
    ({ status, failures } = runOnce('--no-file-parallelism', ...failures.map(({ file }) => file)));
  }
  rmSync(folder, { recursive: true, force: true });
  if (status !== 0) process.exit(status);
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
if (lucky.size) console.log(['', 'These tests needed a second try:', ...lucky].join('\n  '));
