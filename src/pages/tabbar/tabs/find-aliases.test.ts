/*
 * Checks findAliases on a drive that resolves links, one that never answers and one that rejects,
 * with fake timers in place of the real wait.
 */
import { expect, it, vi } from 'vitest';
import { createPathRules } from '@/protocol/paths';
import { findAliases } from './find-aliases';

const links: Record<string, string> = { '/desk/lamp.kvx': '/plans/lamp.kvx' };
vi.mock('@/platform/bridge', () => ({
  path: createPathRules(false),
  fileHelper: {
    realPath: (path: string) =>
      path.startsWith('/nas/')
        ? new Promise(() => {})
        : path.startsWith('/gone/')
          ? Promise.reject(new Error('ETIMEDOUT'))
          : Promise.resolve(links[path] ?? path),
  },
}));

it('finds an open project by another way while the drives of others sleep or have gone', async () => {
  const open = ['/nas/a.kvx', undefined, '/desk/lamp.kvx', 'https://designs.example/lamp.kvx', '/gone/b.kvx'];
  vi.useFakeTimers();
  const found = Promise.all(
    ['/plans/lamp.kvx', '/nas//old/../a.kvx', '/plans/new.kvx'].map(path => findAliases(path, open)),
  );
  // After these two seconds the silent drive's path counts as written, so `/nas//old/../a.kvx`
  // becomes `/nas/a.kvx`.
  await vi.advanceTimersByTimeAsync(2000);
  expect(await found).toEqual([['/desk/lamp.kvx'], ['/nas/a.kvx'], []]);
  vi.useRealTimers();
});
