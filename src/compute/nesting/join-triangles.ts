/// <reference path="../../geometry/libtess.d.ts" />
import { triangulate } from '@/geometry/triangulate';
import type { Piece } from './convex-pieces';

const turn = (p: Piece, a: number, b: number, c: number): number =>
  (p[b * 2] - p[a * 2]) * (p[c * 2 + 1] - p[a * 2 + 1]) - (p[b * 2 + 1] - p[a * 2 + 1]) * (p[c * 2] - p[a * 2]);

/** Corners by their places among the points, counter-clockwise. */
type Ring = readonly number[];

/** Makes triangles one with their neighbours as they come, where that leaves a convex piece. */
class JoinedTriangles {
  readonly #rings: (Ring | undefined)[] = [];
  /** By each edge, from corner to corner, the ring that it belongs to. */
  readonly #byEdge = new Map<string, number>();

  constructor(private readonly points: Piece) {}

  add(a: number, b: number, c: number): void {
    const size = turn(this.points, a, b, c);
    if (!size) return;
    let ring: Ring = size < 0 ? [c, b, a] : [a, b, c];
    for (let joined = this.#join(ring); joined; joined = this.#join(ring)) ring = joined;
    const index = this.#rings.push(ring) - 1;
    ring.forEach((from, i) => this.#byEdge.set(`${from} ${ring[(i + 1) % ring.length]}`, index));
  }

  /** With the first neighbour that allows it; that one is gone then. */
  #join(ring: Ring): Ring | undefined {
    for (let edge = 0; edge < ring.length; edge++) {
      const [from, to] = [ring[edge], ring[(edge + 1) % ring.length]];
      const index = this.#byEdge.get(`${to} ${from}`);
      const other = index === undefined ? undefined : this.#rings[index];
      const at = other?.indexOf(to) ?? -1;
      if (!other || other[(at + 1) % other.length] !== from) continue;
      const joined = [...ring.slice(edge + 1), ...ring.slice(0, edge + 1)];
      for (let k = 2; k < other.length; k++) joined.push(other[(at + k) % other.length]);
      if (!this.#isConvex(joined)) continue;
      this.#rings[index!] = undefined;
      return joined;
    }
    return undefined;
  }

  #isConvex(ring: Ring): boolean {
    return ring.every((a, i) => turn(this.points, a, ring[(i + 1) % ring.length], ring[(i + 2) % ring.length]) >= 0);
  }

  get pieces(): Piece[] {
    const { points } = this;
    return this.#rings.flatMap(ring => (ring ? [ring.flatMap(at => [points[at * 2], points[at * 2 + 1]])] : []));
  }
}

/** What contours enclose, holes left out, in as few convex pieces as neighbours easily make. */
export function toConvexPieces(contours: readonly (readonly number[])[]): Piece[] {
  // Near the origin the numbers of triangles are exact enough.
  const [x = 0, y = 0] = contours[0] ?? [];
  const move = (values: readonly number[], sign: 1 | -1) => values.map((value, i) => value + sign * (i % 2 ? y : x));
  const { positions, indices } = triangulate(contours.map(points => Float64Array.from(move(points, -1))));
  const joined = new JoinedTriangles(move([...positions], 1));
  for (let i = 0; i < indices.length; i += 3) joined.add(indices[i], indices[i + 1], indices[i + 2]);
  return joined.pieces;
}
