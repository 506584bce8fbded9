import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, it } from 'vitest';
import { launchBrowser, prepareProfile } from './launch-browser';

it.each([
  ['at the first start', undefined, {}],
  ['after a crash has left half a file', '{"download":{"prompt', {}],
  ['after the browser has begun anew', '{"download":{"dir":"/a"},"browser":{"b":1}}', { browser: { b: 1 } }],
])('has the browser ask where to save %s', (_, before, kept) => {
  const profile = mkdtempSync(join(tmpdir(), 'profile-'));
  const file = join(profile, 'Default/Preferences');
  mkdirSync(dirname(file));
  if (before) writeFileSync(file, before);
  prepareProfile(profile);
  const now = JSON.parse(readFileSync(file, 'utf8'));
  expect(now).toMatchObject({ ...kept, download: { prompt_for_download: true } });
  rmSync(profile, { recursive: true });
});

it.each([
  [false, '--disable-renderer-accessibility'],
  [true, '--force-renderer-accessibility'],
])('tells screen readers of the pages: %s', async (readsAloud, expected) => {
  const folder = mkdtempSync(join(tmpdir(), 'browser-'));
  const executable = join(folder, 'browser');
  writeFileSync(executable, `#!/bin/sh\necho "$@" > ${folder}/switches`, { mode: 0o755 });
  const size = { width: 800, height: 600 };
  await launchBrowser({ executable, profile: folder, crashDumps: folder, port: 1, headless: true, readsAloud, size })
    .ended;
  expect(readFileSync(join(folder, 'switches'), 'utf8').match(/--\w+-renderer-accessibility/g)).toEqual([expected]);
  rmSync(folder, { recursive: true });
});
