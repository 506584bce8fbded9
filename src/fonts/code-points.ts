/** Adds code points behind those of a list of ranges (first, last, first, last, …), or to its last range if they touch it. */
export function addRange(ranges: number[], first: number, last: number): void {
  const end = ranges.length - 1;
  if (end > 0 && first <= ranges[end] + 1) ranges[end] = Math.max(last, ranges[end]);
  else ranges.push(first, last);
}

/** Code points as ranges: a tenth of a list's size, and JSON keeps them. */
export function toRanges(codePoints: number[]): number[] {
  const ranges: number[] = [];
  for (const codePoint of Uint32Array.from(codePoints).sort()) addRange(ranges, codePoint, codePoint);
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
