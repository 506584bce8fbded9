import { fileHelper } from '@/platform/bridge';

/** Longer texts and buffers hold the page up far longer than their length says. */
const PIECE = 1 << 16;
const PART = 1 << 17;

/** Adds to a file what the disk holds already, and gives its size. */
export type StoredPart = (file: string) => Promise<number>;

/** Puts the parts one by one into a new file below the data folder's "temp", and names it. */
export async function writeInParts(
  parts: AsyncIterable<Uint8Array | StoredPart> | Iterable<Uint8Array | StoredPart>,
): Promise<{ file: string; size: number }> {
  const file = `temp/${crypto.randomUUID()}`;
  let size = 0;
  try {
    for await (const part of parts)
      if (typeof part === 'function') size += await part(file);
      else {
        await fileHelper.exactWriteFile(file, part, size ? { flag: 'a' } : undefined);
        size += part.length;
      }
  } catch (error) {
    await fileHelper.removeFile(file);
    throw error;
  }
  return { file, size };
}

/** The texts as UTF-8, in parts of at most one length. */
export function* toBytes(pieces: Iterable<string>): Generator<Uint8Array<ArrayBuffer>> {
  const encoder = new TextEncoder();
  const buffer = new Uint8Array(PART);
  let length = 0;
  for (let piece of pieces)
    while (piece) {
      const { read, written } = encoder.encodeInto(piece, buffer.subarray(length));
      length += written;
      piece = piece.slice(read);
      if (!piece) break;
      yield buffer.slice(0, length);
      length = 0;
    }
  if (length) yield buffer.slice(0, length);
}

export const isLongText = (value: unknown): value is string => typeof value === 'string' && value.length > PIECE;

/** The JSON text of a long string. */
export function* jsonPiecesOf(text: string): Generator<string> {
  yield '"';
  for (let start = 0; start < text.length; start += PIECE)
    yield JSON.stringify(text.slice(start, start + PIECE)).slice(1, -1);
  yield '"';
}
