import { fileHelper } from '@/platform/bridge';

/** Reads a part of a file; shorter at its end. */
export type ReadPart = (start: number, length: number) => Promise<Uint8Array>;

export interface TiffChannels {
  /** All of them, colours first. */
  names: string[];
  /** Those that are no colours: spot inks, and what the user has stored. */
  extraChannelNames: string[];
  isHasAlphaChannel: boolean;
}

const TAG = { PHOTOMETRIC: 262, SAMPLES: 277, EXTRA_SAMPLES: 338, PHOTOSHOP: 34377 };
const BYTES_OF_TYPE = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8];
const COLOURS: Record<number, string[]> = { 2: ['r', 'g', 'b'], 5: ['c', 'm', 'y', 'k'] };
/** Larger notes than this aren't read for a few names. */
const LARGEST_NOTE = 1 << 24;

/** The tags of a file's first picture, as plain numbers or, for notes of programs, as bytes. */
async function readTags(read: ReadPart): Promise<Map<number, { numbers: number[]; bytes: Uint8Array }>> {
  const view = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const head = view(await read(0, 8));
  const isLittle = head.byteLength >= 8 && head.getUint16(0) === 0x4949;
  if (head.byteLength < 8 || head.getUint16(2, isLittle) !== 42) throw new Error('未能解析TIFF文件');
  const start = head.getUint32(4, isLittle);
  const count = view(await read(start, 2)).getUint16(0, isLittle);
  const entries = view(await read(start + 2, count * 12));
  const tags = new Map<number, { numbers: number[]; bytes: Uint8Array }>();
  for (let at = 0; at + 12 <= entries.byteLength; at += 12) {
    const tag = entries.getUint16(at, isLittle);
    if (!Object.values(TAG).includes(tag)) continue;
    const type = entries.getUint16(at + 2, isLittle);
    const amount = entries.getUint32(at + 4, isLittle);
    const length = amount * (BYTES_OF_TYPE[type] ?? 1);
    if (length > LARGEST_NOTE) continue;
    const bytes =
      length > 4
        ? await read(entries.getUint32(at + 8, isLittle), length)
        : new Uint8Array(entries.buffer, entries.byteOffset + at + 8, length);
    const values = view(bytes);
    const numbers = type === 3 ? Array.from({ length: amount }, (_, i) => values.getUint16(i * 2, isLittle)) : [];
    tags.set(tag, { numbers, bytes });
  }
  return tags;
}

const hasControls = (text: string) => /[\0-\x1f\x7f-\x9f\uFFFD]/.test(text);

function decodeName(bytes: Uint8Array): string | undefined {
  for (const encoding of ['gbk', 'ascii', 'utf-8']) {
    const text = new TextDecoder(encoding).decode(bytes);
    if (!hasControls(text)) return text;
  }
  return undefined;
}

/** The names that an image editor has given to the channels behind the colours. */
export function readPhotoshopChannelNames(bytes: Uint8Array): string[] {
  const mark = [0x38, 0x42, 0x49, 0x4d, 0x03, 0xee];
  const start = bytes.findIndex((_, i) => mark.every((byte, k) => bytes[i + k] === byte));
  if (start < 0) return [];
  let at = start + mark.length;
  while (bytes[at] === 0) at++;
  // Here stands the length of the whole list.
  const end = Math.min(bytes.length, ++at + 1000);
  const names: string[] = [];
  while (at < end) {
    const length = bytes[at];
    if (length < 1 || length > 50) break;
    const name = decodeName(bytes.subarray(at + 1, at + 1 + length));
    at += 1 + length;
    if (name !== undefined) names.push(name);
    else while (at < end && bytes[at] === 0) at++;
  }
  return names;
}

export async function readTiffChannels(read: ReadPart): Promise<TiffChannels> {
  const tags = await readTags(read);
  const number = (tag: number, otherwise: number) => tags.get(tag)?.numbers[0] ?? otherwise;
  const colours = COLOURS[number(TAG.PHOTOMETRIC, 1)] ?? [];
  const samples = number(TAG.SAMPLES, colours.length || 1);
  const own = readPhotoshopChannelNames(tags.get(TAG.PHOTOSHOP)?.bytes ?? new Uint8Array());
  const names = Array.from(
    { length: samples },
    (_, i) => colours[i] ?? (colours.length ? own[i - colours.length] : undefined) ?? `通道 ${i + 1}`,
  );
  return {
    names,
    extraChannelNames: names.slice(colours.length),
    isHasAlphaChannel: tags.get(TAG.EXTRA_SAMPLES)?.numbers.some(kind => kind === 1 || kind === 2) ?? false,
  };
}

export const readTiffFileChannels = (path: string): Promise<TiffChannels> =>
  readTiffChannels(async (start, length) => fileHelper.readPart(path, start, length));
