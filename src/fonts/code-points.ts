/** Code points as ranges (first, last, first, last, …): a tenth of a list's size, and JSON keeps them. */
export function toRanges(codePoints: number[]): number[] {
  const sorted = Uint32Array.from(codePoints).sort();
  const ranges: number[] = [];
  for (const codePoint of sorted) {
    const last = ranges.length - 1;
    if (ranges.length && codePoint <= ranges[last] + 1) ranges[last] = codePoint;
    else ranges.push(codePoint, codePoint);
  }
  return ranges;
}

export function rangesHave(ranges: number[], codePoint: number): boolean {
  let low = 0;
  let high = ranges.length / 2 - 1;
  while (low <= high) {
    const middle = (low + high) >> 1;
    if (codePoint < ranges[middle * 2]) high = middle - 1;
    else if (codePoint > ranges[middle * 2 + 1]) low = middle + 1;
    else return true;
  }
  return false;
}

/** Tables by platform and encoding, the best first: all of Unicode, then its first plane. */
const UNICODE = ['3,10', '0,6', '0,4', '3,1', '0,3', '0,2', '0,1', '0,0'];

const SYMBOLS = '3,0';

/**
 * The characters that a font's table leads from, as ranges: to look up each of them in a large font takes longer than all
 * else. A few may have no glyph. Nothing for tables of rare kinds.
 */
export function readCharacterTable(bytes: Uint8Array, offset: number): number[] | undefined {
  const view = new DataView(bytes.buffer, bytes.byteOffset + offset);
  const tables = new Map<string, number>();
  for (let i = 0, at = 4; i < view.getUint16(2); i++, at += 8)
    tables.set(`${view.getUint16(at)},${view.getUint16(at + 2)}`, view.getUint32(at + 4));
  // In a font of symbols, letters stand for what lies elsewhere.
  if (tables.has(SYMBOLS)) return undefined;
  const start = tables.get(UNICODE.find(key => tables.has(key)) ?? '');
  if (start === undefined) return undefined;
  const ranges: number[] = [];
  const add = (first: number, last: number) => {
    const end = ranges.length - 1;
    if (end > 0 && first <= ranges[end] + 1) ranges[end] = Math.max(last, ranges[end]);
    else ranges.push(first, last);
  };
  const format = view.getUint16(start);
  if (format === 12) {
    const groups = view.getUint32(start + 12);
    for (let i = 0, at = start + 16; i < groups; i++, at += 12) add(view.getUint32(at), view.getUint32(at + 4));
  } else if (format === 4) {
    const size = view.getUint16(start + 6);
    for (let at = start + 14; at < start + 14 + size; at += 2) {
      const first = view.getUint16(at + 2 + size);
      // The last one only ends the list.
      if (first !== 0xffff) add(first, view.getUint16(at));
    }
  } else return undefined;
  return ranges;
}
