import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { canMount, LyingDrive } from '../../tests/helpers/lying-drive';
import { JsonStore } from './json-store';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'store-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

it('keeps values from run to run', async () => {
  const file = join(folder, 'deep/config.json');
  const store = new JsonStore(file);
  store.set('a', { b: 1 });
  store.set('c', 2);
  store.delete('c');
  await store.flush();
  expect(new JsonStore(file).all()).toEqual({ a: { b: 1 } });
});

it('puts a damaged file aside instead of writing over it', async () => {
  const file = join(folder, 'config.json');
  writeFileSync(file, '{"half":');
  const store = new JsonStore(file);
  store.set('new', true);
  await store.flush();
  const aside = readdirSync(folder).find(name => name.includes('damaged'));
  expect(readFileSync(join(folder, aside!), 'utf8')).toBe('{"half":');
  expect(new JsonStore(file).get('new')).toBe(true);
});

it('writes nothing over a file that could not be read for a moment', async () => {
  const told = vi.spyOn(console, 'error').mockReturnValue();
  const file = join(folder, 'config.json');
  // Like one that another program has locked, it is there and can't be read.
  mkdirSync(file);
  const store = new JsonStore(file);
  store.set('changed', 'now');
  rmdirSync(file);
  writeFileSync(file, '{"kept":1,"changed":"before"}');
  await store.flush();
  expect(new JsonStore(file).all()).toEqual({ kept: 1, changed: 'now' });
  told.mockRestore();
});

it('writes later what the disk hasn’t taken, at the latest when the application ends', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const failed = vi.spyOn(console, 'error').mockReturnValue();
  const place = join(folder, 'place');
  const file = join(place, 'config.json');
  const written = () => new JsonStore(file).all();
  writeFileSync(place, '');
  const store = new JsonStore(file);
  store.set('a', 1);
  await vi.waitFor(() => expect(failed).toHaveBeenCalledTimes(1));
  rmSync(place);
  vi.advanceTimersByTime(10_000);
  await vi.waitFor(() => expect(written()).toEqual({ a: 1 }));

  rmSync(place, { recursive: true });
  writeFileSync(place, '');
  store.set('a', 2);
  await vi.waitFor(() => expect(failed).toHaveBeenCalledTimes(2));
  rmSync(place);
  await store.flush();
  expect(written()).toEqual({ a: 2 });
  vi.useRealTimers();
});

it.runIf(canMount)('keeps nobody waiting for a slow disk', async () => {
  const drive = await LyingDrive.plugIn();
  const store = new JsonStore(join(drive.folder, 'config.json'));
  await drive.feel(300);
  let longest = 0;
  let last = performance.now();
  const timer = setInterval(() => {
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
  }, 10);
  store.set('a', 1);
  await store.flush();
  clearInterval(timer);
  expect((await drive.files()).has('config.json')).toBe(true);
  await drive.pull();
  expect(longest).toBeLessThan(1000);
});
