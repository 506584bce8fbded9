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
