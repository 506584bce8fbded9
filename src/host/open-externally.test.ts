/*
 * Checks what address the system's opener is started with. A shell script named `xdg-open`, first
 * in `PATH`, writes its argument to a file that `openedWith` reads back. A plain link has to
 * arrive unchanged, one with a login as a local address that redirects to it.
 */
import { execFile } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterAll, expect, it, vi } from 'vitest';
import { openLink } from './open-externally';

// The real functions go on working; the spy only lets a single call be made to fail.
vi.mock('node:fs/promises', { spy: true });
const folder = mkdtempSync(join(tmpdir(), 'loomwork-opener-'));
const opened = join(folder, 'opened');
// Written under another name and then moved, so that the file is complete as soon as it exists.
writeFileSync(join(folder, 'xdg-open'), `#!/bin/sh\nprintf %s "$1" > ${opened}.part; mv ${opened}.part ${opened}\n`, {
  mode: 0o755,
});
vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

/** What everybody sees of the program that was started. */
const openedWith = async (address: string) => {
  // Otherwise the wait below would end at once, with the address of the call before.
  rmSync(opened, { force: true });
  openLink(address);
  await vi.waitFor(() => expect(existsSync(opened)).toBe(true), 5000);
  return readFileSync(opened, 'utf8');
};

it.runIf(process.platform === 'linux')('gives a login to the browser of this user alone', async () => {
  const plain = 'https://maker.example/help?l=en';
  expect(await openedWith(plain)).toBe(plain);

  const address = 'https://maker.example/authcb?l=en&ut=4f6&r=https%3A%2F%2Fmaker.example%2Fcredits';
  const seen = await openedWith(address);
  expect(seen).not.toContain('4f6');
  const answer = await fetch(seen, { redirect: 'manual' });
  expect([answer.status, answer.headers.get('location')]).toEqual([302, address]);
  expect((await fetch(new URL('/', seen), { redirect: 'manual' })).status).toBe(403);

  // Only root can start a process as another user, so the last check is left out for everyone
  // else.
  if (process.getuid?.() !== 0) return;
  const ask = `fetch('${seen}', { redirect: 'manual' }).then(({ status }) => console.log(status))`;
  const stranger = await promisify(execFile)(process.execPath, ['-e', ask], { uid: 65_534, cwd: '/', env: {} });
  expect(stranger.stdout.trim()).toBe('403');
});

it.runIf(process.platform === 'linux')('opens the page also where the system doesn’t tell who asks', async () => {
  // Fails the first read alone, the one that decides whether the local redirect is used at all.
  vi.mocked(readFile).mockRejectedValueOnce(new Error('EACCES'));
  const address = 'https://maker.example/authcb?l=en&ut=4f6';
  expect(await openedWith(address)).toBe(address);
});
