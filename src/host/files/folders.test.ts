import { chmodSync, lstatSync, statSync, symlinkSync } from 'node:fs';
import { basename } from 'node:path';
import { expect, it, vi } from 'vitest';
import { copy, listDeep } from './folders';
import { file, text, useTestFolder } from './testing/test-folder';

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

useTestFolder();

it('lists a stick in spite of the folders that the system keeps to itself', async () => {
  for (const name of ['list.xlsx', 'pictures/a.png', `${KEPT}/deleted`]) file(name, '');
  const files = (await listDeep(file())).map(found => found.file);
  expect(files.sort()).toEqual(['a.png', 'list.xlsx']);
  await expect(listDeep(file(KEPT))).rejects.toThrow('permission denied');
});

it('copies over the file that a link names, which stays as private as it was', async () => {
  const [from, own, link] = [file('new', 'new'), file('own', 'old'), file('link')];
  chmodSync(own, 0o600);
  symlinkSync(own, link);
  await copy(from, link);
  expect([text(own), lstatSync(link).isSymbolicLink(), statSync(own).mode & 0o777]).toEqual(['new', true, 0o600]);
});
