/// <reference path="../../geometry/libtess.d.ts" />
import { triangulate } from '@/geometry/triangulate';

/** A convex area: x0, y0, x1, y1, … counter-clockwise. */
export type Piece = readonly number[];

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

const turn = (p: Piece, a: number, b: number, c: number): number =>
  (p[b * 2] - p[a * 2]) * (p[c * 2 + 1] - p[a * 2 + 1]) - (p[b * 2 + 1] - p[a * 2 + 1]) * (p[c * 2] - p[a * 2]);

export function areaOf(points: Piece): number {
  let sum = 0;
  for (let i = 0, j = points.length - 2; i < points.length; j = i, i += 2)
    sum += points[j] * points[i + 1] - points[i] * points[j + 1];
  return sum / 2;
}

/** What contours enclose, holes left out, in as few convex pieces as neighbours easily make. */
export function toConvexPieces(contours: readonly (readonly number[])[]): Piece[] {
  // Near the origin the numbers of triangles are exact enough.
  const [x = 0, y = 0] = contours[0] ?? [];
  const move = (values: readonly number[], sign: 1 | -1) => values.map((value, i) => value + sign * (i % 2 ? y : x));
  const { positions, indices } = triangulate(contours.map(points => Float64Array.from(move(points, -1))));
  const points = move([...positions], 1);
  const pieces: (number[] | undefined)[] = [];
  const byEdge = new Map<string, number>();
  const isConvex = (ring: readonly number[]) =>
    ring.every((a, i) => turn(points, a, ring[(i + 1) % ring.length], ring[(i + 2) % ring.length]) >= 0);
  const enter = (ring: readonly number[], piece: number) =>
    ring.forEach((from, i) => byEdge.set(`${from} ${ring[(i + 1) % ring.length]}`, piece));

  for (let i = 0; i < indices.length; i += 3) {
    let ring = [indices[i], indices[i + 1], indices[i + 2]];
    const size = turn(points, ring[0], ring[1], ring[2]);
    if (!size) continue;
    if (size < 0) ring.reverse();
    for (let edge = 0; edge < ring.length; edge++) {
      const [from, to] = [ring[edge], ring[(edge + 1) % ring.length]];
      const neighbour = byEdge.get(`${to} ${from}`);
      const other = neighbour === undefined ? undefined : pieces[neighbour];
      const at = other?.indexOf(to) ?? -1;
      if (!other || other[(at + 1) % other.length] !== from) continue;
      const joined = [...ring.slice(edge + 1), ...ring.slice(0, edge + 1)];
      for (let k = 2; k < other.length; k++) joined.push(other[(at + k) % other.length]);
      if (!isConvex(joined)) continue;
      pieces[neighbour!] = undefined;
      ring = joined;
      edge = -1;
    }
    enter(ring, pieces.push(ring) - 1);
  }
  return pieces.flatMap(ring => (ring ? [ring.flatMap(index => [points[index * 2], points[index * 2 + 1]])] : []));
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

export const squareAround = (half: number): Piece => [-half, -half, half, -half, half, half, -half, half];

function lowest(piece: Piece): number {
  let found = 0;
  for (let i = 2; i < piece.length; i += 2)
    if (piece[i + 1] < piece[found + 1] || (piece[i + 1] === piece[found + 1] && piece[i] < piece[found])) found = i;
  return found / 2;
}

/** All sums of a point of one piece and a point of the other. */
export function sumOf(one: Piece, other: Piece): Piece {
  const [n, m] = [one.length / 2, other.length / 2];
  const [startOne, startOther] = [lowest(one), lowest(other)];
  const sum: number[] = [];
  let [i, j] = [0, 0];
  while (i < n || j < m) {
    const a = ((startOne + i) % n) * 2;
    const b = ((startOther + j) % m) * 2;
    sum.push(one[a] + other[b], one[a + 1] + other[b + 1]);
    const nextA = ((startOne + i + 1) % n) * 2;
    const nextB = ((startOther + j + 1) % m) * 2;
    const cross =
      (one[nextA] - one[a]) * (other[nextB + 1] - other[b + 1]) -
      (one[nextA + 1] - one[a + 1]) * (other[nextB] - other[b]);
    const takesOne = j >= m || (i < n && cross >= 0);
    const takesOther = i >= n || (j < m && cross <= 0);
    if (takesOne) i++;
    if (takesOther) j++;
  }
  return sum;
}

const CORNERS = 12;
/** A little more than a disc, but no wider: what lies straight beside it keeps the very radius. */
export const discAround = (radius: number): Piece =>
  Array.from({ length: CORNERS }, (_, i) => ((i + 0.5) * 2 * Math.PI) / CORNERS).flatMap(angle => {
    const reach = radius / Math.cos(Math.PI / CORNERS);
    return [reach * Math.cos(angle), reach * Math.sin(angle)];
  });
