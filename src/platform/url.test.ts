/*
 * Checks reading and setting parameters. Names match in any case but literally, so the dot in a.c
 * isn't a wildcard, and a broken escape gives null.
 */
import { expect, it } from 'vitest';
import { addParamsToUrl, getUrlParamByKey } from './url';

it.each([
  ['https://x.example/?a=1&Name=J%C3%B6rg#/p', 'name', 'Jörg'],
  ['https://x.example/#/p?id=7&b=2', 'ID', '7'],
  ['https://x.example/?a.c=1', 'abc', null],
  ['https://x.example/?a=%E0%A4%A', 'a', null],
])('finds in %s the parameter %s', (url, key, value) => expect(getUrlParamByKey(url, key)).toBe(value));

it('sets parameters of an address', () => {
  // The address keeps its spelling Lang, and 0 counts as a value.
  expect(addParamsToUrl('/p?Lang=en', { lang: 'de', id: 0, none: '' })).toBe('/p?Lang=de&id=0');
  expect(addParamsToUrl('/p', { a: '$&' })).toBe('/p?a=$&');
});
