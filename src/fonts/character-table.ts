import { addRange } from './code-points';

/** Tables by platform and encoding, the best first: all of Unicode, then its first plane. */
const UNICODE = ['3,10', '0,6', '0,4', '3,1', '0,3', '0,2', '0,1', '0,0'];
const SYMBOLS = '3,0';

/** Where the table begins that knows most characters. */
function findTable(view: DataView): number | undefined {
  const tables = new Map<string, number>();
  for (let i = 0, at = 4; i < view.getUint16(2); i++, at += 8)
    tables.set(`${view.getUint16(at)},${view.getUint16(at + 2)}`, view.getUint32(at + 4));
  // In a font of symbols, letters stand for what lies elsewhere.
  if (tables.has(SYMBOLS)) return undefined;
  return tables.get(UNICODE.find(key => tables.has(key)) ?? '');
}

function readGroups(view: DataView, start: number): number[] {
  const ranges: number[] = [];
  const groups = view.getUint32(start + 12);
  for (let i = 0, at = start + 16; i < groups; i++, at += 12)
    addRange(ranges, view.getUint32(at), view.getUint32(at + 4));
  return ranges;
}

function readSegments(view: DataView, start: number): number[] {
  const ranges: number[] = [];
  const size = view.getUint16(start + 6);
  for (let at = start + 14; at < start + 14 + size; at += 2) {
    const first = view.getUint16(at + 2 + size);
    // The last one only ends the list.
    if (first !== 0xffff) addRange(ranges, first, view.getUint16(at));
  }
  return ranges;
}

/** By the number of a table's format. */
const READERS: Partial<Record<number, (view: DataView, start: number) => number[]>> = {
  4: readSegments,
  12: readGroups,
};

/**
 * The characters that a font's table leads from, as ranges: to look up each of them in a large font takes longer than all
 * else. A few may have no glyph. Nothing for tables of rare kinds.
 */
export function readCharacterTable(bytes: Uint8Array, offset: number): number[] | undefined {
  const view = new DataView(bytes.buffer, bytes.byteOffset + offset);
  const start = findTable(view);
  return start === undefined ? undefined : READERS[view.getUint16(start)]?.(view, start);
}
