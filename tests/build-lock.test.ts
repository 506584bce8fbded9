/*
 * Runs the real build script against a temporary output folder in which everything counts as
 * built, and removes single stamps to make work for it. The tests check that a lock left by a dead
 * build doesn't block the next one, and that write access is needed only when something is
 * missing.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';

const PARTS = ['node', 'pages', 'extensions', 'garments', 'languages', 'shapes'];
/**
 * A build that kept waiting for an abandoned lock would exceed this limit and make run throw.
 */
const SOON = 20_000;

let dist: string;
const stampOf = (part: string) => join(dist, `.built-${part}`);

/** As if all had been built, after every change of the source. */
beforeEach(() => {
  dist = mkdtempSync(join(tmpdir(), 'loomwork-dist-'));
  for (const part of PARTS) writeFileSync(stampOf(part), '9e99');
});
afterEach(() => rmSync(dist, { recursive: true, force: true }));

const BUILD = [process.execPath, 'scripts/build.mjs'];
/**
 * With piped output, the error that execFileSync throws contains what the build wrote to stderr.
 */
const run = ([program, ...args]: string[]) =>
  execFileSync(program, args, { env: { ...process.env, LOOMWORK_DIST: dist }, timeout: SOON, stdio: 'pipe' });

/** What a build leaves that couldn't end, by its lock's content and time. */
const ends: Record<string, [string, Date]> = {
  'the disk was full': ['', new Date(Date.now() - 60_000)],
  'it was killed': [String(2 ** 22 + 1), new Date()],
  // The first process of all runs again.
  'the power has failed': ['1', new Date(1e12)],
};

it.each(Object.entries(ends))('builds what is missing after a build in which %s', (_, [owner, time]) => {
  const lock = join(dist, '.building');
  writeFileSync(lock, owner);
  // Set after writing, which would renew the time.
  utimesSync(lock, time, time);
  for (const part of PARTS) utimesSync(stampOf(part), 1, 1);
  rmSync(stampOf('languages'));
  run(BUILD);
  expect(Number(readFileSync(stampOf('languages'), 'utf8'))).toBeGreaterThan(0);
  expect(existsSync(lock)).toBe(false);
});

it.skipIf(process.platform !== 'linux')('needs no right to write where all is built, and names what it lacks', () => {
  const mount = 'mount --bind "$LOOMWORK_DIST" "$LOOMWORK_DIST" && mount -o remount,bind,ro "$LOOMWORK_DIST"';
  const buildWithoutRight = () => run(['unshare', '-Urm', 'sh', '-c', `${mount} && exec "$@"`, 'sh', ...BUILD]);
  // With nothing to build, even a lock that can't be removed mustn't matter.
  writeFileSync(join(dist, '.building'), '');
  buildWithoutRight();
  rmSync(stampOf('languages'));
  expect(buildWithoutRight).toThrow('read-only file system');
});
