import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { writePictureText } from './picture-text';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'loomwork-picture-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

const bytes = Buffer.from(Array.from({ length: 1000 }, (_, i) => i % 256));

async function* arrive(lengths: number[], isWhole = true) {
  let start = 0;
  for (const length of lengths) yield bytes.subarray(start, (start += length));
  if (!isWhole) throw new Error('aborted');
}

it('writes a picture’s data address, however its bytes arrive', async () => {
  const file = join(folder, 'project/photo.akvx');
  for (const lengths of [[1000], [1, 1, 1, 997], [500, 2, 498], [0, 4, 996]]) {
    await writePictureText(file, 'image/jpeg', arrive(lengths));
    expect(JSON.parse(readFileSync(file, 'utf8'))).toBe(`data:image/jpeg;base64,${bytes.toString('base64')}`);
  }
});

it('leaves nothing of a picture that didn’t arrive as a whole, or of anything else', async () => {
  const file = join(folder, 'photo.akvx');
  await expect(writePictureText(file, 'image/jpeg', arrive([500], false))).rejects.toThrow('aborted');
  await expect(writePictureText(file, 'text/html"', arrive([500]))).rejects.toThrow('no type of picture');
  expect(readdirSync(folder)).toEqual([]);
});
