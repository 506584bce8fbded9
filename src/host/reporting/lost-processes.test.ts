/*
 * Checks with fake timers that a replaced lasting process is reported once, with its old pid, and
 * that stopping clears the timer.
 */
import { expect, it, vi } from 'vitest';
import { watchForLostProcesses } from './lost-processes';

it('warns once when another process has taken the place of a lasting one', async () => {
  vi.useFakeTimers();
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  // One list per look: the renderer's change from 2 to 3 is ignored, GPU's from 1 to 4 warns.
  const lists = [{ GPU: 1, renderer: 2 }, { GPU: 1, renderer: 3 }, { GPU: 4, renderer: 3 }, { GPU: 4 }];
  const processes = async () =>
    Object.entries(lists.shift() ?? {}).map(([type, pid]) => ({ type, pid: pid as number, cpuTime: 0 }));
  const stop = watchForLostProcesses({ shell: { processes } });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(warn.mock.calls).toEqual([['=> app:child-process-gone', { type: 'GPU', pid: 1 }]]);
  stop();
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});
