import RBush from 'rbush';
import { areSame, OutlineIndex } from '@/geometry/outline-index';
import type { PointLike } from '@/geometry/point';
import { drawLeadLine, likelyPlaces, type LeadLinePlace, type Ring } from './lead-line';

interface Stretch {
  minX: number;
  minY: number;
  maxX: number;
  maxY: number;
  from: PointLike;
  to: PointLike;
  /** The lead line that it belongs to. */
  line?: string;
}

const stretchOf = (from: PointLike, to: PointLike): Stretch => ({
  minX: Math.min(from.x, to.x),
  minY: Math.min(from.y, to.y),
  maxX: Math.max(from.x, to.x),
  maxY: Math.max(from.y, to.y),
  from,
  to,
});

const side = (a: PointLike, b: PointLike, c: PointLike) => (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
const cross = (a: Stretch, b: Stretch): boolean =>
  side(a.from, a.to, b.from) * side(a.from, a.to, b.to) <= 0 &&
  side(b.from, b.to, a.from) * side(b.from, b.to, a.to) <= 0;

const outlineOf = (ring: Ring) => ({ ring, points: ring.flatMap(({ x, y }) => [x, y]) });

/** What a lead line could cut into: outlines, parts, and other lead lines. */
export class Obstacles {
  readonly #tree = new RBush<Stretch>();
  readonly #parts: OutlineIndex<ReturnType<typeof outlineOf>>;

  /** Only what is cut through makes parts and holes. */
  constructor(
    rings: readonly Ring[],
    cuts: readonly Ring[],
    /** Where the head may go. */
    private readonly room = { width: Infinity, height: Infinity },
    openLines: readonly (readonly PointLike[])[] = [],
  ) {
    this.#tree.load(rings.flatMap(ring => ring.map((from, i) => stretchOf(from, ring[(i + 1) % ring.length]))));
    this.#tree.load(openLines.flatMap(line => line.slice(1).map((to, i) => stretchOf(line[i], to))));
    this.#parts = new OutlineIndex(cuts.map(outlineOf));
  }

  /** What is cut around an outline. */
  around(ring: Ring): Ring[] {
    return this.#parts.outside(outlineOf(ring)).map(outline => outline.ring);
  }

  /** Whether a line begins in a neighbour that has an edge in common with the outline that it leads to. */
  isInNeighbour(ring: Ring, place: LeadLinePlace): boolean {
    const [{ x, y }] = drawLeadLine(ring, place);
    const own = outlineOf(ring);
    const around = this.#parts.outside(own);
    return [...this.#parts.around(x, y)].some(part => !around.includes(part) && !areSame(part, own));
  }

  /** What lies beyond the edge anyway may have its lines there. */
  #isInReach(ring: Ring, line: readonly PointLike[]): boolean {
    const { width, height } = this.room;
    const isBeyond = ({ x, y }: PointLike) => x < 0 || y < 0 || x > width || y > height;
    return !line.some(isBeyond) || ring.some(isBeyond);
  }

  add(id: string, line: readonly PointLike[]): void {
    line.slice(1).forEach((to, i) => this.#tree.insert({ ...stretchOf(line[i], to), line: id }));
  }

  /** The line may touch only the outline that it leads to, at its end. */
  isFree(ring: Ring, place: LeadLinePlace, own?: string): boolean {
    const line = drawLeadLine(ring, place);
    if (!this.#isInReach(ring, line) || this.isInNeighbour(ring, place)) return false;
    for (let i = 0; i + 2 < line.length; i++) {
      const part = stretchOf(line[i], line[i + 1]);
      if (this.#tree.search(part).some(other => !(own && other.line === own) && cross(part, other))) return false;
    }
    return true;
  }

  /** The first likely place beside an outline that is free. */
  findPlace(
    ring: Ring,
    { ring: index, length, isInside }: Omit<LeadLinePlace, 'at'>,
    own?: string,
  ): LeadLinePlace | undefined {
    return likelyPlaces(ring)
      .map(at => ({ ring: index, at, length, isInside }))
      .find(place => this.isFree(ring, place, own));
  }
}
