import RBush from 'rbush';
import type { PointLike } from '@/geometry/point';
import { drawLeadLine, type LeadLinePlace, type Ring } from './lead-line';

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

/** What a lead line could cut into: outlines, and other lead lines. */
export class Obstacles {
  readonly #tree = new RBush<Stretch>();

  constructor(rings: Iterable<Ring>) {
    const stretches: Stretch[] = [];
    for (const ring of rings) ring.forEach((from, i) => stretches.push(stretchOf(from, ring[(i + 1) % ring.length])));
    this.#tree.load(stretches);
  }

  add(id: string, line: readonly PointLike[]): void {
    line.slice(1).forEach((to, i) => this.#tree.insert({ ...stretchOf(line[i], to), line: id }));
  }

  /** The line may touch only the outline that it leads to, at its end. */
  isFree(ring: Ring, place: LeadLinePlace, own?: string): boolean {
    const line = drawLeadLine(ring, place);
    for (let i = 0; i + 2 < line.length; i++) {
      const part = stretchOf(line[i], line[i + 1]);
      if (this.#tree.search(part).some(other => !(own && other.line === own) && cross(part, other))) return false;
    }
    return true;
  }
}
