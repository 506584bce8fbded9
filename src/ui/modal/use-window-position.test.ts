/*
 * Covers both ends of a page from 0 to 1000, and a window wider than it.
 */
import { expect, it } from 'vitest';
import { clampToPage } from './use-window-position';

it.each([
  [-20, 200, 0],
  [950, 200, 800],
  [0, 1200, -200],
])('keeps a window at %i with a width of %i on the page: %i', (at, size, expected) =>
  expect(clampToPage(at, 0, 1000, size)).toBe(expected),
);
