import { type FileHandle, open } from 'node:fs/promises';

/** Names, characters and measures of a font. Its outlines fill nine tenths of the file. */
const FACTS = new Set(['head', 'hhea', 'maxp', 'name', 'post', 'OS/2', 'cmap', 'fvar', 'GPOS']);

const COLLECTION = 0x74746366;
const FONTS = [0x00010000, 0x74727565, 0x4f54544f];
/** Enough for the directory of any font, and of most collections. */
const START = 4096;

/** Gives a copy of a part of the file, and fails beyond its end. */
type Read = (from: number, length: number) => Promise<Buffer>;

async function readerOf(file: FileHandle, size: number): Promise<Read> {
  const readThere = async (from: number, length: number) => {
    if (from + length > size) throw new RangeError('The file is cut off.');
    const part = Buffer.alloc(length);
    await file.read(part, 0, length, from);
    return part;
  };
  const start = await readThere(0, Math.min(START, size));
  return async (from, length) =>
    from + length <= start.length ? Buffer.from(start.subarray(from, from + length)) : readThere(from, length);
}

/** The list of a font's tables, without those that only draw it. */
interface Directory {
  head: Buffer;
  /** Each names a table's kind, its place and its length. */
  entries: Buffer[];
}

const HEAD = 12;
const ENTRY = 16;
const sizeOf = ({ entries }: Directory) => HEAD + entries.length * ENTRY;

async function readDirectory(read: Read, place: number): Promise<Directory> {
  const head = await read(place, HEAD);
  const all = await read(place + HEAD, head.readUInt16BE(4) * ENTRY);
  const entries: Buffer[] = [];
  for (let at = 0; at < all.length; at += ENTRY)
    if (FACTS.has(all.toString('latin1', at, at + 4))) entries.push(all.subarray(at, at + ENTRY));
  head.writeUInt16BE(entries.length, 4);
  return { head, entries };
}

/** The tables that these entries name, to stand one behind the other from `start` on, where the entries then look. */
async function gatherTables(entries: Buffer[], read: Read, start: number, mostEnd: number): Promise<Buffer[]> {
  const tables: Buffer[] = [];
  const places = new Map<string, number>();
  let end = start;
  for (const entry of entries) {
    const [from, length] = [entry.readUInt32BE(8), entry.readUInt32BE(12)];
    // The fonts of a collection share tables.
    const name = `${from} ${length}`;
    if (!places.has(name)) {
      places.set(name, end);
      const gap = (4 - (length % 4)) % 4;
      tables.push(await read(from, length), Buffer.alloc(gap));
      end += length + gap;
      if (end > mostEnd) throw new RangeError('Its tables lie over each other.');
    }
    entry.writeUInt32BE(places.get(name)!, 8);
  }
  return tables;
}

async function reduceFont(read: Read, mostEnd: number): Promise<Buffer | undefined> {
  const kind = (await read(0, 4)).readUInt32BE();
  if (!FONTS.includes(kind)) return undefined;
  const directory = await readDirectory(read, 0);
  const tables = await gatherTables(directory.entries, read, sizeOf(directory), mostEnd);
  return Buffer.concat([directory.head, ...directory.entries, ...tables]);
}

/** A collection begins with the places of its fonts. */
async function reduceCollection(read: Read, mostEnd: number): Promise<Buffer> {
  const count = (await read(8, 4)).readUInt32BE();
  const header = await read(0, 12 + count * 4);
  const places = Array.from({ length: count }, (_, i) => header.readUInt32BE(12 + i * 4));
  const directories = await Promise.all(places.map(place => readDirectory(read, place)));
  let end = header.length;
  for (const [i, directory] of directories.entries()) {
    header.writeUInt32BE(end, 12 + i * 4);
    end += sizeOf(directory);
  }
  const entries = directories.flatMap(directory => directory.entries);
  const tables = await gatherTables(entries, read, end, mostEnd);
  return Buffer.concat([header, ...directories.flatMap(({ head, entries }) => [head, ...entries]), ...tables]);
}

/** A font file, or a collection, without what only draws it; nothing for files that aren't built like one. */
export async function readFontFacts(path: string): Promise<Buffer | undefined> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const read = await readerOf(file, size);
    const isCollection = (await read(0, 4)).readUInt32BE() === COLLECTION;
    return await (isCollection ? reduceCollection : reduceFont)(read, size + START);
  } catch (error) {
    if (error instanceof RangeError) return undefined;
    throw error;
  } finally {
    await file.close();
  }
}
