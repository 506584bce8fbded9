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
  (p[b * 2]! - p[a * 2]!) * (p[c * 2 + 1]! - p[a * 2 + 1]!) - (p[b * 2 + 1]! - p[a * 2 + 1]!) * (p[c * 2]! - p[a * 2]!);

export function areaOf(points: Piece): number {
  let sum = 0;
  for (let i = 0, j = points.length - 2; i < points.length; j = i, i += 2)
    sum += points[j]! * points[i + 1]! - points[i]! * points[j + 1]!;
  return sum / 2;
}

/** What contours enclose, holes left out, in as few convex pieces as neighbours easily make. */
export function toConvexPieces(contours: readonly (readonly number[])[]): Piece[] {
  const { positions, indices } = triangulate(contours.map(points => Float64Array.from(points)));
  const points = [...positions];
  const pieces: (number[] | undefined)[] = [];
  const byEdge = new Map<string, number>();
  const isConvex = (ring: readonly number[]) =>
    ring.every((a, i) => turn(points, a, ring[(i + 1) % ring.length]!, ring[(i + 2) % ring.length]!) >= 0);
  const enter = (ring: readonly number[], piece: number) =>
    ring.forEach((from, i) => byEdge.set(`${from} ${ring[(i + 1) % ring.length]!}`, piece));

  for (let i = 0; i < indices.length; i += 3) {
    let ring = [indices[i]!, indices[i + 1]!, indices[i + 2]!];
    const size = turn(points, ring[0]!, ring[1]!, ring[2]!);
    if (!size) continue;
    if (size < 0) ring.reverse();
    for (let edge = 0; edge < ring.length; edge++) {
      const [from, to] = [ring[edge]!, ring[(edge + 1) % ring.length]!];
      const neighbour = byEdge.get(`${to} ${from}`);
      const other = neighbour === undefined ? undefined : pieces[neighbour];
      const at = other?.indexOf(to) ?? -1;
      if (!other || other[(at + 1) % other.length] !== from) continue;
      const joined = [...ring.slice(edge + 1), ...ring.slice(0, edge + 1)];
      for (let k = 2; k < other.length; k++) joined.push(other[(at + k) % other.length]!);
      if (!isConvex(joined)) continue;
      pieces[neighbour!] = undefined;
      ring = joined;
      edge = -1;
    }
    enter(ring, pieces.push(ring) - 1);
  }
  return pieces.flatMap(ring => (ring ? [ring.flatMap(index => [points[index * 2]!, points[index * 2 + 1]!])] : []));
}

/** Quarter turns keep all numbers exact. */
export const QUARTERS = [
  [1, 0],
  [0, 1],
  [-1, 0],
  [0, -1],
] as const;

export function turnedShape(pieces: readonly Piece[], quarter = 0): Shape {
  const [cos, sin] = QUARTERS[quarter]!;
  const [low, high] = [
    [Infinity, Infinity],
    [-Infinity, -Infinity],
  ] as [[number, number], [number, number]];
  const turned = pieces.map(piece => {
    const points: number[] = [];
    for (let i = 0; i < piece.length; i += 2) {
      const x = piece[i]! * cos - piece[i + 1]! * sin;
      const y = piece[i]! * sin + piece[i + 1]! * cos;
      points.push(x, y);
      low[0] = Math.min(low[0], x);
      low[1] = Math.min(low[1], y);
      high[0] = Math.max(high[0], x);
      high[1] = Math.max(high[1], y);
    }
    return points;
  });
  const [x, y] = low;
  const moved = turned.map(points => points.map((value, i) => value - (i % 2 ? y : x)));
  return { quarter, pieces: moved, width: high[0] - x, height: high[1] - y, x, y };
}

function lowest(piece: Piece): number {
  let found = 0;
  for (let i = 2; i < piece.length; i += 2)
    if (piece[i + 1]! < piece[found + 1]! || (piece[i + 1] === piece[found + 1] && piece[i]! < piece[found]!))
      found = i;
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
    sum.push(one[a]! + other[b]!, one[a + 1]! + other[b + 1]!);
    const nextA = ((startOne + i + 1) % n) * 2;
    const nextB = ((startOther + j + 1) % m) * 2;
    const cross =
      (one[nextA]! - one[a]!) * (other[nextB + 1]! - other[b + 1]!) -
      (one[nextA + 1]! - one[a + 1]!) * (other[nextB]! - other[b]!);
    const takesOne = j >= m || (i < n && cross >= 0);
    const takesOther = i >= n || (j < m && cross <= 0);
    if (takesOne) i++;
    if (takesOther) j++;
  }
  return sum;
}

const CORNERS = 12;
/** A little more than a disc. */
export const discAround = (radius: number): Piece =>
  Array.from({ length: CORNERS }, (_, i) => (i * 2 * Math.PI) / CORNERS).flatMap(angle => {
    const reach = radius / Math.cos(Math.PI / CORNERS);
    return [reach * Math.cos(angle), reach * Math.sin(angle)];
  });
