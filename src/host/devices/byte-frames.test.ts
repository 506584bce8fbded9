import { expect, it } from 'vitest';
import {
  byte2ToShort,
  calcFileCheckSum,
  isMatchF0F7,
  longTo5Bytes,
  longToBytes,
  SHORTTo2Bytes,
  transferFrameOf,
} from './byte-frames';

it('packs numbers so that no byte looks like the end of a frame', () => {
  expect(longTo5Bytes(-1)).toEqual([0x0f, 0x7f, 0x7f, 0x7f, 0x7f]);
  expect(longToBytes(0x01020304)).toEqual([1, 2, 3, 4]);
  for (const value of [0, 127, 128, 16_383]) expect(byte2ToShort(SHORTTo2Bytes(value))).toBe(value);
  expect(SHORTTo2Bytes(16_384)).toEqual([0, 0]);
});

it('sums a file in groups of four bytes, over several pieces too', () => {
  expect(calcFileCheckSum([1, 2, 3, 4, 5])).toEqual([4, 2, 3, 4]);
  expect(calcFileCheckSum([5], calcFileCheckSum([1, 2, 3, 4]))).toEqual([4, 2, 3, 4]);
});

it('knows a frame by its ends and its sum', () => {
  expect(isMatchF0F7([0xf0, 0, 0xf7], 0)).toBe(true);
  expect(isMatchF0F7([0xf0, 1, 2, 3, 0xf7], 3)).toBe(true);
  expect(isMatchF0F7([0xf0, 1, 2, 4, 0xf7], 4)).toBe(false);
  expect([...transferFrameOf(Uint8Array.of(7, 8))]).toEqual([0xf3, 0xf5, 2, 0, 7, 8, 15, 0xf4]);
});
