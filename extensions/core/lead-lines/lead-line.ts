import type { PointLike } from '@/geometry/point';

/** A closed outline in millimetres; the last point isn't the first one again. */
export type Ring = readonly PointLike[];

/** Where the beam begins beside an outline. It is kept with its element and follows it. */
export interface LeadLine {
  id: string;
  /** Which of the element's closed outlines. */
  ring: number;
  /** How far along it, 0 to 1. */
  at: number;
  /** Millimetres. */
  length: number;
  isInside: boolean;
}
export type LeadLinePlace = Omit<LeadLine, 'id'>;

const STEPS = 8;

export const lengthOf = (ring: Ring): number =>
  ring.reduce((sum, { x, y }, i) => {
    const next = ring[(i + 1) % ring.length];
    return sum + Math.hypot(next.x - x, next.y - y);
  }, 0);

/** Positive for rings that run clockwise on the screen. */
const areaOf = (ring: Ring): number =>
  ring.reduce((sum, { x, y }, i) => {
    const next = ring[(i + 1) % ring.length];
    return sum + x * next.y - next.x * y;
  }, 0) / 2;

function placeOn(ring: Ring, at: number): { point: PointLike; along: PointLike } {
  let left = at * lengthOf(ring);
  for (let i = 0; ; i++) {
    const [from, to] = [ring[i % ring.length], ring[(i + 1) % ring.length]];
    const length = Math.hypot(to.x - from.x, to.y - from.y);
    if (length && (left <= length || i >= ring.length)) {
      const along = { x: (to.x - from.x) / length, y: (to.y - from.y) / length };
      const way = Math.min(left, length);
      return { point: { x: from.x + along.x * way, y: from.y + along.y * way }, along };
    }
    left -= length;
    if (i > 2 * ring.length) return { point: from, along: { x: 1, y: 0 } };
  }
}

/**
 * A quarter of a circle that runs into the outline in its own direction, so that the beam neither stops nor turns there.
 * The last point lies on the outline.
 */
export function drawLeadLine(ring: Ring, { at, length, isInside }: LeadLinePlace): PointLike[] {
  const { point, along } = placeOn(ring, at);
  const radius = (2 * length) / Math.PI;
  const side = areaOf(ring) > 0 === isInside ? 1 : -1;
  const away = { x: -along.y * side, y: along.x * side };
  return Array.from({ length: STEPS + 1 }, (_, step) => {
    const angle = (Math.PI / 2) * (1 - step / STEPS);
    const [out, back] = [radius * (1 - Math.cos(angle)), radius * Math.sin(angle)];
    return { x: point.x + away.x * out - along.x * back, y: point.y + away.y * out - along.y * back };
  });
}

/** Fractions at which a lead line does little harm: the middles of long straight stretches first, then all around. */
export function likelyPlaces(ring: Ring): number[] {
  const total = lengthOf(ring);
  if (!total) return [];
  let way = 0;
  const stretches = ring.map((from, i) => {
    const to = ring[(i + 1) % ring.length];
    const length = Math.hypot(to.x - from.x, to.y - from.y);
    way += length;
    return { length, middle: (way - length / 2) / total };
  });
  const longest = stretches.sort((one, other) => other.length - one.length).slice(0, 12);
  const around = Array.from({ length: 24 }, (_, i) => (i + 0.5) / 24);
  return [...longest.map(({ middle }) => middle), ...around];
}

/** The nearest place on a ring. */
export function nearestOn(ring: Ring, { x, y }: PointLike): { at: number; distance: number } {
  const total = lengthOf(ring);
  let best = { at: 0, distance: Infinity };
  let way = 0;
  ring.forEach((from, i) => {
    const to = ring[(i + 1) % ring.length];
    const [dx, dy] = [to.x - from.x, to.y - from.y];
    const length = Math.hypot(dx, dy);
    const share = length ? Math.max(0, Math.min(1, ((x - from.x) * dx + (y - from.y) * dy) / length ** 2)) : 0;
    const distance = Math.hypot(from.x + dx * share - x, from.y + dy * share - y);
    if (distance < best.distance) best = { at: (way + share * length) / total, distance };
    way += length;
  });
  return best;
}

export const isWithin = (ring: Ring, { x, y }: PointLike): boolean =>
  ring.reduce((inside, from, i) => {
    const to = ring[(i + 1) % ring.length];
    const isCrossed = from.y > y !== to.y > y && x < ((to.x - from.x) * (y - from.y)) / (to.y - from.y) + from.x;
    return isCrossed ? !inside : inside;
  }, false);

export const pathOf = (lines: readonly (readonly PointLike[])[]): string =>
  lines.map(points => `M${points.map(({ x, y }) => `${x.toFixed(4)} ${y.toFixed(4)}`).join('L')}`).join('');
