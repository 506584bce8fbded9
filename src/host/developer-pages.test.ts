/*
 * Checks which places `DeveloperPages` accepts from its configuration files and when it asks the
 * user about them. Each test has a fresh folder for the two files, a store in memory and a stubbed
 * consent whose calls can be counted. Passing one instance's store to the next stands for a
 * restart of the application.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { DeveloperPages } from './developer-pages';

let folder: string;
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'loomwork-pages-'))));
afterEach(() => rmSync(folder, { recursive: true }));

const begin = (kept = new Map<string, unknown>(), answer = true) => {
  const agrees = vi.fn(async (_: string) => answer);
  const store = {
    get: (key: string) => kept.get(key) as any,
    set: (key: string, value: unknown) => void kept.set(key, value),
  };
  return {
    agrees,
    kept,
    pages: new DeveloperPages(store, agrees, [join(folder, 'kvx.json'), join(folder, '.kvx.json')]),
  };
};
const name = (kvxPcLocalPath: string, file = '.kvx.json') =>
  writeFileSync(join(folder, file), JSON.stringify({ kvxPcLocalPath }));

it('loads no pages that a stranger’s file names, unless the user agrees to them', async () => {
  const { pages, agrees } = begin(undefined, false);
  expect(await pages.place()).toBeUndefined();
  name('https://pages.example');
  // Two calls at the same time share one question, as the recorded calls show.
  expect(await Promise.all([pages.place(), pages.place()])).toEqual([undefined, undefined]);
  expect(agrees.mock.calls).toEqual([['https://pages.example']]);
  name('http://pages.example');
  expect(await pages.place()).toBeUndefined();
  // Still the one call from before: plain http to a foreign host is turned down without asking.
  expect(agrees).toHaveBeenCalledOnce();
  expect(pages.areShown).toBe(false);
});

it('asks again only about another place', async () => {
  name(folder);
  const { pages, kept } = begin();
  expect(await pages.place()).toBe(folder);
  expect(pages.areShown).toBe(true);
  const next = begin(kept);
  expect(await next.pages.place()).toBe(folder);
  // The consent was kept in the store, so the new instance need not ask about the same folder.
  expect(next.agrees).not.toHaveBeenCalled();
  name('https://pages.example');
  expect(await next.pages.place()).toBe('https://pages.example');
  expect(next.agrees).toHaveBeenCalledOnce();
});

it('prefers the file that lies beside the application', async () => {
  const { pages } = begin();
  expect(await pages.write({ type: 1, input: '' })).toBe(true);
  expect(await pages.place()).toBe('http://localhost:3000');
  // Writes `.kvx.json`, the second of the two paths, whose place then wins over the one written
  // before.
  name(folder);
  expect(await pages.place()).toBe(folder);
});

it.skipIf(process.platform === 'win32')('waits for no desktop that sleeps, with one thread at most', async () => {
  const file = join(folder, 'kvx.json');
  // Opening a named pipe to read blocks until somebody writes to it, like a file on a desktop that
  // doesn't answer.
  execFileSync('mkfifo', [file]);
  const { pages } = begin();
  for (let round = 0; round < 8; round++) expect(await pages.place()).toBeUndefined();
  // Node's file calls share four threads by default. Had each of the eight rounds left one
  // blocked, this call would never get its turn.
  expect((await stat(folder)).isDirectory()).toBe(true);
  // It wakes up.
  await writeFile(file, '{}');
});
