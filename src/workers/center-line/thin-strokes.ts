import { grayAt } from './even-light';

/** A plane of one byte a pixel: 1 is a stroke, 0 the background. */
export type Grid = Uint8Array;

/** Dark pixels become strokes; transparency doesn't count. */
export function binarise(data: ArrayLike<number>, width: number, height: number, threshold: number): Grid {
  const grid = new Uint8Array(width * height);
  for (let p = 0, i = 0; p < grid.length; p++, i += 4) if (grayAt(data, i) < threshold) grid[p] = 1;
  return grid;
}

/** Whether a pixel lies at the edge of its stroke, on the side that is thinned in this step, and holds nothing together. */
function canGo(grid: Grid, p: number, width: number, isFirst: boolean): boolean {
  const [n, ne, e, se] = [grid[p - width], grid[p - width + 1], grid[p + 1], grid[p + width + 1]];
  const [s, sw, w, nw] = [grid[p + width], grid[p + width - 1], grid[p - 1], grid[p - width - 1]];
  const neighbours = n + ne + e + se + s + sw + w + nw;
  if (neighbours < 2 || neighbours > 6) return false;
  const beginnings =
    Number(n < ne) +
    Number(ne < e) +
    Number(e < se) +
    Number(se < s) +
    Number(s < sw) +
    Number(sw < w) +
    Number(w < nw) +
    Number(nw < n);
  if (beginnings !== 1) return false;
  return isFirst ? !(e && s && (n || w)) : !(n && w && (e || s));
}

/**
 * Thins strokes to lines one pixel wide, in place (Zhang and Suen). Pixels on the border of the image stay as they are.
 */
export function thinStrokes(grid: Grid, width: number, height: number): void {
  const ring = [-width, -width + 1, 1, width + 1, width, width - 1, -1, -width - 1];
  // A pixel can only go when something around it has changed since it was last looked at, two steps before. Most of a
  // dark area is therefore never looked at until the edge arrives.
  const changedAt = new Int32Array(grid.length);
  const isWatched = new Uint8Array(grid.length);
  let watched: number[] = [];
  for (let y = 1; y < height - 1; y++)
    for (let x = 1, p = y * width + 1; x < width - 1; x++, p++)
      if (grid[p] && ring.some(offset => !grid[p + offset])) {
        isWatched[p] = 1;
        watched.push(p);
      }
  const removed: number[] = [];
  for (let step = 0; ; step++) {
    const isFirst = step % 2 === 0;
    removed.length = 0;
    for (const p of watched) if (canGo(grid, p, width, isFirst)) removed.push(p);
    if (!removed.length && !isFirst) return;
    for (const p of removed) grid[p] = 0;
    const next: number[] = [];
    for (const p of removed)
      for (const offset of ring) {
        const neighbour = p + offset;
        if (!grid[neighbour]) continue;
        changedAt[neighbour] = step;
        const x = neighbour % width;
        const isInside = x > 0 && x < width - 1 && neighbour >= width && neighbour < grid.length - width;
        if (isWatched[neighbour] || !isInside) continue;
        isWatched[neighbour] = 1;
        next.push(neighbour);
      }
    for (const p of watched)
      if (grid[p] && changedAt[p] >= step - 1) next.push(p);
      else isWatched[p] = 0;
    watched = next;
  }
}
