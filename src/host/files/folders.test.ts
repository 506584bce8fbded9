import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterEach, expect, it, vi } from 'vitest';
import { listDeep } from './folders';

const KEPT = '.Trashes';

vi.mock('node:fs/promises', async original => {
  const real = await original<typeof import('node:fs/promises')>();
  // An administrator, who may run the tests, is refused nothing.
  const readdir = (path: string, options: object) =>
    basename(path) === KEPT
      ? Promise.reject(Object.assign(new Error('permission denied'), { code: 'EACCES' }))
      : real.readdir(path, options);
  return { ...real, readdir };
});

const stick = mkdtempSync(join(tmpdir(), 'stick-'));
afterEach(() => rmSync(stick, { recursive: true }));

it('lists a stick in spite of the folders that the system keeps to itself', async () => {
  for (const folder of [KEPT, 'pictures']) mkdirSync(join(stick, folder));
  writeFileSync(join(stick, 'list.xlsx'), '');
  writeFileSync(join(stick, 'pictures/a.png'), '');
  const files = (await listDeep(stick)).map(({ file }) => file);
  expect(files.sort()).toEqual(['a.png', 'list.xlsx']);
  await expect(listDeep(join(stick, KEPT))).rejects.toThrow('permission denied');
});
