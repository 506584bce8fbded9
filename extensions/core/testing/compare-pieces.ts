import type { Burn } from './read-burns';
import { write, type Box, type Measure, type Place } from './spread';

export type Ring = readonly Place[];

/** An outline that is cut through, and the way of the beam along it. */
export interface Cut {
  id: string;
  name: string;
  ring: Ring;
  kerf: number;
  /** The beam may leave out a part of it, or begin beside it. */
  isLoose: boolean;
  /** Places in the job. */
  first: number;
  last: number;
  way: Measure;
}

const TOUCHING = 0.05;

const isWithin = ([x, y]: Place, ring: Ring): boolean =>
  ring.reduce((inside, [x0, y0], at) => {
    const [x1, y1] = ring[(at + 1) % ring.length];
    return y0 > y !== y1 > y && x < x0 + ((y - y0) / (y1 - y0)) * (x1 - x0) ? !inside : inside;
  }, false);

export const distanceTo = ([x, y]: Place, ring: Ring): number =>
  ring.slice(1).reduce((least, [x1, y1], at) => {
    const [x0, y0] = ring[at];
    const [dx, dy] = [x1 - x0, y1 - y0];
    const along = Math.max(0, Math.min(1, ((x - x0) * dx + (y - y0) * dy) / (dx * dx + dy * dy || 1)));
    return Math.min(least, Math.hypot(x0 + along * dx - x, y0 + along * dy - y));
  }, Infinity);

const boxes = new WeakMap<Ring, Box>();
function boxOf(ring: Ring): Box {
  const [xs, ys] = [ring.map(([x]) => x), ring.map(([, y]) => y)];
  const box = boxes.get(ring) ?? [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
  boxes.set(ring, box as Box);
  return box as Box;
}
export function areApart(ring: Ring, other: Ring): boolean {
  const [one, two] = [boxOf(ring), boxOf(other)];
  return [0, 1].some(axis => one[axis] > two[axis + 2] + TOUCHING || two[axis] > one[axis + 2] + TOUCHING);
}

export const areTouching = (ring: Ring, other: Ring): boolean =>
  ring !== other &&
  !areApart(ring, other) &&
  (ring.some(point => distanceTo(point, other) < TOUCHING) || other.some(point => distanceTo(point, ring) < TOUCHING));

const surrounds = (outer: Ring, inner: Ring) =>
  outer !== inner && !areApart(outer, inner) && inner.every(point => isWithin(point, outer));

const turn = ([x0, y0]: Place, [x1, y1]: Place, [x, y]: Place) =>
  Math.sign((x1 - x0) * (y - y0) - (y1 - y0) * (x - x0));

/** Also where one touches another from within: nobody can tell then what is a part and what a hole. */
export function areEntangled(ring: Ring, other: Ring): boolean {
  if (ring === other || areApart(ring, other)) return false;
  const placesOf = (points: Ring, around: Ring) =>
    new Set(
      points.map(point => (distanceTo(point, around) < TOUCHING ? 'on' : isWithin(point, around) ? 'in' : 'out')),
    );
  const [own, others] = [placesOf(ring, other), placesOf(other, ring)];
  if ((own.size > 1 && own.has('in')) || (others.size > 1 && others.has('in'))) return true;
  if (own.size === 1 && own.has('on')) return true;
  const crosses = (from: Place, to: Place, begin: Place, end: Place) =>
    turn(from, to, begin) * turn(from, to, end) < 0 && turn(begin, end, from) * turn(begin, end, to) < 0;
  return ring.slice(1).some((to, at) => other.slice(1).some((end, i) => crosses(ring[at], to, other[i], end)));
}

/** Parts and holes measure what is drawn, whoever is cut beside them, and holes come before what lies around them. */
export function comparePieces(
  cuts: readonly Cut[],
  outlines: readonly Ring[],
  burns: readonly Burn[],
  /** Width and height of the bed. No cut runs beyond its edge. */
  bed: Place,
): string[] {
  const clear = cuts.filter(({ ring }) => !outlines.some(other => areEntangled(ring, other)));
  return clear.flatMap(cut => {
    const { id, name, ring, kerf, isLoose, way } = cut;
    const around = outlines.filter(other => surrounds(other, ring));
    const isTwin = (other: Cut) =>
      other !== cut && other.id === id && other.ring.some(p => distanceTo(p, ring) < TOUCHING);
    if (ring[0] !== ring.at(-1) || cuts.some(isTwin) || around.some(one => around.some(two => areEntangled(one, two))))
      return [];
    if (cuts.some(outer => cut.last > outer.first && around.includes(outer.ring)))
      return `${name} is cut after what lies around it`;
    const isHole = around.length % 2 === 1;
    const wider = isHole ? -kerf / 2 : kerf / 2;
    const wanted = boxOf(ring).map((value, at) =>
      at < 2 ? Math.max(0, value - wider) : Math.min(bed[at - 2], value + wider),
    );
    if (!isLoose && way.spread.box.some((value, at) => Math.abs(value - wanted[at]) > TOUCHING))
      return `${name}, a ${isHole ? 'hole' : 'part'}, gets another size: ${write(way.spread.box)}, not ${write(wanted)}`;
    const cutsIn = ({ id: owner, first, last }: Cut) =>
      burns.slice(first, last + 1).some(({ id: own, from, to }) => {
        const middle: Place = [(from[0] + to[0]) / 2, (from[1] + to[1]) / 2];
        return own === owner && isWithin(middle, ring) && distanceTo(middle, ring) > 0.03;
      });
    const neighbours = clear.filter(
      other => other !== cut && !areApart(other.ring, ring) && !surrounds(ring, other.ring),
    );
    return !isHole && neighbours.some(other => !surrounds(other.ring, ring) && cutsIn(other))
      ? `${name} is cut into by its neighbour`
      : [];
  });
}
