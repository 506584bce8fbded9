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
export const newId = (): string => crypto.randomUUID();

const STEPS = 8;

interface Edge {
  from: PointLike;
  to: PointLike;
  length: number;
  /** The way along the ring that leads to it. */
  start: number;
}

/** Each line tries dozens of places on its ring. */
const edges = new WeakMap<Ring, readonly Edge[]>();

/** The straight stretches of a ring. */
function edgesOf(ring: Ring): readonly Edge[] {
  const known = edges.get(ring);
  if (known) return known;
  let way = 0;
  const found = ring.map((from, i): Edge => {
    const to = ring[(i + 1) % ring.length];
    const length = Math.hypot(to.x - from.x, to.y - from.y);
    const edge = { from, to, length, start: way };
    way += length;
    return edge;
  });
  edges.set(ring, found);
  return found;
}

export const lengthOf = (ring: Ring): number => edgesOf(ring).reduce((sum, { length }) => sum + length, 0);

/** Positive for rings that run clockwise on the screen. */
const areaOf = (ring: Ring): number =>
  edgesOf(ring).reduce((sum, { from, to }) => sum + from.x * to.y - to.x * from.y, 0) / 2;

function placeOn(ring: Ring, at: number): { point: PointLike; along: PointLike } {
  const way = at * lengthOf(ring);
  const isOn = ({ start, length }: Edge) => length > 0 && way <= start + length;
  const edge = edgesOf(ring).find(isOn) ?? edgesOf(ring).findLast(({ length }) => length > 0);
  if (!edge) return { point: ring[0], along: { x: 1, y: 0 } };
  const { from, to, length, start } = edge;
  const along = { x: (to.x - from.x) / length, y: (to.y - from.y) / length };
  const rest = Math.min(way - start, length);
  return { point: { x: from.x + along.x * rest, y: from.y + along.y * rest }, along };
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
  const longest = edgesOf(ring)
    .toSorted((one, other) => other.length - one.length)
    .slice(0, 12);
  const around = Array.from({ length: 24 }, (_, i) => (i + 0.5) / 24);
  return [...longest.map(({ start, length }) => (start + length / 2) / total), ...around];
}

/** The nearest place on a ring. */
export function nearestOn(ring: Ring, { x, y }: PointLike): { at: number; distance: number } {
  const total = lengthOf(ring);
  let best = { at: 0, distance: Infinity };
  for (const { from, to, length, start } of edgesOf(ring)) {
    const [dx, dy] = [to.x - from.x, to.y - from.y];
    const share = length ? Math.max(0, Math.min(1, ((x - from.x) * dx + (y - from.y) * dy) / length ** 2)) : 0;
    const distance = Math.hypot(from.x + dx * share - x, from.y + dy * share - y);
    if (distance < best.distance) best = { at: (start + share * length) / total, distance };
  }
  return best;
}

export const isWithin = (ring: Ring, { x, y }: PointLike): boolean =>
  edgesOf(ring).reduce((inside, { from, to }) => {
    const isCrossed = from.y > y !== to.y > y && x < ((to.x - from.x) * (y - from.y)) / (to.y - from.y) + from.x;
    return isCrossed ? !inside : inside;
  }, false);

export const pathOf = (lines: readonly (readonly PointLike[])[]): string =>
  lines.map(points => `M${points.map(({ x, y }) => `${x.toFixed(4)} ${y.toFixed(4)}`).join('L')}`).join('');
