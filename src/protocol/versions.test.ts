import { expect, it } from 'vitest';
import { compareVersion, convertVersionToNumber } from './versions';

it.each([
  ['2.3', '2.3.0', false, 0],
  ['2.10.0', '2.9.9', false, 1],
  ['3.1.9', '3.1.0', true, 0],
  ['1.x.1', '1.2.0', false, 1],
  ['2.0.77-calderzenth', '2.0.0', false, 1],
  ['1.2.9', '1.10', false, -1],
  ['', '1.0.0', false, 0],
])('compares %s with %s', (a, b, onlyFirstTwo, result) => expect(compareVersion(a, b, onlyFirstTwo)).toBe(result));

it('makes a number of a version', () => expect(convertVersionToNumber('2.3.15')).toBe(20315));
