import { cubicAt, quadraticAt } from '@/geometry/cubics';
import { Verb, VERB_SIZE } from './verbs';

type Coordinates = readonly number[];

interface Shape {
  readonly verbs: readonly number[];
  readonly coordinates: Coordinates;
}

/** The contours as lists of points, no point of a curve further than `tolerance` from them. */
export function flattenShape({ verbs, coordinates: c }: Shape, tolerance: number): Float64Array[] {
  const points = new ContourList(c.length);
  let x = 0;
  let y = 0;
  let i = 0;
  for (const verb of verbs) {
    if (verb === Verb.Close) {
      const { first } = points;
      points.close();
      points.finish();
      if (first) {
        // What follows without a move goes on from there.
        [x, y] = first;
        points.add(x, y);
      }
      continue;
    }
    if (verb === Verb.Quad) addQuadratic(points, x, y, c, i, tolerance);
    else if (verb === Verb.Cubic) addCubic(points, x, y, c, i, tolerance);
    else {
      if (verb === Verb.Move) points.finish();
      points.add(c[i], c[i + 1]);
    }
    i += VERB_SIZE[verb];
    x = c[i - 2];
    y = c[i - 1];
  }
  points.finish();
  return points.toArrays();
}

/** From (x, y), by the coordinates that begin at `i`. */
function addQuadratic(points: ContourList, x: number, y: number, c: Coordinates, i: number, tolerance: number): void {
  const pieces = quadraticPieces(c, i, x, y, tolerance);
  let at = points.end;
  const values = points.extend(pieces);
  for (let k = 1; k <= pieces; k++) {
    const t = k / pieces;
    values[at++] = quadraticAt(t, x, c[i], c[i + 2]);
    values[at++] = quadraticAt(t, y, c[i + 1], c[i + 3]);
  }
}

function addCubic(points: ContourList, x: number, y: number, c: Coordinates, i: number, tolerance: number): void {
  const pieces = cubicPieces(c, i, x, y, tolerance);
  let at = points.end;
  const values = points.extend(pieces);
  for (let k = 1; k <= pieces; k++) {
    const t = k / pieces;
    values[at++] = cubicAt(t, x, c[i], c[i + 2], c[i + 4]);
    values[at++] = cubicAt(t, y, c[i + 1], c[i + 3], c[i + 5]);
  }
}

/** `Math.hypot` takes several times as long. */
const distance = (dx: number, dy: number) => Math.sqrt(dx * dx + dy * dy);

/** Pieces that keep a curve within the tolerance, from the largest second difference of its points. */
const piecesFor = (difference: number, factor: number, tolerance: number) =>
  Math.min(500, Math.max(1, Math.ceil(Math.sqrt((difference * factor) / tolerance))));

const quadraticPieces = (c: Coordinates, i: number, x: number, y: number, tolerance: number) =>
  piecesFor(distance(x - 2 * c[i] + c[i + 2], y - 2 * c[i + 1] + c[i + 3]), 0.25, tolerance);

function cubicPieces(c: Coordinates, i: number, x: number, y: number, tolerance: number): number {
  const difference = Math.max(
    distance(x - 2 * c[i] + c[i + 2], y - 2 * c[i + 1] + c[i + 3]),
    distance(c[i] - 2 * c[i + 2] + c[i + 4], c[i + 1] - 2 * c[i + 3] + c[i + 5]),
  );
  return piecesFor(difference, 0.75, tolerance);
}

/** Small shapes are flattened here and then copied out at their true size. */
const workspace = new Float64Array(4096);

/** Contours side by side in one list of numbers: one of its own for each would take longer than the curves. */
class ContourList {
  #values: Float64Array;
  #starts: number[] = [];
  #start = 0;
  #end = 0;

  constructor(expected: number) {
    this.#values = expected > workspace.length ? new Float64Array(expected) : workspace;
  }

  add(x: number, y: number): void {
    const end = this.#end;
    const values = this.extend(1);
    values[end] = x;
    values[end + 1] = y;
  }

  get end(): number {
    return this.#end;
  }

  /** Makes room for more points, which the caller writes at the old end. */
  extend(points: number): Float64Array {
    const end = this.#end + points * 2;
    if (end > this.#values.length) {
      const values = new Float64Array(Math.max(end, this.#values.length * 2));
      values.set(this.#values);
      this.#values = values;
    }
    this.#end = end;
    return this.#values;
  }

  /** Where the open contour began; nothing when none is open. */
  get first(): [number, number] | undefined {
    return this.#end > this.#start ? [this.#values[this.#start], this.#values[this.#start + 1]] : undefined;
  }

  /** Leads an open contour of at least three points back to its start. */
  close(): void {
    const [start, end, values] = [this.#start, this.#end, this.#values];
    if (end - start > 4 && (values[end - 2] !== values[start] || values[end - 1] !== values[start + 1]))
      this.add(values[start], values[start + 1]);
  }

  /** A contour of a single point is dropped. */
  finish(): void {
    if (this.#end - this.#start > 2) {
      this.#starts.push(this.#start);
      this.#start = this.#end;
    } else this.#end = this.#start;
  }

  toArrays(): Float64Array[] {
    const isTight = this.#values !== workspace && this.#end > this.#values.length / 2;
    const values = isTight ? this.#values : this.#values.slice(0, this.#end);
    // Most shapes are one contour, and need no list beside this one.
    if (this.#starts.length === 1 && values.length === this.#end) return [values];
    return this.#starts.map((start, i) => values.subarray(start, this.#starts[i + 1] ?? this.#end));
  }
}
