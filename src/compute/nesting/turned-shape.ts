import { squareAround, sumOf, type Piece } from './convex-pieces';

/** A part in one orientation, its box's corner at the origin. */
export interface Shape {
  /** Quarter turns from how it was drawn. */
  quarter: number;
  pieces: Piece[];
  width: number;
  height: number;
  /** Where the corner was before. */
  x: number;
  y: number;
  /** The shape that is this one turned by half, among those that are placed. */
  opposite?: number;
}

/** Quarter turns keep all numbers exact. */
export const QUARTERS = [
  [1, 0],
  [0, 1],
  [-1, 0],
  [0, -1],
] as const;

/** What a part covers. */
export interface Area {
  pieces: readonly Piece[];
  /** For each piece, how far the part may reach beyond it. */
  margins?: readonly number[];
  /** Corners of the part's own box, where pieces don't tell it exactly. */
  corners?: Piece;
}

export function turnedShape({ pieces, margins = [], corners }: Area, quarter = 0): Shape {
  const [cos, sin] = QUARTERS[quarter];
  const turned = (piece: Piece) => {
    const points: number[] = [];
    for (let i = 0; i < piece.length; i += 2)
      points.push(piece[i] * cos - piece[i + 1] * sin, piece[i] * sin + piece[i + 1] * cos);
    return points;
  };
  const [low, high] = [
    [Infinity, Infinity],
    [-Infinity, -Infinity],
  ] as [[number, number], [number, number]];
  const areas = pieces.map(turned);
  for (const points of corners ? [turned(corners)] : areas)
    for (let i = 0; i < points.length; i++) {
      low[i % 2] = Math.min(low[i % 2], points[i]);
      high[i % 2] = Math.max(high[i % 2], points[i]);
    }
  const [x, y] = low;
  const moved = areas.map((points, index) => {
    const place = points.map((value, i) => value - (i % 2 ? y : x));
    return margins[index] ? sumOf(place, squareAround(margins[index])) : place;
  });
  return { quarter, pieces: moved, width: high[0] - x, height: high[1] - y, x, y };
}
