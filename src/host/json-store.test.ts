import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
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
