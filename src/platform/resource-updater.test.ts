// @vitest-environment happy-dom
import path from 'node:path';
import { expect, it } from 'vitest';

it.each([
  ['de.l10n', '/data/temp/de.l10n'],
  ['../../de.zip', '/data/temp/de.zip.l10n'],
  ['', '/data/temp/pack.l10n'],
])('fetches the package "%s" to where it waits to be installed', async (name, expected) => {
  const fileHelper = { downloadVerified: (file: { path: string; md5: string }) => Promise.resolve(file) };
  Object.assign(window, { HxApi: { fileHelper, path: path.posix, logger: { takes: () => false, emit: () => {} } } });
  const { ResourceUpdater } = await import('./resource-updater');
  const updater = new ResourceUpdater('kvx-l10n', () => '/data/temp', '.l10n');
  updater.result = { contents: [{ url: 'https://x.example/a/pack', name, md5: 'abc' }] } as never;
  expect(await updater.download()).toMatchObject({ path: expected, md5: 'abc' });
});
