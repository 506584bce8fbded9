import type { Grid } from './thin-strokes';

/** Around a pixel, clockwise from its upper left. */
export const RING = [
  [-1, -1],
  [0, -1],
  [1, -1],
  [1, 0],
  [1, 1],
  [0, 1],
  [-1, 1],
  [-1, 0],
] as const;

/**
 * The connected lines of a thinned grid, each as its pixels in reading order. Labels are joined in a single pass, so a
 * line may come in several pieces; joining lines puts them together again.
 */
export function findComponents(grid: Grid, width: number, height: number): Uint32Array[] {
  const ring = RING.map(([dx, dy]) => dy * width + dx);
  const labels = new Uint32Array(grid.length);
  const pixels: number[] = [];
  let next = 1;
  for (let y = 1; y < height - 1; y++)
    for (let x = 1, p = y * width + 1; x < width - 1; x++, p++) {
      if (!grid[p]) continue;
      const neighbour = ring.find(offset => labels[p + offset]);
      labels[p] = neighbour === undefined ? next++ : labels[p + neighbour];
      pixels.push(p);
    }
  // A whole group moves when two meet; its label then stands for another one.
  const moved = new Uint32Array(next);
  for (let label = 0; label < next; label++) moved[label] = label;
  const groupOf = (label: number) => {
    while (moved[label] !== label) label = moved[label] = moved[moved[label]];
    return label;
  };
  for (const p of pixels) {
    const own = groupOf(labels[p]);
    for (const offset of ring) {
      const other = labels[p + offset] && groupOf(labels[p + offset]);
      if (other > own) {
        moved[other] = own;
        break;
      }
    }
  }
  const sizes = new Uint32Array(next);
  for (const p of pixels) sizes[groupOf(labels[p])]++;
  const components: Uint32Array[] = [];
  const places = new Int32Array(next).fill(-1);
  const filled: number[] = [];
  for (let label = 1; label < next; label++)
    if (sizes[label]) {
      places[label] = components.length;
      components.push(new Uint32Array(sizes[label]));
      filled.push(0);
    }
  for (const p of pixels) {
    const place = places[groupOf(labels[p])];
    components[place][filled[place]++] = p;
  }
  return components;
}
