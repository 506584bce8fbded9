/*
 * Runs `ExtensionPackages` on real folders below a temporary root that is made anew for each test,
 * with one built-in package, A. New instances on the same folders stand for later starts of the
 * application. The tests cover when the built-in set replaces the user's copy, and which waiting
 * packages get installed.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, it } from 'vitest';
import { zip } from '../files/archives';
import { ExtensionPackages, type ExtensionFolders } from './extension-packages';

let root: string;
let at: ExtensionFolders;
const write = (path: string, text: string) => {
  mkdirSync(join(root, path, '..'), { recursive: true });
  writeFileSync(join(root, path), text);
};
const read = (path: string) => readFileSync(join(root, path), 'utf8');

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'loomwork-exts-'));
  const inRoot = (path: string) => join(root, path);
  at = {
    ...{ builtIn: inRoot('app/dist'), builtInList: inRoot('app/ext.json') },
    ...{ user: inRoot('exts'), userList: inRoot('exts/ext.json'), waiting: inRoot('exts/temp') },
  };
  write('app/package.json', '{"version":"1"}');
  // B is listed without a package and so counts as missing. C is left out of the list as a
  // development entry.
  write('app/ext.json', '[{"extId":"A"},{"extId":"B"},{"extId":"C","isDev":true}]');
  write('app/dist/A/package.json', '{"version":"1.2.3"}');
  write('app/dist/A/index.js', 'built in');
});

/** A package as the service or the user brings it. */
const pack = async (name: string, files: Record<string, string>) => {
  for (const [file, text] of Object.entries(files)) write(`source/${name}/${file}`, text);
  mkdirSync(at.waiting, { recursive: true });
  await zip([{ path: join(root, `source/${name}`), name: '' }], join(at.waiting, `${name}.ext`), 1);
};

it('gives each application version its own set and keeps it until then', async () => {
  const packages = new ExtensionPackages('1.0', at);
  await packages.update();
  expect([read('exts/A/index.js'), packages.missing]).toEqual(['built in', ['B']]);
  // The path `../dist/A` does lead to the package, but it is no plain id and gives `0.0.0`.
  expect([await packages.builtInVersion('A'), await packages.builtInVersion('../dist/A')]).toEqual(['1.2.3', '0.0.0']);
  write('exts/A/index.js', 'updated');
  // A new instance has to find the version in the list on disk; as it is the same, the changed
  // file stays.
  await new ExtensionPackages('1.0', at).update();
  expect(read('exts/A/index.js')).toBe('updated');
  await new ExtensionPackages('1.1', at).update();
  expect(read('exts/A/index.js')).toBe('built in');
});

it('installs what waits, leaves out what is no package, and clears up', async () => {
  await pack('B-V2.0.0', { 'package.json': '{}', 'index.js': 'new' });
  // Without `index.js` it is only warned about and not copied, so no folder D appears.
  await pack('D-V1.0.0', { 'package.json': '{}' });
  // Yields the id `..`, which is refused before unpacking. The file still goes when `update`
  // removes the whole waiting folder.
  write('exts/temp/..-V1.ext', 'no archive');
  const packages = new ExtensionPackages('1.0', at);
  await packages.update();
  expect(read('exts/B/index.js')).toBe('new');
  expect(readdirSync(at.user).sort()).toEqual(['A', 'B', 'ext.json']);
  await packages.install({ extId: 'A' });
  await expect(packages.install({ extId: '../../app' })).rejects.toThrow('names no device extension');
});
