import { createWriteStream } from 'node:fs';
import { mkdir, open, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { AppendedPart, WriteOptions } from '@/protocol/file-requests';
import { replaceFile } from './replace-file';

export type Content = string | ArrayBuffer | ArrayBufferView;

export const toBytes = (data: Content, encoding: string = 'utf8'): Buffer => {
  if (typeof data === 'string') return Buffer.from(data, encoding as BufferEncoding);
  return ArrayBuffer.isView(data) ? Buffer.from(data.buffer, data.byteOffset, data.byteLength) : Buffer.from(data);
};

/** Makes the folder where needed. A file is replaced as a whole or not at all, unless a flag such as "a" is given. */
export const write = async (
  path: string,
  data: Content,
  { encoding, flag, mode, keepsNewer }: WriteOptions = {},
): Promise<void> => {
  await mkdir(dirname(path), { recursive: true });
  const bytes = toBytes(data, encoding);
  if (flag && flag !== 'w') await writeFile(path, bytes, { flag, mode });
  else await replaceFile(path, bytes, { mode, keepsNewer });
};

/** Adds what another file holds between its margins, when that file has the size that it should have. */
export const append = async (path: string, from: string, { size, margin }: AppendedPart): Promise<void> => {
  const file = await open(from);
  try {
    if ((await file.stat()).size !== size) throw new Error(`"${from}" has changed.`);
    const range = { start: margin, end: size - margin - 1, highWaterMark: 1 << 20, autoClose: false };
    await pipeline(file.createReadStream(range), createWriteStream(path, { flags: 'a' }));
  } finally {
    await file.close();
  }
};
