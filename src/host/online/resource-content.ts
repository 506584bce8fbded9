import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { SentResource, StoredResource } from '@/protocol/services';
import { dataPath } from '../files/data-paths';

const FOLDER = 'temp_project';
const RESOURCE_FILE = /^[\w-]+\/[\w-]+\.akvx$/;
/** Before the pixels in the file of a picture. */
const PICTURE = /^\{"base64":"data:([\w/+.-]+);base64,/;
const END = '"}'.length;
/** So much is worked on at a time, in whole groups of four letters: the host serves others in between. */
const PIECE = 1024 ** 2;

async function* piecesOf(text: Buffer): AsyncGenerator<Buffer> {
  for (let start = 0; start < text.length; start += PIECE) {
    yield text.subarray(start, start + PIECE);
    await new Promise(resolve => setImmediate(resolve));
  }
}

async function digestOf(text: Buffer): Promise<string> {
  const hash = createHash('sha256');
  for await (const piece of piecesOf(text)) hash.update(piece);
  return hash.digest('hex');
}

async function decodeBase64(text: Buffer): Promise<Buffer<ArrayBuffer>> {
  const bytes = Buffer.allocUnsafe(Math.ceil((text.length * 3) / 4));
  let size = 0;
  for await (const piece of piecesOf(text)) size += bytes.write(piece.toString('latin1'), size, 'base64');
  return bytes.subarray(0, size);
}

/** What a storage gets of a project's resource: the bytes of a picture itself, anything else as the text that it is. */
export async function readResource({
  file,
  member,
}: StoredResource): Promise<SentResource & { data: Buffer<ArrayBuffer> }> {
  if (!RESOURCE_FILE.test(file)) throw new Error(`"${file}" is no resource of a project.`);
  const text = await readFile(dataPath(`${FOLDER}/${file}`));
  const hash = await digestOf(text);
  const head = member ? null : PICTURE.exec(text.toString('latin1', 0, 100));
  let data: Buffer<ArrayBuffer> = text;
  if (head) data = await decodeBase64(text.subarray(head[0].length, text.length - END));
  else if (member) data = Buffer.concat([Buffer.from(`{${JSON.stringify(member)}:`), text, Buffer.from('}')]);
  return { data, size: data.length, contentType: head?.[1] ?? 'text/plain', hash };
}
