import { existsSync, mkdirSync, mkdtempSync, readdirSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, it, vi } from 'vitest';
import { packTar, unpackTar, unzip, zip } from './archives';

for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();

let folder: string;
const at = (name: string) => join(folder, name);
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'loomwork-archives-'));
  mkdirSync(at('in'));
  for (const name of ['a', 'b']) writeFileSync(at(`in/${name}`), name.repeat(5000));
});

it('leaves an archive out of itself', async () => {
  await zip([{ path: at('in') }], at('in/all.zip'), 4);
  expect(readdirSync(await unzip(at('in/all.zip')))).toEqual(['a', 'b']);
});

it('never empties the folder that holds the archive', async () => {
  await zip([{ path: at('in/a') }], at('in/in.zip'), 4);
  await expect(unzip(at('in/in.zip'), folder)).rejects.toThrow('would replace');
  expect(existsSync(at('in/in.zip'))).toBe(true);
});

it('fails when an entry can’t be written or is cut off', async () => {
  await packTar(['a', 'b'], at('in'), at('all.tar'));
  mkdirSync(at('blocked/a/other'), { recursive: true });
  await expect(unpackTar(at('all.tar'), at('blocked'))).rejects.toThrow('ENOTEMPTY');
  truncateSync(at('all.tar'), 2000);
  await expect(unpackTar(at('all.tar'), at('out'))).rejects.toThrow('Truncated');
});
