import { discAround, sumOf, type Piece, type Shape } from './convex-pieces';

/** So many fine cells are one coarse cell, for a first look at all places. */
export const COARSE = 4;
const FAR = 1e10;

/** For each offset between two shapes, how far one has to move until they no longer overlap. */
export interface Field {
  columns: number;
  rows: number;
  /** The offset of the first cell's centre. */
  x: number;
  y: number;
  depths: Float32Array;
  coarse: Float32Array;
  coarseColumns: number;
  coarseRows: number;
}

/** Squared distances to the nearest cell that holds 0, along one line. */
function spread(values: Float64Array, count: number, result: Float64Array, places: Int32Array, ends: Float64Array) {
  let k = 0;
  places[0] = 0;
  ends[0] = -Infinity;
  ends[1] = Infinity;
  const meeting = (q: number, p: number) => (values[q]! + q * q - values[p]! - p * p) / (2 * (q - p));
  for (let q = 1; q < count; q++) {
    let at = meeting(q, places[k]!);
    while (at <= ends[k]!) at = meeting(q, places[--k]!);
    places[++k] = q;
    ends[k] = at;
    ends[k + 1] = Infinity;
  }
  k = 0;
  for (let q = 0; q < count; q++) {
    while (ends[k + 1]! < q) k++;
    result[q] = (q - places[k]!) ** 2 + values[places[k]!]!;
  }
}

/** Marks every cell that a convex area touches. */
function mark(grid: Float64Array, area: Piece, { columns, rows, x, y }: Omit<Field, 'depths'>, cell: number): void {
  const left = new Float64Array(rows).fill(Infinity);
  const right = new Float64Array(rows).fill(-Infinity);
  for (let i = 0, j = area.length - 2; i < area.length; j = i, i += 2) {
    const [a, b] = area[j + 1]! <= area[i + 1]! ? [j, i] : [i, j];
    const [ax, ay, bx, by] = [area[a]!, area[a + 1]!, area[b]!, area[b + 1]!];
    const first = Math.max(0, Math.ceil((ay - y) / cell - 0.5 - 1e-9));
    const last = Math.min(rows - 1, Math.floor((by - y) / cell + 0.5 + 1e-9));
    for (let row = first; row <= last; row++) {
      const at = (height: number) => (by === ay ? ax : ax + ((bx - ax) * (height - ay)) / (by - ay));
      const one = at(Math.max(ay, y + (row - 0.5) * cell));
      const other = by === ay ? bx : at(Math.min(by, y + (row + 0.5) * cell));
      left[row] = Math.min(left[row]!, one, other);
      right[row] = Math.max(right[row]!, one, other);
    }
  }
  for (let row = 0; row < rows; row++) {
    if (left[row]! > right[row]!) continue;
    const first = Math.max(0, Math.ceil((left[row]! - x) / cell - 0.5 - 1e-9));
    const last = Math.min(columns - 1, Math.floor((right[row]! - x) / cell + 0.5 + 1e-9));
    grid.fill(FAR, row * columns + first, row * columns + last + 1);
  }
}

function coarsen(field: Omit<Field, 'coarse'>): Field {
  const { columns, rows, coarseColumns, coarseRows, depths } = field;
  const coarse = new Float32Array(coarseColumns * coarseRows);
  const middle = (index: number, count: number) => Math.min(count - 1, index * COARSE + COARSE / 2);
  for (let row = 0; row < coarseRows; row++)
    for (let column = 0; column < coarseColumns; column++)
      coarse[row * coarseColumns + column] = depths[middle(row, rows) * columns + middle(column, columns)]!;
  return { ...field, coarse };
}

function measure(one: Shape, other: Shape, cell: number, spacing: number): Field {
  const columns = Math.ceil((one.width + other.width + 2 * spacing) / cell) + 5;
  const rows = Math.ceil((one.height + other.height + 2 * spacing) / cell) + 5;
  const place = {
    ...{ columns, rows, x: -other.width - spacing - 2 * cell, y: -other.height - spacing - 2 * cell },
    ...{ coarseColumns: Math.ceil(columns / COARSE), coarseRows: Math.ceil(rows / COARSE) },
    coarse: new Float32Array(),
  };
  const grid = new Float64Array(columns * rows);
  const room = spacing > 0 ? discAround(spacing) : undefined;
  const mirrored = other.pieces.map(piece => piece.map(value => -value));
  for (const piece of one.pieces) {
    const grown = room ? sumOf(piece, room) : piece;
    for (const opposite of mirrored) mark(grid, sumOf(grown, opposite), place, cell);
  }
  const most = Math.max(columns, rows);
  const [line, result, ends] = [new Float64Array(most), new Float64Array(most), new Float64Array(most + 1)];
  const places = new Int32Array(most);
  for (let column = 0; column < columns; column++) {
    for (let row = 0; row < rows; row++) line[row] = grid[row * columns + column]!;
    spread(line, rows, result, places, ends);
    for (let row = 0; row < rows; row++) grid[row * columns + column] = result[row]!;
  }
  const depths = new Float32Array(columns * rows);
  for (let row = 0; row < rows; row++) {
    spread(grid.subarray(row * columns, (row + 1) * columns), columns, result, places, ends);
    for (let column = 0; column < columns; column++) depths[row * columns + column] = Math.sqrt(result[column]!);
  }
  return coarsen({ ...place, depths });
}

const opposite = (field: Field, cell: number): Field =>
  coarsen({
    ...field,
    depths: field.depths.slice().reverse(),
    x: -(field.x + (field.columns - 1) * cell),
    y: -(field.y + (field.rows - 1) * cell),
  });

/** Only pairs that meet get a field: most never do. */
export class OverlapFields {
  readonly #fields = new Map<number, Field>();
  constructor(
    readonly shapes: readonly Shape[],
    readonly cell: number,
    readonly spacing: number,
  ) {}

  of(one: number, other: number): Field {
    const key = one * this.shapes.length + other;
    let field = this.#fields.get(key);
    if (!field) {
      field =
        one <= other
          ? measure(this.shapes[one]!, this.shapes[other]!, this.cell, this.spacing)
          : opposite(this.of(other, one), this.cell);
      this.#fields.set(key, field);
    }
    return field;
  }

  /** For shapes whose corners lie so far from each other. */
  depth(one: number, other: number, dx: number, dy: number): number {
    const [a, b] = [this.shapes[one]!, this.shapes[other]!];
    const { spacing } = this;
    if (dx > a.width + spacing || dy > a.height + spacing || -dx > b.width + spacing || -dy > b.height + spacing)
      return 0;
    const { columns, rows, x, y, depths } = this.of(one, other);
    const column = Math.round((dx - x) / this.cell);
    const row = Math.round((dy - y) / this.cell);
    return column < 0 || row < 0 || column >= columns || row >= rows ? 0 : depths[row * columns + column]!;
  }
}
