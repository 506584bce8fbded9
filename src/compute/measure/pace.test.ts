import { expect, it } from 'vitest';
import { timeShare } from '@/protocol/job-pace';
import { Pace } from './pace';

it('knows where a long line begins, though the lines before it take no time', () => {
  const pace = new Pace();
  for (const [lines, seconds] of [
    [4, 1],
    [5, 1],
    [6, 1],
    [7, 101],
  ])
    pace.note(lines, seconds);
  const marks = pace.until(7, 101);
  expect(timeShare(6 / 7, marks)).toBeCloseTo(1 / 101);
  expect(timeShare(6.5 / 7, marks)).toBeCloseTo(51 / 101);
});
