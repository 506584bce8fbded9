/*
 * Checks both forms at the edges of rounding: 60.2 seconds become 61, which is 2min in short but
 * 00:01:01 when counted.
 */
import { expect, it } from 'vitest';
import { timeText } from './time-text';

it.each([
  [59, '<1min', '00:00:59'],
  [60, '1min', '00:01:00'],
  [60.2, '2min', '00:01:01'],
  [3599, '1h', '00:59:59'],
  [3660, '1h1min', '01:01:00'],
  [3661, '1h2min', '01:01:01'],
  [7199, '2h', '01:59:59'],
])('%f seconds', (seconds, short, counted) => {
  expect([timeText(seconds, false), timeText(seconds, true)]).toEqual([short, counted]);
});
