/*
 * Runs `ExtUpdater` on real folders below a temporary root, with a simulated service for lists and
 * packages. Each test gets a fresh root holding one built-in package, A, and a list of four
 * entries; the service and the built worker are shared by all of them. `start` plays one start of
 * the application, so calling it again on the same folders shows what survives a restart, a new
 * version or a kill.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { ServiceSimulator } from '../../../simulator/services/server';
import { canMount, LyingDrive } from '../../../tests/helpers/lying-drive';
import { buildProcesses } from '../devices/testing/build-processes';
import { zip } from '../files/archives';
import { type ExtFolders, ExtUpdater } from './ext-updater';

let root: string;
let at: ExtFolders;
let removeWorker: () => void;
const services = new ServiceSimulator();
const write = (path: string, text: string) => {
  mkdirSync(join(root, path, '..'), { recursive: true });
  writeFileSync(join(root, path), text);
};
const read = (path: string) => readFileSync(join(root, path), 'utf8');
/**
 * Makes a new updater each time, so whatever it knows of earlier starts comes from disk.
 */
const start = async (version = '1.0') => {
  const updater = new ExtUpdater(version, at);
  await updater.update();
  return updater;
};

beforeAll(async () => {
  removeWorker = await buildProcesses('file.worker');
  await services.listen();
});
afterAll(async () => {
  removeWorker();
  await services.close();
});
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'loomwork-exts-'));
  const inRoot = (path: string) => join(root, path);
  at = {
    builtInDir: inRoot('app/dist'),
    builtInConfigFile: inRoot('app/ext.json'),
    userDir: inRoot('exts'),
    userConfigFile: inRoot('exts/ext.json'),
    dlDir: inRoot('exts/temp'),
  };
  // The whole string tells one built-in set from another, while the version written to the user's
  // list is only the part before the plus sign, here `1.0.0`.
  write('app/package.json', '{"version":"1.0.0+a"}');
  // A has a built-in package and B has none, so B is the one to download. C is dropped as a
  // development entry, and `../D` because its id would lead out of the folder.
  write('app/ext.json', '[{"extId":"A"},{"extId":"B","contentId":"b"},{"extId":"C","isDev":true},{"extId":"../D"}]');
  write('app/dist/A/package.json', '{"version":"1.2.3"}');
  write('app/dist/A/index.js', 'built in');
});

/** A package as the service or the user brings it. */
const pack = async (name: string, files: Record<string, string>, folder = at.dlDir) => {
  for (const [file, text] of Object.entries(files)) write(`source/${name}/${file}`, text);
  mkdirSync(folder, { recursive: true });
  await zip([{ path: join(root, `source/${name}`), name: '' }], join(folder, `${name}.ext`), 1);
  return readFileSync(join(folder, `${name}.ext`));
};

it('gives each application its own set and keeps it until then', async () => {
  const updater = await start();
  expect([read('exts/A/index.js'), updater.extShouldDownload]).toEqual(['built in', ['B']]);
  // The second id would reach the same `package.json` as a path. It yields `0.0.0` because the id
  // is checked before anything is read.
  const versions = ['A', '../dist/A'].map(id => updater.getBuildInVersionById(id));
  expect(await Promise.all(versions)).toEqual(['1.2.3', '0.0.0']);
  write('exts/A/index.js', 'updated');
  write('exts/Z/index.js', 'fetched');
  // Application version and built-in set are the same as before, so neither the changed A nor the
  // added Z is touched.
  await start();
  expect([read('exts/A/index.js'), read('exts/Z/index.js')]).toEqual(['updated', 'fetched']);
  // Another application version installs the built-in A again and removes Z, which isn't among the
  // built-in folders.
  await start('1.1');
  expect([read('exts/A/index.js'), existsSync(join(root, 'exts/Z'))]).toEqual(['built in', false]);
  write('exts/A/index.js', 'updated');
  // Only the part after the plus sign differs, and the application version stays 1.1. That alone
  // must bring the built-in set back.
  write('app/package.json', '{"version":"1.0.0+b"}');
  await start('1.1');
  expect(read('exts/A/index.js')).toBe('built in');
});

it('installs what waits, leaves out what is no package, and clears up', async () => {
  await pack('B-V2.0.0', { 'package.json': '{}', 'index.js': 'new' });
  // Lacks `index.js`, so its installation fails before a folder D appears.
  await pack('D-V1.0.0', { 'package.json': '{}' });
  // The name before `-V` is `..`, which is refused as an id before the file is opened. The failure
  // is logged and doesn't keep B out.
  write('exts/temp/..-V1.ext', 'no archive');
  const updater = await start();
  expect(read('exts/B/index.js')).toBe('new');
  expect(readdirSync(at.userDir).sort()).toEqual(['A', 'B', 'ext.json']);
  // Without `filePath` the built-in copy is installed.
  await updater.doUpdatedDlExtPkg({ extId: 'A' });
  await expect(updater.doUpdatedDlExtPkg({ extId: '../../app' })).rejects.toThrow('names no device extension');
});

it.runIf(canMount)('leaves the set as it is while its drive is away', async () => {
  const drive = await LyingDrive.plugIn();
  at = { ...at, userDir: drive.folder, userConfigFile: join(drive.folder, 'ext.json') };
  await start();
  writeFileSync(join(drive.folder, 'A/index.js'), 'updated');
  // Not awaited, so that the drive goes away while the update is under way. Whether this one still
  // succeeds is left open.
  const starting = new ExtUpdater('1.0', at).update();
  await drive.feel('away');
  await starting.catch(() => {});
  // A list that can't be reached must not count as a missing one: the update would then copy the
  // built-in set over the changed A.
  await expect(start()).rejects.toThrow('EIO');
  await drive.feel('well');
  await start();
  expect(readFileSync(join(drive.folder, 'A/index.js'), 'utf8')).toBe('updated');
  await drive.pull();
});

it.each([
  ['1.2.2', 'built in'],
  ['1.2.10', 'waited'],
  [undefined, 'waited'],
])('installs a package of version %s that has waited only if it is not older', async (version, expected) => {
  await pack(`A-V${version}`, { 'package.json': JSON.stringify({ version }), 'index.js': 'waited' });
  await start();
  expect(read('exts/A/index.js')).toBe(expected);
});

it('has the old package again after a kill in the middle of an installation', async () => {
  await start();
  // Rebuilds the moment between the two renames: the new folder is half filled, the old one is set
  // aside and A itself is missing. As the list still fits the application, nothing is copied from
  // the built-in set, and A can only come back from `.A.old`.
  write('exts/.A.new/index.js', 'half');
  renameSync(join(root, 'exts/A'), join(root, 'exts/.A.old'));
  await start();
  expect(read('exts/A/index.js')).toBe('built in');
  expect(readdirSync(at.userDir).sort()).toEqual(['A', 'ext.json']);
});

it('has ended when it fails: the next try would meet with what still goes on', async () => {
  // Many files make copying A take a while, and B is a file where a folder is expected, so its
  // copy fails. If packages were copied side by side, A could still be writing to `.A.new` after
  // the update had rejected.
  for (let i = 0; i < 100; i++) write(`app/dist/A/assets/${i}.svg`, '');
  write('app/dist/B', 'no folder');
  await expect(start()).rejects.toThrow();
  expect(readdirSync(at.userDir)).not.toContain('.A.new');
});

it('takes a newer list and a newer package from the service, and nothing that was not announced', async () => {
  const updater = await start();
  const url = `${services.address}/efficacy/v1/package/version/latest`;
  // The empty version makes `checkConfigUpdate` fall back on the version of the user's list,
  // `1.0.0`, so that `1.0.1` below counts as newer.
  const query = { url, version: '', deviceId: null };
  expect(await updater.checkConfigUpdate(query)).toBe(false);
  services.packages.set('extList', { version: '1.0.1', content: '[{"extId":"B","contentId":"b"}]', name: 'list.json' });
  expect(await updater.checkConfigUpdate(query)).toBe(true);
  expect(JSON.parse(read('exts/ext.json'))).toMatchObject({ version: '1.0.1', list: [{ extId: 'B' }] });

  // Built outside the download folder, so that the package can get there only by `downloadExt`.
  const content = await pack('B-V2.0.0', { 'package.json': '{}', 'index.js': 'new' }, join(root, 'made'));
  services.packages.set('b', { version: '2.0.0', content, name: 'B-V2.0.0.ext' });
  // The later `version` overrides the empty one in `query`. The content id `b` is looked up in the
  // list by the id B.
  const { shouldUpdate, data } = await updater.checkExtShouldUpdate({ extId: 'B', ...query, version: '1.0.0' });
  expect(shouldUpdate).toBe(true);
  const [file] = data.contents!;
  await expect(updater.downloadExt({ ...file, md5: '0'.repeat(32) })).rejects.toThrow('downloadExtMd5Error');
  // The name is checked before the download begins, since it becomes part of the path to write to.
  await expect(updater.downloadExt({ ...file, name: '../B.ext' })).rejects.toThrow('文件格式错误');
  expect(existsSync(join(at.dlDir, 'B-V2.0.0.ext'))).toBe(false);
  // Two views ask at once.
  const [filePath, other] = await Promise.all([updater.downloadExt(file), updater.downloadExt({ ...file })]);
  // Running downloads are kept by address, so an equal request in another object joins the first.
  expect(other).toBe(filePath);
  await updater.doUpdatedDlExtPkg({ filePath, extId: 'B' });
  expect(read('exts/B/index.js')).toBe('new');
});
