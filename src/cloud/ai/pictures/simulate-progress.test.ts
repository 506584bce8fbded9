/*
 * Runs twelve reports with the lowest, nearly the highest and real random numbers, and checks that
 * the ninth value is the one that stays.
 */
import { expect, it } from 'vitest';
import { simulateProgress } from './simulate-progress';

it('lets the progress climb for nine reports, and then wait', () => {
  for (const random of [() => 0, () => 0.999, Math.random]) {
    const next = simulateProgress(random);
    const shown = Array.from({ length: 12 }, next);
    expect(shown.slice(0, 9)).toEqual([...shown.slice(0, 9)].sort((one, other) => one - other));
    expect(shown[0]).toBeLessThan(40);
    expect(new Set(shown.slice(8)).size).toBe(1);
    expect(shown.at(-1)).toBeLessThanOrEqual(98);
  }
});
