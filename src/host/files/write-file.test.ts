import { readdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, it } from 'vitest';
import { canMount, LyingDrive } from '../../../tests/helpers/lying-drive';
import { file, text, useTestFolder } from './testing/test-folder';
import { write } from './write-file';

useTestFolder();

it('makes the folder, replaces as a whole, and adds where asked', async () => {
  const path = file('new/folder/a.txt');
  await write(path, 'one');
  await write(path, new TextEncoder().encode('two'));
  await write(path, ' three', { flag: 'a' });
  expect(text(path)).toBe('two three');
  expect(readdirSync(dirname(path))).toEqual(['a.txt']);
});

it.runIf(canMount)('waits for whoever keeps a file for a moment', async () => {
  const drive = await LyingDrive.plugIn();
  const path = join(drive.folder, 'a.txt');
  await drive.put({ 'a.txt': 'old' });
  await drive.feel('locked');
  const writing = write(path, 'new');
  await new Promise(done => setTimeout(done, 200));
  expect(text(path)).toBe('old');
  await drive.feel('well');
  await writing;
  expect(text(path)).toBe('new');
  await drive.pull();
});
