import { sumOf, type Piece } from './convex-pieces';
import { boxed, type BoxedPiece, type GrownPieces } from './grown-pieces';

type Box = Pick<BoxedPiece, 'low' | 'high'>;

/** Parts that are so near to touching do touch. */
export const TOUCH = 1e-6;
/** Left between parts that slid together, so that no rounding makes them overlap. */
const GAP = 1e-4;

/** Where a line across the other axis enters a convex area and leaves it; nothing when it only touches it. */
function crossing(area: Piece, axis: 0 | 1, across: number): [from: number, to: number] | undefined {
  let [from, to] = [Infinity, -Infinity];
  for (let i = 0, j = area.length - 2; i < area.length; j = i, i += 2) {
    const [one, other] = [area[j + 1 - axis], area[i + 1 - axis]];
    if (Math.min(one, other) > across || Math.max(one, other) < across || one === other) continue;
    const at = area[j + axis] + ((area[i + axis] - area[j + axis]) * (across - one)) / (other - one);
    from = Math.min(from, at);
    to = Math.max(to, at);
  }
  return to - from > TOUCH ? [from, to] : undefined;
}

/** Tells exactly how far shapes can move towards each other. Overlap fields know it only to a cell. */
export class Contacts {
  readonly #boxes = new Map<readonly BoxedPiece[], Box>();

  constructor(private readonly pieces: GrownPieces) {}

  /** Around all of them. */
  #boxOf(pieces: readonly BoxedPiece[]): Box {
    const box = this.#boxes.get(pieces) ?? boxed(pieces.flatMap(({ points }) => points));
    this.#boxes.set(pieces, box);
    return box;
  }

  /**
   * How far a shape can move towards smaller x or y, `most` at the farthest, before it comes too near to another one.
   * `dx` and `dy` lead from the other's corner to its own.
   */
  wayTo(other: number, shape: number, dx: number, dy: number, axis: 0 | 1, most: number): number {
    const [along, across] = axis ? [dy, dx] : [dx, dy];
    let way = most;
    const isInTheWay = (a: Box, b: Box) =>
      across > a.low[1 - axis] + b.low[1 - axis] + TOUCH &&
      across < a.high[1 - axis] + b.high[1 - axis] - TOUCH &&
      along > a.low[axis] + b.low[axis] + TOUCH &&
      along - a.high[axis] - b.high[axis] < way;
    const [around, mirrored] = [this.pieces.around(other), this.pieces.mirrored(shape)];
    const [boxAround, boxMirrored] = [this.#boxOf(around), this.#boxOf(mirrored)];
    if (!isInTheWay(boxAround, boxMirrored)) return way;
    for (const a of around) {
      if (!isInTheWay(a, boxMirrored)) continue;
      for (const b of mirrored) {
        if (!isInTheWay(a, b)) continue;
        const found = crossing(sumOf(a.points, b.points), axis, across);
        if (found && along > found[0] + TOUCH) way = Math.min(way, Math.max(0, along - found[1] - GAP));
      }
    }
    return way;
  }
}
