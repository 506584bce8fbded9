import { crc32 } from 'node:zlib';
import archiver from 'archiver';
import { utils, write } from '@e965/xlsx';

export type Packed = Record<string, Uint8Array>;

/** A sheet as office programs write it. */
export const sheet = (rows: unknown[][], bookType: 'xlsx' | 'biff8' = 'xlsx'): Uint8Array => {
  const book = utils.book_new(utils.aoa_to_sheet(rows), 'People');
  return write(book, { type: 'buffer', bookType }) as Buffer;
};

export async function zip(files: Packed): Promise<Buffer> {
  const archive = archiver('zip');
  const parts: Buffer[] = [];
  archive.on('data', (part: Buffer) => parts.push(part));
  for (const [name, content] of Object.entries(files)) archive.append(Buffer.from(content), { name });
  await archive.finalize();
  return Buffer.concat(parts);
}

/** As this format writes numbers. */
const number = (value: number) => {
  if (value < 0x80) return Buffer.from([value]);
  const bytes = Buffer.alloc(9, 0xff);
  bytes.writeBigUInt64LE(BigInt(value), 1);
  return bytes;
};
const crc = (content: Uint8Array) => {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32LE(crc32(content));
  return bytes;
};

/** All files one after another, as they are. */
export function sevenZip(files: Packed): Buffer {
  const contents = Object.values(files).map(content => Buffer.from(content));
  const packed = Buffer.concat(contents);
  const names = Buffer.from(
    Object.keys(files)
      .map(name => `${name}\0`)
      .join(''),
    'utf16le',
  );
  const ids = (...bytes: number[]) => Buffer.from(bytes);
  const header = Buffer.concat([
    ids(0x01, 0x04),
    ids(0x06, 0, 1, 0x09),
    number(packed.length),
    ids(0),
    ids(0x07, 0x0b, 1, 0, 1, 0x01, 0, 0x0c),
    number(packed.length),
    ids(0),
    ids(0x08, 0x0d),
    number(contents.length),
    ids(0x09),
    ...contents.slice(0, -1).map(({ length }) => number(length)),
    ids(0x0a, 1),
    ...contents.map(crc),
    ids(0, 0),
    ids(0x05),
    number(contents.length),
    ids(0x11),
    number(names.length + 1),
    ids(0),
    names,
    ids(0, 0),
  ]);
  const start = Buffer.alloc(20);
  start.writeBigUInt64LE(BigInt(packed.length), 0);
  start.writeBigUInt64LE(BigInt(header.length), 8);
  crc(header).copy(start, 16);
  return Buffer.concat([Buffer.from('377abcaf271c0004', 'hex'), crc(start), start, packed, header]);
}

/** No free program packs this kind: the files lie in it as they are. */
export function rar(files: Packed): Buffer {
  const header = (type: number, flags: number, fields: Buffer, packed = 0) => {
    const head = Buffer.alloc(7);
    head.writeUInt8(type, 2);
    head.writeUInt16LE(flags | (packed ? 0x8000 : 0), 3);
    head.writeUInt16LE(7 + fields.length, 5);
    const all = Buffer.concat([head, fields]);
    all.writeUInt16LE(crc32(all.subarray(2)) & 0xffff, 0);
    return all;
  };
  const parts = [Buffer.from('526172211a0700', 'hex'), header(0x73, 0, Buffer.alloc(6))];
  for (const [name, content] of Object.entries(files)) {
    // Names in UTF-8 stand alone.
    const bytes = Buffer.from(name);
    const fields = Buffer.alloc(25 + bytes.length);
    fields.writeUInt32LE(content.length, 0);
    fields.writeUInt32LE(content.length, 4);
    fields.writeUInt8(3, 8);
    fields.writeUInt32LE(crc32(content), 9);
    fields.writeUInt32LE(0x5a210000, 13);
    fields.writeUInt8(20, 17);
    fields.writeUInt8(0x30, 18);
    fields.writeUInt16LE(bytes.length, 19);
    fields.writeUInt32LE(0o100644, 21);
    bytes.copy(fields, 25);
    parts.push(header(0x74, 0x200, fields, content.length), Buffer.from(content));
  }
  return Buffer.concat([...parts, header(0x7b, 0, Buffer.alloc(0))]);
}
