/*
 * Checks readStoredJSON against a stubbed localStorage, for text that parses, a missing key and
 * broken text.
 */
import { expect, it, vi } from 'vitest';
import { readStoredJSON } from './stored-json';

it('reports stored text that is no JSON', () => {
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => (key === 'bad' ? '{' : key === 'good' ? '{"a":1}' : null),
  });
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(readStoredJSON('good')).toEqual({ a: 1 });
  expect(readStoredJSON('none')).toBeUndefined();
  expect(readStoredJSON('bad')).toBeUndefined();
  expect(log).toHaveBeenCalledWith('[ Storage ] parse value error:', expect.any(SyntaxError));
  // The stub and the silenced console are global and would otherwise reach later tests.
  vi.unstubAllGlobals();
  log.mockRestore();
});
