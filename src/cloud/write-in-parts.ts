import { fileHelper, v4 } from '@/pages/shared';

const PIECE = 1 << 19;

/** Puts the parts one by one into a new file below the data folder's "temp", and names it. */
export async function writeInParts(
  parts: AsyncIterable<string | Uint8Array> | Iterable<string | Uint8Array>,
): Promise<{ file: string; size: number }> {
  const file = `temp/${v4()}`;
  let size = 0;
  try {
    for await (const part of parts) {
      await fileHelper.exactWriteFile(file, part as string, size ? { flag: 'a' } : undefined);
      size += part.length;
    }
  } catch (error) {
    await fileHelper.removeFile(file);
    throw error;
  }
  return { file, size };
}

/** The JSON text of a long string. */
export function* jsonPiecesOf(text: string): Generator<string> {
  yield '"';
  for (let start = 0; start < text.length; start += PIECE)
    yield JSON.stringify(text.slice(start, start + PIECE)).slice(1, -1);
  yield '"';
}
