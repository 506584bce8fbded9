/** A plane of one byte a pixel: 1 is a stroke, 0 the background. */
export type Grid = Uint8Array;

/** Dark pixels become strokes; transparency doesn't count. */
export function binarise(data: ArrayLike<number>, width: number, height: number, threshold: number): Grid {
  const grid = new Uint8Array(width * height);
  for (let p = 0, i = 0; p < grid.length; p++, i += 4)
    if (0.3 * data[i] + 0.6 * data[i + 1] + 0.1 * data[i + 2] < threshold) grid[p] = 1;
  return grid;
}

/**
 * Thins strokes to lines one pixel wide, in place (Zhang and Suen). Pixels on the border of the image stay as they are.
 */
export function thinStrokes(grid: Grid, width: number, height: number): void {
  // Only pixels next to a changed one can change; a list of the strokes spares the empty paper.
  let strokes: number[] | Uint32Array = [];
  for (let y = 1; y < height - 1; y++)
    for (let x = 1, p = y * width + 1; x < width - 1; x++, p++) if (grid[p]) (strokes as number[]).push(p);
  const marked: number[] = [];
  for (let isFirst = true; ; isFirst = !isFirst) {
    marked.length = 0;
    for (const p of strokes) {
      const n = grid[p - width];
      const ne = grid[p - width + 1];
      const e = grid[p + 1];
      const se = grid[p + width + 1];
      const s = grid[p + width];
      const sw = grid[p + width - 1];
      const w = grid[p - 1];
      const nw = grid[p - width - 1];
      const neighbours = n + ne + e + se + s + sw + w + nw;
      if (neighbours < 2 || neighbours > 6) continue;
      const transitions =
        (n < ne ? 1 : 0) +
        (ne < e ? 1 : 0) +
        (e < se ? 1 : 0) +
        (se < s ? 1 : 0) +
        (s < sw ? 1 : 0) +
        (sw < w ? 1 : 0) +
        (w < nw ? 1 : 0) +
        (nw < n ? 1 : 0);
      if (transitions !== 1) continue;
      if (isFirst ? !(n && e && s) && !(e && s && w) : !(n && e && w) && !(n && s && w)) marked.push(p);
    }
    for (const p of marked) grid[p] = 0;
    if (marked.length) strokes = strokes.filter(p => grid[p]) as number[];
    else if (!isFirst) return;
  }
}
