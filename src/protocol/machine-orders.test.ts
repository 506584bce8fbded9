import { expect, it } from 'vitest';
import { secondsDone } from './machine-orders';

it.each([
  ['as quick as estimated', 'START_PROCESS', 0.5, 30, 30],
  ['slower', 'START_PROCESS', 0.1, 59, 6],
  ['just beginning', 'PAUSE_PROCESS', 0, 59, 0],
  ['through with it', 'FINISH_PROCESS', 1, 90, 90],
])('counts a job of a minute on a machine that is %s', (_, status, progress, time, expected) => {
  expect(secondsDone({ status, progress, time }, 60)).toBe(expected);
});
