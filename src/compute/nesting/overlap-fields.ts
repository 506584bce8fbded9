import { sumOf, type Piece } from './convex-pieces';
import type { Shape } from './turned-shape';
import type { GrownPieces } from './grown-pieces';

/** So many fine cells are one coarse cell, for a first look at all places. */
export const COARSE = 8;
const FAR = 1e10;
/** So many shapes soon have a fine field with each other, which tells depths more exactly than a coarse one by itself. */
const FEW = 100;

/** For each offset between two shapes, how far one has to move until they no longer overlap. */
export interface Field {
  columns: number;
  rows: number;
  /** The offset of the first cell's centre. */
  x: number;
  y: number;
  depths: Float32Array;
}

/** Counts in marked cells how far the nearest free one is, in cells; the outermost ones are free. */
function deepen(depths: Float32Array, columns: number, rows: number): void {
  const sweep = (from: number, to: number, step: 1 | -1) => {
    const [row, before, after] = [columns * step, (columns + 1) * step, (columns - 1) * step];
    for (let at = from; at !== to; at += step) {
      if (!depths[at]) continue;
      const straight = Math.min(depths[at - step], depths[at - row]) + 1;
      const slanting = Math.min(depths[at - before], depths[at - after]) + Math.SQRT2;
      depths[at] = Math.min(depths[at], straight, slanting);
    }
  };
  const [first, last] = [columns + 1, columns * (rows - 1) - 2];
  sweep(first, last + 1, 1);
  sweep(last, first - 1, -1);
}

/** From where to where a convex area reaches in each row of a field, within `reach` cells above and below its middle. */
function spansOf({ rows, y }: Field, area: Piece, cell: number, reach: number) {
  const left = new Float64Array(rows).fill(Infinity);
  const right = new Float64Array(rows).fill(-Infinity);
  for (let i = 0, j = area.length - 2; i < area.length; j = i, i += 2) {
    const [a, b] = area[j + 1] <= area[i + 1] ? [j, i] : [i, j];
    const [ax, ay, bx, by] = [area[a], area[a + 1], area[b], area[b + 1]];
    const first = Math.max(0, Math.ceil((ay - y) / cell - reach - 1e-9));
    const last = Math.min(rows - 1, Math.floor((by - y) / cell + reach + 1e-9));
    const slope = by === ay ? 0 : (bx - ax) / (by - ay);
    for (let row = first; row <= last; row++) {
      const middle = y + row * cell;
      const one = ax + slope * (Math.max(ay, middle - reach * cell) - ay);
      const other = slope ? ax + slope * (Math.min(by, middle + reach * cell) - ay) : bx;
      left[row] = Math.min(left[row], one, other);
      right[row] = Math.max(right[row], one, other);
    }
  }
  return { left, right };
}

/** Marks the cells of which a convex area covers anything within `reach` cells of the centre: half a cell is all of it. */
export function mark(field: Field, area: Piece, cell: number, reach: number): void {
  const { depths, columns, rows, x } = field;
  const { left, right } = spansOf(field, area, cell, reach);
  for (let row = 0; row < rows; row++) {
    if (left[row] > right[row]) continue;
    const first = Math.max(0, Math.ceil((left[row] - x) / cell - reach - 1e-9));
    const last = Math.min(columns - 1, Math.floor((right[row] - x) / cell + reach + 1e-9));
    depths.fill(FAR, row * columns + first, row * columns + last + 1);
  }
}

function measure(pieces: GrownPieces, one: number, other: number, cell: number, reach = 0.5): Field {
  const { shapes, spacing } = pieces;
  const [a, b] = [shapes[one], shapes[other]];
  const columns = Math.ceil((a.width + b.width + 2 * spacing) / cell) + 5;
  const rows = Math.ceil((a.height + b.height + 2 * spacing) / cell) + 5;
  const [x, y] = [-b.width - spacing - 2 * cell, -b.height - spacing - 2 * cell];
  const field = { columns, rows, x, y, depths: new Float32Array(columns * rows) };
  for (const grown of pieces.around(one))
    for (const mirrored of pieces.mirrored(other)) mark(field, sumOf(grown.points, mirrored.points), cell, reach);
  deepen(field.depths, columns, rows);
  return field;
}

/** How a pair reads a field that was measured for a pair like it: at its own offset times `sign`, plus x and y. */
interface Reading {
  field: Field;
  sign: 1 | -1;
  x: number;
  y: number;
}

/** One cell for many, in the pair's own direction. */
function coarsen({ field, sign, x, y }: Reading, cell: number): Field {
  const { depths, columns, rows } = field;
  const across = Math.ceil(columns / COARSE);
  const down = Math.ceil(rows / COARSE);
  const coarse = new Float32Array(across * down);
  const middle = (index: number, count: number) => Math.min(count - 1, index * COARSE + COARSE / 2);
  for (let row = 0, at = 0; row < down; row++)
    for (let column = 0; column < across; column++) {
      const from = middle(row, rows) * columns + middle(column, columns);
      coarse[at++] = depths[sign > 0 ? from : depths.length - 1 - from]!;
    }
  const half = (COARSE * cell) / 2;
  const first =
    sign > 0
      ? { x: field.x - x, y: field.y - y }
      : { x: x - field.x - (columns - 1) * cell, y: y - field.y - (rows - 1) * cell };
  return { x: first.x + half, y: first.y + half, columns: across, rows: down, depths: coarse };
}

/** Only pairs that meet get a fine field: most never do. */
export class OverlapFields {
  readonly #fields: (Field | undefined)[] = [];
  readonly #readings: (Reading | undefined)[] = [];
  readonly #coarse: (Field | undefined)[] = [];
  readonly shapes: readonly Shape[];
  readonly spacing: number;

  constructor(
    private readonly pieces: GrownPieces,
    readonly cell: number,
  ) {
    ({ shapes: this.shapes, spacing: this.spacing } = pieces);
  }

  /** The same pair seen from the other shape, and both turned by half, have the same field. */
  #read(one: number, other: number): Reading {
    const { shapes, cell } = this;
    const [a, b] = [shapes[one], shapes[other]];
    const [width, height] = [a.width - b.width, a.height - b.height];
    const alike = [
      { pair: [one, other], sign: 1, x: 0, y: 0 },
      { pair: [other, one], sign: -1, x: 0, y: 0 },
      { pair: [a.opposite, b.opposite], sign: -1, x: width, y: height },
      { pair: [b.opposite, a.opposite], sign: 1, x: -width, y: -height },
    ] as const;
    const keys = alike.map(({ pair: [first = NaN, second = NaN] }) => first * shapes.length + second);
    const key = Math.min(...keys.filter(value => !Number.isNaN(value)));
    const { pair, ...reading } = alike[keys.indexOf(key)];
    const field = (this.#fields[key] ??= measure(this.pieces, pair[0]!, pair[1]!, cell));
    return { field, ...reading };
  }
  #reading(one: number, other: number): Reading {
    return (this.#readings[one * this.shapes.length + other] ??= this.#read(one, other));
  }
  /** For a first look at all places. */
  coarseOf(one: number, other: number): Field {
    return (this.#coarse[one * this.shapes.length + other] ??=
      this.shapes.length > FEW ? this.#measureCoarsely(one, other) : coarsen(this.#reading(one, other), this.cell));
  }
  #measureCoarsely(one: number, other: number): Field {
    const field = measure(this.pieces, one, other, this.cell * COARSE, 0);
    for (let i = 0; i < field.depths.length; i++) field.depths[i] *= COARSE;
    return field;
  }

  /** For shapes whose corners lie so far from each other. */
  depth(one: number, other: number, dx: number, dy: number): number {
    const [a, b] = [this.shapes[one], this.shapes[other]];
    const { spacing } = this;
    if (dx > a.width + spacing || dy > a.height + spacing || -dx > b.width + spacing || -dy > b.height + spacing)
      return 0;
    const { field, sign, x, y } = this.#reading(one, other);
    const { columns, rows, depths } = field;
    const column = Math.round((sign * dx + x - field.x) / this.cell);
    const row = Math.round((sign * dy + y - field.y) / this.cell);
    return column < 0 || row < 0 || column >= columns || row >= rows ? 0 : depths[row * columns + column];
  }
}
