import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { SentResource, StoredResource } from '@/protocol/services';
import { dataPath } from '../files/data-paths';

const FOLDER = 'temp_project';
const RESOURCE_FILE = /^[\w-]+\/[\w-]+\.akvx$/;
/** Before the pixels in the file of a picture. */
const PICTURE = /^\{"base64":"data:([\w/+.-]+);base64,/;
const END = '"}'.length;
/** So much is decoded at a time, in whole groups of four: the host serves others in between. */
const PIECE = 4 * 1024 ** 2;

async function decodeBase64(text: Buffer): Promise<Buffer<ArrayBuffer>> {
  const bytes = Buffer.allocUnsafe(Math.ceil((text.length * 3) / 4));
  let size = 0;
  for (let start = 0; start < text.length; start += PIECE) {
    size += bytes.write(text.toString('latin1', start, Math.min(start + PIECE, text.length)), size, 'base64');
    if (start + PIECE < text.length) await new Promise(resolve => setImmediate(resolve));
  }
  return bytes.subarray(0, size);
}

/** What a storage gets of a project's resource: the bytes of a picture itself, anything else as the text that it is. */
export async function readResource({
  file,
  member,
}: StoredResource): Promise<SentResource & { data: Buffer<ArrayBuffer> }> {
  if (!RESOURCE_FILE.test(file)) throw new Error(`"${file}" is no resource of a project.`);
  const text = await readFile(dataPath(`${FOLDER}/${file}`));
  const hash = createHash('sha256').update(text).digest('hex');
  const head = member ? null : PICTURE.exec(text.toString('latin1', 0, 100));
  let data: Buffer<ArrayBuffer> = text;
  if (head) data = await decodeBase64(text.subarray(head[0].length, text.length - END));
  else if (member) data = Buffer.concat([Buffer.from(`{${JSON.stringify(member)}:`), text, Buffer.from('}')]);
  return { data, size: data.length, contentType: head?.[1] ?? 'text/plain', hash };
}
