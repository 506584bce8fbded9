import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, it } from 'vitest';
import { prepareProfile } from './launch-browser';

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
