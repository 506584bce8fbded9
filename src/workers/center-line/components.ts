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
  const groups = new LabelGroups(next);
  for (const p of pixels) {
    const own = groups.of(labels[p]);
    for (const offset of ring) {
      const other = labels[p + offset] && groups.of(labels[p + offset]);
      if (other > own) {
        groups.join(other, own);
        break;
      }
    }
  }
  return collect(pixels, p => groups.of(labels[p]), next);
}

/** Labels that mean the same component: a whole group moves when two meet. */
class LabelGroups {
  /** Each label's next one on the way to that which stands for its group. */
  readonly #moved: Uint32Array;

  constructor(count: number) {
    this.#moved = new Uint32Array(count).map((_, label) => label);
  }

  of(label: number): number {
    const moved = this.#moved;
    let group = label;
    while (moved[group] !== group) group = moved[group] = moved[moved[group]];
    return group;
  }

  join(group: number, into: number): void {
    this.#moved[group] = into;
  }
}

/** The pixels of each group, by the order of the groups. */
function collect(pixels: readonly number[], groupOf: (pixel: number) => number, count: number): Uint32Array[] {
  const sizes = new Uint32Array(count);
  for (const p of pixels) sizes[groupOf(p)]++;
  const components: Uint32Array[] = [];
  // Most labels have joined another's group. Each of the others has its place among the components.
  const places = new Uint32Array(count);
  sizes.forEach((size, group) => {
    if (size) places[group] = components.push(new Uint32Array(size)) - 1;
  });
  const filled = new Uint32Array(components.length);
  for (const p of pixels) {
    const place = places[groupOf(p)];
    components[place][filled[place]++] = p;
  }
  return components;
}
