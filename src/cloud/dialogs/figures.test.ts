import { expect, it } from 'vitest';
import { toSpaceText } from './space-text';
import { progressAfter } from './upload-progress';

it.each([
  [0, '0 Bytes'],
  [1025, '2 KB'],
  [1536, '2 KB'],
  [1048576, '1 MB'],
])('asks for %i bytes as %s', (bytes, text) => expect(toSpaceText(bytes)).toBe(text));

it.each([
  [0, 1],
  [6950, 70],
  [26_950, 90],
  [76_950, 95],
  [600_000, 97],
])('says after %i ms that %i %% are there', (time, percent) => expect(progressAfter(time)).toBe(percent));
