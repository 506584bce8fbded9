import { readdirSync } from 'node:fs';
import { expect, it } from 'vitest';
import { combineFiles, countLinesInFile, wrapFile } from './gcode-files';
import { file, text, useTestFolder } from './testing/test-folder';

useTestFolder();

it('keeps a tool change only in the last file, and other codes everywhere', async () => {
  const files = [file('1', 'M6 T1\nM62 P1\nG1 X1'), file('2', 'M6 T2\n')];
  await combineFiles(files, file('out'));
  expect(text(file('out'))).toBe(' T1\nM62 P1\nG1 X1\nM6 T2\n');
});

it('wraps a file and counts its lines', async () => {
  const path = file('a', 'G1 X1\n');
  await wrapFile('head\n', path, 'tail');
  expect(text(path)).toBe('head\nG1 X1\ntail');
  expect(await countLinesInFile(path)).toBe(2);
});

it('leaves the old output alone when an input is missing', async () => {
  const output = file('out', 'old');
  await expect(combineFiles([file('1', 'G1'), file('missing')], output)).rejects.toThrow('ENOENT');
  expect(text(output)).toBe('old');
  expect(readdirSync(file()).sort()).toEqual(['1', 'out']);
});
