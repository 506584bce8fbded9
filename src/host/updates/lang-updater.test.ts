import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, it } from 'vitest';
import { zip } from '../files/archives';
import { type LangFolders, LangUpdater } from './lang-updater';

let root: string;
let at: LangFolders;
const write = (path: string, content: object | string) => {
  mkdirSync(join(root, path, '..'), { recursive: true });
  writeFileSync(join(root, path), typeof content === 'string' ? content : JSON.stringify(content));
};
const installed = () => JSON.parse(readFileSync(at.userConfigFile, 'utf8')) as object;
const pack = async (name: string, version: string, text: string) => {
  write(`source/${name}/package.json`, { version });
  write(`source/${name}/langs/de.json`, { text });
  mkdirSync(at.dlDir, { recursive: true });
  await zip([{ path: join(root, `source/${name}`), name: '' }], join(at.dlDir, `${name}.l10n`), 1);
};

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'loomwork-l10n-'));
  const inRoot = (path: string) => join(root, path);
  at = {
    builtInDir: inRoot('app/dist'),
    builtInConfigFile: inRoot('app/package.json'),
    userDir: inRoot('l10n'),
    userConfigFile: inRoot('l10n/package.json'),
    dlDir: inRoot('l10n/temp'),
  };
  write('app/package.json', { version: '2.4.0', build: 'a' });
});

it.each([
  ['nothing', undefined, 'a'],
  ['an older set', { version: '2.3.9', build: 'x' }, 'a'],
  ['an earlier build of the set', { version: '2.4.0', build: 'x' }, 'a'],
  ['an older pack', { version: '2.3.9' }, 'a'],
  ['a pack of the same age', { version: '2.4.0' }, undefined],
  ['a newer pack', { version: '2.5.0' }, undefined],
])('brings its languages in the place of %s, if they are newer', async (_, user, build) => {
  if (user) write('l10n/package.json', user);
  await new LangUpdater(at).update();
  expect(installed()).toEqual(build ? { version: '2.4.0', build } : user);
});

it('installs packs above the built-in version; a damaged one or one that leaves its folder stops no other', async () => {
  await pack('a-same', '2.4.0', 'same');
  await pack('b-newer', '2.4.1', 'newer');
  write('l10n/temp/c-damaged.l10n', 'no archive');
  write('l10n/temp/extra.json', {});
  await new LangUpdater(at).update();
  expect(installed()).toEqual({ version: '2.4.1' });
  expect(readFileSync(join(root, 'l10n/langs/de.json'), 'utf8')).toBe('{"text":"newer"}');
  expect(readdirSync(at.userDir).sort()).toEqual(['extra.json', 'langs', 'package.json']);
  expect(readdirSync(root).sort()).toEqual(['app', 'l10n', 'source']);
});
