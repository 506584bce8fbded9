/*
 * Checks that query and fragment of a web address don't count while scheme and path do, that file
 * paths must match exactly, and that two absent addresses don't match.
 */
import { expect, it } from 'vitest';
import { isSameProject } from './same-project';

it.each([
  ['https://a.example/p/1', 'https://a.example/p/1?x=2#top', true],
  ['https://a.example/p/1', 'https://a.example/p/10', false],
  ['https://a.example/p/1', 'http://a.example/p/1', false],
  ['/home/anna/a.kvx', '/home/anna/a.kvx', true],
  ['/home/anna/a.kvx', '/home/anna/a.kvx2', false],
  ['C:\\p\\a.kvx', 'C:\\p\\b.kvx', false],
  [undefined, undefined, false],
])('%s and %s', (a, b, isSame) => {
  expect(isSameProject(a, b)).toBe(isSame);
});
