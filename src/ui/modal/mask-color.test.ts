import { expect, it } from 'vitest';
import { isTransparent } from './mask-color';

it.each([
  ['Transparent', true],
  ['rgba(0, 0, 0, 0)', true],
  ['rgba(0, 0, 0, 0.5)', false],
  ['rgb(0, 0, 0)', false],
  ['rgba(0, 0, 0)', false],
  ['hsla(0, 0%, 0%, 0%)', true],
  ['#12345600', true],
  ['#123400', false],
])('mask colour %s transparent: %s', (color, expected) => expect(isTransparent(color)).toBe(expected));
