import { crc32, deflateSync, inflateSync } from 'node:zlib';

/** Four bytes for each pixel, row by row. */
export interface Pixels {
  width: number;
  height: number;
  data: Uint8ClampedArray;
}

const ADDRESS = 'data:image/png;base64,';
const SIGNATURE = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);

function chunk(name: string, content: Uint8Array): Buffer {
  const body = Buffer.concat([Buffer.from(name), content]);
  const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(content.length);
  sum.writeUInt32BE(crc32(body));
  return Buffer.concat([length, body, sum]);
}

export function toPng({ width, height, data }: Pixels): Buffer {
  const head = Buffer.alloc(13);
  head.writeUInt32BE(width);
  head.writeUInt32BE(height, 4);
  head.set([8, 6], 8);
  const rows = Buffer.alloc(height * (width * 4 + 1));
  for (let row = 0; row < height; row++)
    rows.set(data.subarray(row * width * 4, (row + 1) * width * 4), row * (width * 4 + 1) + 1);
  const chunks = [chunk('IHDR', head), chunk('IDAT', deflateSync(rows, { level: 1 })), chunk('IEND', Buffer.alloc(0))];
  return Buffer.concat([SIGNATURE, ...chunks]);
}

export const toAddress = (pixels: Pixels): string => ADDRESS + toPng(pixels).toString('base64');
export const toFile = (pixels: Pixels): Blob => new Blob([new Uint8Array(toPng(pixels))], { type: 'image/png' });

/** Only pictures that `toAddress` has made. */
export const fromAddress = (address: string): Pixels | undefined =>
  address.startsWith(ADDRESS) ? fromPng(Buffer.from(address.slice(ADDRESS.length), 'base64')) : undefined;

/** Only what `toPng` has made. */
export function fromPng(file: Buffer): Pixels | undefined {
  if (file.length < 50 || !file.subarray(0, 8).equals(SIGNATURE)) return undefined;
  const [width, height, length] = [file.readUInt32BE(16), file.readUInt32BE(20), file.readUInt32BE(33)];
  const rows = inflateSync(file.subarray(41, 41 + length));
  const data = new Uint8ClampedArray(width * height * 4);
  for (let row = 0; row < height; row++)
    data.set(rows.subarray(row * (width * 4 + 1) + 1, (row + 1) * (width * 4 + 1)), row * width * 4);
  return { width, height, data };
}
