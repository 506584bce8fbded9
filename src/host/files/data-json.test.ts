/*
 * Checks that a written record comes back, and that broken JSON, a folder and a missing file each
 * give an empty record.
 */
import { expect, it } from 'vitest';
import { readJSON, writeJSON } from './data-json';
import { file, useTestFolder } from './testing/test-folder';

useTestFolder();

it('reads JSON, or an empty record where there is none', () => {
  writeJSON('a/b.json', { x: 1 });
  file('kvx/bad.json', '{');
  expect(['a/b.json', 'bad.json', 'a', 'missing.json'].map(readJSON)).toEqual([{ x: 1 }, {}, {}, {}]);
});
