import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { prepareProfile } from './prepare-profile';

it.each([
  ['at the first start', undefined, {}],
  ['after a crash has left half a file', '{"download":{"prompt', {}],
  ['after the browser has begun anew', '{"download":{"dir":"/a"},"browser":{"b":1}}', { browser: { b: 1 } }],
  ['in a profile of an earlier version', '{"download":{"prompt_for_download":true,"dir":"/a"}}', { download: { dir: '/a' } }], // prettier-ignore
])('has the browser ask where to save, and tell nothing of it, %s', (_, before, kept) => {
  const profile = mkdtempSync(join(tmpdir(), 'profile-'));
  const file = join(profile, 'Default/Preferences');
  mkdirSync(dirname(file));
  if (before) writeFileSync(file, before);
  writeFileSync(join(profile, 'Default/History'), 'downloads');
  prepareProfile(profile);
  const now = JSON.parse(readFileSync(file, 'utf8'));
  expect(now).toMatchObject(kept);
  expect(now).toMatchObject({
    download: { prompt_for_download: true },
    download_bubble: { partial_view_enabled: false },
  });
  expect(existsSync(join(profile, 'Default/History'))).toBe(false);
  rmSync(profile, { recursive: true });
});

it('throws away the compiled scripts of closed projects once there are thousands', async () => {
  const profile = mkdtempSync(join(tmpdir(), 'profile-'));
  const cache = join(profile, 'Default/Code Cache');
  const fill = (count: number) => {
    mkdirSync(join(cache, 'js/index-dir'), { recursive: true });
    for (let i = 0; i < count; i++) writeFileSync(join(cache, 'js', `${i}_0`), '');
  };
  fill(4000);
  prepareProfile(profile);
  expect(readdirSync(join(cache, 'js'))).toHaveLength(4001);
  fill(6000);
  prepareProfile(profile);
  expect(existsSync(join(cache, 'js'))).toBe(false);
  await vi.waitFor(() => expect(readdirSync(cache)).toEqual([]), 20_000);
  rmSync(profile, { recursive: true });
});
