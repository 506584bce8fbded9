/*
 * Checks that own properties count as present even when undefined, unlike inherited ones.
 */
import { expect, it } from 'vitest';
import { hasAnyKey } from './deep-copy';

it('finds dotted keys', () => {
  expect(hasAnyKey({ style: { fontSize: undefined } }, ['x', 'style.fontSize'])).toBe(true);
  expect(hasAnyKey({ style: 'bold' }, ['style.length', 'toString'])).toBe(false);
});
