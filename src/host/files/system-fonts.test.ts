import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { fontPaths } from './system-fonts';

vi.mock('node:fs/promises', async importOriginal => {
  const real = await importOriginal<typeof import('node:fs/promises')>();
  const readdir = (folder: string, options: object) =>
    folder === '/silent' ? new Promise(() => {}) : real.readdir(folder, options as never);
  return { ...real, readdir };
});

it('finds the fonts of other folders while a drive sleeps', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'fonts-'));
  await writeFile(join(folder, 'a.ttf'), '');
  await writeFile(join(folder, 'a.txt'), '');
  expect(await fontPaths(['/silent', folder], 200)).toEqual([join(folder, 'a.ttf')]);
  await rm(folder, { recursive: true });
});
