import { expect, it } from 'vitest';
import { readPhotoshopChannelNames, readTiffChannels } from './tiff-channels';

/** What an image editor writes: its mark, an empty name, the length of the list, and the names. */
const note = (...names: (string | number[])[]) => {
  const list = names.flatMap(name => [name.length, ...Buffer.from(name as string)]);
  return [...Buffer.from('8BIM'), 3, 0xee, 0, 0, 0, 0, 0, list.length, ...list, 0];
};

/** The head of a big-endian TIFF with these tags; values are shorts, notes bytes. */
function head(photometric: number, samples: number, extra: number[], notes: number[] = []): Uint8Array {
  const entries = [
    [262, 3, [0, photometric]],
    [277, 3, [0, samples]],
    [338, 3, extra.flatMap(kind => [0, kind])],
    [34377, 1, notes],
  ] as const;
  const bytes = [...Buffer.from('MM'), 0, 42, 0, 0, 0, 8, 0, entries.length];
  const behind: number[] = [];
  for (const [tag, type, values] of entries) {
    const count = type === 3 ? values.length / 2 : values.length;
    const start = 10 + entries.length * 12 + behind.length;
    const place = values.length > 4 ? [0, 0, start >> 8, start & 255] : [...values, 0, 0, 0, 0].slice(0, 4);
    if (values.length > 4) behind.push(...values);
    bytes.push(tag >> 8, tag & 255, 0, type, 0, 0, count >> 8, count & 255, ...place);
  }
  return new Uint8Array([...bytes, ...behind]);
}

const read = (bytes: Uint8Array) => readTiffChannels(async (start, length) => bytes.subarray(start, start + length));

it.each([
  ['four inks and a spot colour', head(5, 5, [0], note('W1')), ['c', 'm', 'y', 'k', 'W1'], ['W1'], false],
  [
    'colours, opacity and a spot colour without a name',
    head(2, 5, [2, 0], note('Alpha')),
    ['r', 'g', 'b', 'Alpha', '通道 5'],
    ['Alpha', '通道 5'],
    true,
  ],
  ['grey', head(1, 2, [0]), ['通道 1', '通道 2'], ['通道 1', '通道 2'], false],
])('names the channels of a picture of %s', async (_, bytes, names, extraChannelNames, isHasAlphaChannel) => {
  expect(await read(bytes)).toEqual({ names, extraChannelNames, isHasAlphaChannel });
});

it('reads names in Chinese, and skips what is no name', () => {
  expect(readPhotoshopChannelNames(new Uint8Array(note([0xb0, 0xd7], [1, 2], 'W1')))).toEqual(['白', 'W1']);
});

it('refuses what is no TIFF', async () => {
  await expect(read(new Uint8Array(20))).rejects.toThrow('TIFF');
});
