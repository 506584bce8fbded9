// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { readNumber, readWholeNumber, roundTo } from './units';

// As thousands, 33.333 would be 33333, beyond 5000, hence NaN. The four digits in 33.3333 form no
// group, so it is read as a decimal.
it.each([
  ['4.000', 4000],
  ['4,000', 4000],
  ['4\u00a0000', 4000],
  ['1.234,5', NaN],
  ['33.333', NaN],
  ['33.3333', 33.3333],
  ['12,5', 12.5],
])('reads "%s" as %d in a field for whole numbers up to 5000', (typed, number) =>
  expect(readWholeNumber(typed, 5000)).toBe(number),
);

it('reads a comma as the language of the page has it', () => {
  const read = (language: string) => {
    document.documentElement.lang = language;
    return readNumber('3,175');
  };
  expect(['de', 'ru', 'en-US', 'ja'].map(read)).toEqual([3.175, 3.175, NaN, NaN]);
});

it.each([
  ['12,5', 12.5],
  ['0,125', 0.125],
  ['1,234', NaN],
  ['1.234,5', NaN],
  ['\uff13\uff10', 30],
  ['1e999', NaN],
  ['0x10', NaN],
  ['12 mm', NaN],
  ['  ', null],
])('reads "%s" as %d', (typed, number) => expect(readNumber(typed)).toBe(number));

// 1.005 * 100 falls just short of 100.5, which the epsilon in `roundTo` makes up for. `toBe` tells
// -0 from 0, so the last row needs its `|| 0`.
it.each([
  [1.005, 2, 1.01],
  [-2.5, 0, -3],
  [0.1 + 0.2, undefined, 0.3],
  [-0.001, 2, 0],
])('rounds %f to %s digits: %f', (value, digits, expected) => expect(roundTo(value, digits)).toBe(expected));
