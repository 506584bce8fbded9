import { expect, it } from 'vitest';
import { makeCmd } from './machine-commands';

it.each([
  ['M99', 'M99 V40.31.006', 'V40.31.006'],
  ['M100', 'M10010W', '10W'],
  ['M100', 'M100 Marlo 001', 'Marlo 001'],
  ['M8 X10', 'M8 X10 5', '5'],
])('takes the answer to %s out of "%s"', (cmd, line, answer) => {
  const command = makeCmd(cmd, 'get');
  expect(command.checkResponse(line)).toBe(true);
  expect(command.transformResponse(line)).toBe(answer);
});

it('finds the answer to a framed command by its whole name', () => {
  const command = makeCmd('M2003 now', 'get', { type: 'f0f7', prefix: [5] });
  const frame = (name: string) => Buffer.from([0xf0, 5, ...Buffer.from(`${name} -48\n`), 0, 0xf7]);
  expect([...(command.sendCmd as Buffer)].slice(0, 3)).toEqual([0xf0, 5, 77]);
  expect([frame('M2004'), frame('M2003'), 'M2003 -48'].map(one => command.checkResponse(one))).toEqual([
    false,
    true,
    false,
  ]);
  expect(command.transformResponse(frame('M2003'))).toBe('-48');
});
