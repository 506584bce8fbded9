import { expect, it } from 'vitest';
import { byLastUse } from './last-used';

it('orders machines whose last use was noted by different versions', () => {
  const noon = new Date(2026, 4, 2, 12).getTime();
  const machines = [
    { name: 'third', updateTime: '2026_05_02_11_59_59' },
    { name: 'first', updateTime: noon + 1 },
    { name: 'second', updateTime: '2026_05_02_12_00_00' },
    { name: 'last', updateTime: 7 },
  ];
  expect(machines.sort(byLastUse).map(({ name }) => name)).toEqual(['first', 'second', 'third', 'last']);
});
