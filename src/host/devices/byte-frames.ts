/** The bytes of every conversation with a machine: frames, sums and numbers. */

export const BYTE_FRAME = { head: 0xf0, tail: 0xf7 } as const;
export const TRANSFER_FRAME = { head: 0xf3, tail: 0xf4 } as const;
/** Number of a machine's main board. */
export const MAIN_BOARD = 32;
/** What firmware of ours carries. */
export const MAKER = 'QARRO';

export type Bytes = readonly number[] | Uint8Array;

export const checkSumBytes = (bytes: Bytes): number => {
  let sum = 0;
  for (const byte of bytes) sum += byte;
  return sum;
};

/** Highest first. */
export const longToBytes = (value: number): number[] => [24, 16, 8, 0].map(shift => (value >> shift) & 0xff);

/** Lowest first. */
export const len2Bytes = (value: number): number[] => [value & 0xff, (value >> 8) & 0xff];

/** The sum of a file, four bytes wide. Goes on over pieces whose lengths are multiples of four. */
export const calcFileCheckSum = (bytes: Bytes, sum = [0, 0, 0, 0]): number[] => {
  for (let at = 0; at < bytes.length; at++) sum[at & 3] ^= bytes[at];
  return sum;
};

// Numbers inside frames go in groups of seven bits, so that none of their bytes looks like the end of one.
export const byteTo2Bytes = (byte: number): number[] => [(byte >> 7) & 1, byte & 0x7f];
export const SHORTTo2Bytes = (value: number): number[] => [(value >> 7) & 0x7f, value & 0x7f];
export const longTo5Bytes = (value: number): number[] => [
  (value >> 28) & 0x0f,
  ...[21, 14, 7, 0].map(shift => (value >> shift) & 0x7f),
];
/** Highest group first. */
export const byte2ToShort = (groups: Bytes): number => {
  let value = 0;
  for (const group of groups) value = (value << 7) + group;
  return value;
};

export const isMatchF0F7 = (bytes: Bytes, sum: number | undefined): boolean =>
  bytes[0] === BYTE_FRAME.head &&
  bytes[bytes.length - 1] === BYTE_FRAME.tail &&
  (checkSumBytes(bytes.slice(1, -2)) & 0x7f) === sum;

/** A whole F0/F7 frame around a payload. */
export const frameOf = (payload: Bytes): Buffer =>
  Buffer.from([BYTE_FRAME.head, ...payload, checkSumBytes(payload) & 0x7f, BYTE_FRAME.tail]);

/** A whole F3/F4 frame around a payload of up to 64 KiB. */
export const transferFrameOf = (payload: Uint8Array): Buffer => {
  const length = len2Bytes(payload.length);
  const frame = Buffer.allocUnsafe(payload.length + 6);
  frame.set([TRANSFER_FRAME.head, (TRANSFER_FRAME.head + checkSumBytes(length)) & 0xff, ...length]);
  frame.set(payload, 4);
  frame.set([checkSumBytes(payload) & 0xff, TRANSFER_FRAME.tail], payload.length + 4);
  return frame;
};
