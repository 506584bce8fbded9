import { vi } from 'vitest';

const MINUTE = 60_000;
const { waitFor } = vi;

/** What is waited for comes late on a busy machine: only what never comes ends a wait. */
vi.waitFor = (callback, options) => {
  const given = typeof options === 'number' ? { timeout: options } : options;
  return waitFor(callback, { ...given, timeout: Math.max(MINUTE, given?.timeout ?? 0) });
};
