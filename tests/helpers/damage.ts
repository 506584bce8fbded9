import type { Random } from './random';

const NUMBERS = ['0', '-1', '1e20', '1e308', '-1e-300', 'NaN', '2147483648', '65535', '99999999', '0.0000001'];

/** A piece of a file: from where, and how many bytes. */
const piece = (random: Random, bytes: Buffer, longest = 200) => {
  const start = random.below(bytes.length);
  return bytes.subarray(start, start + 1 + random.below(longest));
};

const putIn = (bytes: Buffer, at: number, content: Uint8Array, replaced = 0) =>
  Buffer.concat([bytes.subarray(0, at), content, bytes.subarray(at + replaced)]);

function changeNumber(random: Random, bytes: Buffer): Buffer {
  const numbers = [...bytes.toString('latin1').matchAll(/-?\d+(?:\.\d+)?/g)];
  if (!numbers.length) return bytes;
  const { index, 0: found } = random.pick(numbers);
  return putIn(bytes, index, Buffer.from(random.pick(NUMBERS)), found.length);
}

const CHANGES: ((random: Random, bytes: Buffer) => Buffer)[] = [
  changeNumber,
  changeNumber,
  // Archives and pictures say where their parts lie: all stays in its place.
  (random, bytes) => {
    const changed = Buffer.from(bytes);
    for (let i = random.below(6); i >= 0; i--)
      changed[random.below(bytes.length)] = random.pick([0, 255, random.below(256)]);
    return changed;
  },
  (random, bytes) => putIn(bytes, random.below(bytes.length), piece(random, bytes)),
  (random, bytes) => {
    const part = piece(random, bytes);
    return putIn(bytes, random.below(bytes.length), Buffer.concat(Array<Buffer>(random.pick([5, 50, 500])).fill(part)));
  },
  (random, bytes) => putIn(bytes, random.below(bytes.length), Buffer.alloc(0), random.below(300)),
  (random, bytes) => bytes.subarray(0, random.below(bytes.length)),
];

/** A file as a broken disk, a careless program or somebody malicious may leave it. */
export function damage(random: Random, bytes: Buffer): Buffer {
  for (let i = random.below(4); i >= 0 && bytes.length; i--) bytes = random.pick(CHANGES)(random, bytes);
  return bytes;
}
