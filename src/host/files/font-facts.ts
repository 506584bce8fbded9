import { open } from 'node:fs/promises';

/** Names, characters and measures of a font. Its outlines fill nine tenths of the file. */
const FACTS = new Set(['head', 'hhea', 'maxp', 'name', 'post', 'OS/2', 'cmap', 'fvar', 'GPOS']);

const COLLECTION = 0x74746366;
const FONTS = [0x00010000, 0x74727565, 0x4f54544f];
/** Enough for the directory of any font, and of most collections. */
const START = 4096;

/** A font file, or a collection, without what only draws it; nothing for files that aren't built like one. */
export async function readFontFacts(path: string): Promise<Buffer | undefined> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const read = async (from: number, length: number) => {
      if (from + length > size) throw new RangeError('The file is cut off.');
      const part = Buffer.alloc(length);
      await file.read(part, 0, length, from);
      return part;
    };
    const start = await read(0, Math.min(START, size));
    const take = (from: number, length: number) =>
      from + length <= start.length ? start.subarray(from, from + length) : read(from, length);

    const isCollection = start.readUInt32BE(0) === COLLECTION;
    if (!isCollection && !FONTS.includes(start.readUInt32BE(0))) return undefined;
    const header = Buffer.from(await take(0, isCollection ? 12 + start.readUInt32BE(8) * 4 : 0));
    const places = isCollection
      ? Array.from({ length: start.readUInt32BE(8) }, (_, i) => header.readUInt32BE(12 + i * 4))
      : [0];
    const directories = await Promise.all(
      places.map(async place => {
        const head = Buffer.from(await take(place, 12));
        const entries = await take(place + 12, head.readUInt16BE(4) * 16);
        const kept: Buffer[] = [];
        for (let i = 0; i < entries.length; i += 16)
          if (FACTS.has(entries.toString('latin1', i, i + 4))) kept.push(Buffer.from(entries.subarray(i, i + 16)));
        head.writeUInt16BE(kept.length, 4);
        return { head, kept };
      }),
    );

    // The fonts of a collection share tables.
    const tables = new Map<string, { content: Buffer; place: number }>();
    let end = header.length + directories.reduce((sum, { kept }) => sum + 12 + kept.length * 16, 0);
    for (const entry of directories.flatMap(({ kept }) => kept)) {
      const [from, length] = [entry.readUInt32BE(8), entry.readUInt32BE(12)];
      const key = `${from} ${length}`;
      if (!tables.has(key)) {
        tables.set(key, { content: Buffer.from(await take(from, length)), place: end });
        end += Math.ceil(length / 4) * 4;
        if (end > size + START) throw new RangeError('Its tables lie over each other.');
      }
      entry.writeUInt32BE(tables.get(key)!.place, 8);
    }

    const result = Buffer.alloc(end);
    let place = header.length;
    directories.forEach(({ head, kept }, i) => {
      if (isCollection) header.writeUInt32BE(place, 12 + i * 4);
      for (const part of [head, ...kept]) place += part.copy(result, place);
    });
    header.copy(result);
    for (const table of tables.values()) table.content.copy(result, table.place);
    return result;
  } catch (error) {
    if (error instanceof RangeError) return undefined;
    throw error;
  } finally {
    await file.close();
  }
}
