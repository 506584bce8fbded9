import { expect, it } from 'vitest';
import { secondsDone, timeShare } from './job-pace';

it.each([
  ['as quick as estimated', 'START_PROCESS', 0.5, 30, 30],
  ['slower', 'START_PROCESS', 0.1, 59, 6],
  ['just beginning', 'PAUSE_PROCESS', 0, 59, 0],
  ['through with it', 'FINISH_PROCESS', 1, 90, 90],
])('counts a job of a minute on a machine that is %s', (_, status, progress, time, expected) => {
  expect(secondsDone({ status, progress, time }, 60)).toBe(expected);
});

it('knows that four long lines take longer than hundreds of short ones', () => {
  const pace = [4, 50, 400, 60];
  expect([0, 0.005, 0.01, 0.505, 1].map(progress => timeShare(progress, pace) * 60)).toEqual([0, 25, 50, 55, 60]);
  // A quicker machine has less behind it than the clock says, and more of the job.
  expect(secondsDone({ status: 'START_PROCESS', progress: 0.01, time: 20 }, 60, pace)).toBe(50);
});
