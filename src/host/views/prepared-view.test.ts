import os from 'node:os';
import { syncBuiltinESMExports } from 'node:module';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { ViewHost } from './page-view';
import { PreparedView } from './prepared-view';

const GIGABYTE = 1024 ** 3;
const frames = new Set<string>();
const host = {
  shell: { size: { width: 1440, height: 900 }, removeFrame: (id: string) => frames.delete(id) },
  server: { addView: ({ id }: { id: string }) => (frames.add(id), { host: id }), removeView() {} },
  arrange() {},
} as unknown as ViewHost;

const setFree = (gigabytes: number) => {
  vi.spyOn(os, 'freemem').mockReturnValue(gigabytes * GIGABYTE);
  vi.spyOn(os, 'totalmem').mockReturnValue(gigabytes * 4 * GIGABYTE);
  syncBuiltinESMExports();
};

beforeEach(() => {
  vi.useFakeTimers();
  frames.clear();
  setFree(8);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  syncBuiltinESMExports();
});

it.each([
  ['nobody has asked for it for ten minutes', 11 * 60_000, 8],
  ['memory gets short', 60_000, 1],
])('goes when %s', (_, time, gigabytes) => {
  const prepared = new PreparedView(host);
  prepared.prepare('next');
  vi.advanceTimersByTime(9 * 60_000);
  // Whoever comes by may want a project.
  prepared.prepare('next');
  vi.advanceTimersByTime(9 * 60_000);
  expect([...frames]).toEqual(['next']);
  setFree(gigabytes);
  vi.advanceTimersByTime(time);
  expect([...frames]).toEqual([]);
  expect(prepared.take('next')).toBeUndefined();
});

it('doesn’t come while memory is short', () => {
  setFree(1);
  new PreparedView(host).prepare('next');
  expect([...frames]).toEqual([]);
});
