import { randomUUID } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { renameWhenFree } from './rename-when-free';

async function* toJson(type: string, chunks: AsyncIterable<Buffer>): AsyncGenerator<string> {
  yield `"data:${type};base64,`;
  let rest: Buffer = Buffer.alloc(0);
  for await (const chunk of chunks) {
    const bytes = rest.length ? Buffer.concat([rest, chunk]) : chunk;
    // Three bytes are four letters.
    const end = bytes.length - (bytes.length % 3);
    yield bytes.toString('base64', 0, end);
    rest = bytes.subarray(end);
  }
  yield `${rest.toString('base64')}"`;
}

/** Writes a picture that is coming in as a JSON text, its data address. The file is there when it is whole. */
export async function writePictureText(path: string, type: string, picture: AsyncIterable<Buffer>): Promise<void> {
  if (!/^image\/[\w.+-]+$/.test(type)) throw new Error(`"${type}" is no type of picture.`);
  await mkdir(dirname(path), { recursive: true });
  const part = `${path}.${randomUUID()}`;
  try {
    await pipeline(toJson(type, picture), createWriteStream(part));
    await renameWhenFree(part, path);
  } catch (error) {
    await rm(part, { force: true });
    throw error;
  }
}
