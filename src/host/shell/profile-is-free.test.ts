import { mkdtempSync, readdirSync, rmSync, symlinkSync } from 'node:fs';
import { hostname, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { profileIsFree, showLife } from './profile-is-free';

const NOBODY = 99_999_999;
let profile: string;
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'profile-'));
});
afterEach(() => rmSync(profile, { recursive: true, maxRetries: 5 }));
const lock = (computer: string) => symlinkSync(`${computer}-${NOBODY}`, join(profile, 'SingletonLock'));

it('takes the lock of another computer away, unless somebody works there', async () => {
  lock('school-pc-7');
  await profileIsFree(profile, 200);
  expect(readdirSync(profile)).toEqual([]);

  lock('school-pc-7');
  void showLife(profile, 20);
  await vi.waitUntil(() => readdirSync(profile).length > 1);
  await expect(profileIsFree(profile, 5000)).rejects.toThrow('school-pc-7');
  expect(readdirSync(profile)).toContain('SingletonLock');
});

it('leaves a lock of this computer to the browser, which knows it', async () => {
  lock(hostname());
  await profileIsFree(profile, 200);
  expect(readdirSync(profile)).toEqual(['SingletonLock']);
});
