import { discAround, sumOf, type Piece } from './convex-pieces';
import type { Shape } from './turned-shape';

export interface BoxedPiece {
  points: Piece;
  low: readonly [number, number];
  high: readonly [number, number];
}

export const boxed = (points: Piece): BoxedPiece => {
  const [low, high] = [
    [Infinity, Infinity],
    [-Infinity, -Infinity],
  ] as [[number, number], [number, number]];
  for (let i = 0; i < points.length; i++) {
    low[i % 2] = Math.min(low[i % 2], points[i]);
    high[i % 2] = Math.max(high[i % 2], points[i]);
  }
  return { points, low, high };
};

/**
 * Two shapes come too near where a piece of one, grown by the spacing, meets a piece of the other. All sums of a point of
 * the first and one of the second, mirrored, are the offsets at which they do.
 */
export class GrownPieces {
  readonly #grown: BoxedPiece[][] = [];
  readonly #mirrored: BoxedPiece[][] = [];
  readonly #room: Piece | undefined;

  constructor(
    readonly shapes: readonly Shape[],
    readonly spacing: number,
  ) {
    this.#room = spacing > 0 ? discAround(spacing) : undefined;
  }

  around(shape: number): readonly BoxedPiece[] {
    const grow = (piece: Piece) => boxed(this.#room ? sumOf(piece, this.#room) : piece);
    return (this.#grown[shape] ??= this.shapes[shape].pieces.map(grow));
  }

  mirrored(shape: number): readonly BoxedPiece[] {
    return (this.#mirrored[shape] ??= this.shapes[shape].pieces.map(piece => boxed(piece.map(value => -value))));
  }
}
