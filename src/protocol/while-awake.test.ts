import { expect, it, vi } from 'vitest';
import { whileAwake } from './while-awake';

const HOUR = 3600_000;

it.each([
  ['fails when the computer has slept', 8 * HOUR, false],
  ['goes on when the network sets a clock that has begun in 1970', 57 * 365 * 24 * HOUR, true],
])('%s', async (_, jump, isDone) => {
  const now = vi.spyOn(Date, 'now').mockReturnValue(0);
  const result = whileAwake(async () => void now.mockReturnValue(jump));
  await (isDone ? result : expect(result).rejects.toThrow('slept'));
  now.mockRestore();
});
