/*
 * Checks the two guards on paths: one keeps relative paths inside the data folder, the other keeps
 * whole folders from deletion.
 */
import { homedir } from 'node:os';
import { dirname } from 'node:path';
import { expect, it } from 'vitest';
import { dataPath, deletable } from './data-paths';
import { emptyFolder } from './folders';
import { file, useTestFolder } from './testing/test-folder';

useTestFolder();

it('lets nobody leave the data folder, or delete it as a whole', async () => {
  expect(dataPath('task/a.txt')).toBe(file('kvx/task/a.txt'));
  expect(() => dataPath('../other')).toThrow('leaves its folder');
  // Besides the empty path and the root, these are the protected folders themselves and folders
  // that contain them.
  for (const path of ['', '/', homedir(), dirname(homedir()), dataPath(''), file()]) {
    expect(() => deletable(path)).toThrow("can't be deleted");
  }
  await expect(emptyFolder(dataPath(''))).rejects.toThrow("can't be deleted");
  expect(deletable(dataPath('task'))).toBe(file('kvx/task'));
});
