import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { JsonStore } from './json-store';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'store-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

it('keeps values from run to run', () => {
  const file = join(folder, 'deep/config.json');
  const store = new JsonStore(file);
  store.set('a', { b: 1 });
  store.set('c', 2);
  store.delete('c');
  store.flush();
  expect(new JsonStore(file).all()).toEqual({ a: { b: 1 } });
});

it('puts a damaged file aside instead of writing over it', () => {
  const file = join(folder, 'config.json');
  writeFileSync(file, '{"half":');
  const store = new JsonStore(file);
  store.set('new', true);
  store.flush();
  const aside = readdirSync(folder).find(name => name.includes('damaged'));
  expect(readFileSync(join(folder, aside!), 'utf8')).toBe('{"half":');
  expect(new JsonStore(file).get('new')).toBe(true);
});

it('writes later what the disk hasn’t taken, at the latest when the application ends', () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockReturnValue();
  const place = join(folder, 'place');
  const file = join(place, 'config.json');
  writeFileSync(place, '');
  const store = new JsonStore(file);
  store.set('a', 1);
  vi.advanceTimersByTime(1000);
  rmSync(place);
  vi.advanceTimersByTime(10_000);
  expect(new JsonStore(file).all()).toEqual({ a: 1 });

  rmSync(place, { recursive: true });
  writeFileSync(place, '');
  store.set('a', 2);
  vi.advanceTimersByTime(1000);
  rmSync(place);
  store.flush();
  expect(new JsonStore(file).all()).toEqual({ a: 2 });
  vi.useRealTimers();
});
