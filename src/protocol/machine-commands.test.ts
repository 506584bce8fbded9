import { expect, it } from 'vitest';
import { MACHINE_COMMAND, readStateLine, writeStateLine } from './machine-commands';

it('gives no command a name that begins another', () => {
  const names = Object.values(MACHINE_COMMAND);
  const mixedUp = names.filter(name => names.some(other => other !== name && other.startsWith(name)));
  expect(mixedUp).toEqual([]);
});

it('reads the state lines that it writes, and nothing else', () => {
  const report = { state: 'START_PROCESS', task: 'PC_Marlo_A 1_17', progress: 0.42, seconds: 120 } as const;
  expect(writeStateLine(report)).toBe('M222 S6 P42 E120 PC_Marlo_A 1_17');
  expect(readStateLine(writeStateLine(report))).toEqual(report);
  expect(readStateLine('M222 S1\r')).toEqual({ state: 'IDLE' });
  expect(['M222', 'M222 S', 'M222 S12', 'xM222 S1'].map(readStateLine)).toEqual([
    undefined,
    undefined,
    undefined,
    undefined,
  ]);
});
