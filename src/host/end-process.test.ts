import { expect, it, vi } from 'vitest';
import { endProcess } from './end-process';

it('ends when all is written, and also when the disk never answers', async () => {
  const told: unknown[] = [];
  const self = { pid: 7, exit: (code: number) => told.push(code), kill: (...how: unknown[]) => told.push(...how) };
  const end = (written: Promise<unknown>) => endProcess(3, written, () => told.push('last'), self as never);
  await end(Promise.resolve());
  expect(told.splice(0)).toEqual(['last', 3]);

  // Only `setTimeout` is faked. The 60 seconds pass at once and exceed the 10 that `endProcess`
  // waits.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const ending = end(new Promise(() => {}));
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  await ending;
  expect(told).toEqual(['last', 7, 'SIGKILL']);
});
