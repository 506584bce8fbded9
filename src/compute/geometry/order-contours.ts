import type { Enclosure } from './enclosures';
import { EntryGrid, type Entry } from './entry-grid';
import type { LedContour } from './lead-ins';
import { reversed } from './stretches';

/** So many places on a closed contour are offered as its beginning. */
const ENTRIES = 16;

const entriesOf = ({ points, closed, leadIn }: LedContour, item: number): Entry[] => {
  if (leadIn) return [{ item, x: leadIn[0], y: leadIn[1] }];
  const count = points.length / 2;
  const at = (index: number) => ({ item, x: points[2 * index], y: points[2 * index + 1] });
  if (!closed) return [at(0), at(count - 1)];
  const steps = Math.min(ENTRIES, count);
  return Array.from({ length: steps }, (_, step) => at(Math.floor((step * count) / steps)));
};

/** The contour as it is drawn from the corner nearest to the head; one with a lead-in has its own beginning. */
const startNear = <T extends LedContour>(contour: T, x: number, y: number): T => {
  const { points, closed, leadIn } = contour;
  if (leadIn) return contour;
  const distance = (at: number) => (points[at] - x) ** 2 + (points[at + 1] - y) ** 2;
  if (!closed) {
    if (distance(0) <= distance(points.length - 2)) return contour;
    return { ...contour, points: reversed(points) };
  }
  let best = 0;
  for (let at = 2; at < points.length; at += 2) if (distance(at) < distance(best)) best = at;
  return { ...contour, points: [...points.slice(best), ...points.slice(0, best)] };
};

export interface OrderOptions {
  /** Where the head comes from. */
  x?: number;
  y?: number;
  /** Keeps to the order of the list in place of the shortest way. */
  isAsDrawn?: boolean;
  /** What has to be cut before what. */
  enclosures?: readonly Enclosure[];
}

/** The order in which to cut: always to the nearest contour that may come next, since a part that is cut free moves. */
export const orderContours = <T extends LedContour>(contours: T[], options: OrderOptions = {}): T[] => {
  if (contours.length === 0) return [];
  const { x = 0, y = 0, isAsDrawn, enclosures = [] } = options;
  const head = { x, y };
  const ordered: T[] = [];
  const cut = (index: number) => {
    const contour = startNear(contours[index], head.x, head.y);
    const end = contour.closed ? 0 : contour.points.length - 2;
    [head.x, head.y] = [contour.points[end], contour.points[end + 1]];
    ordered.push(contour);
  };
  if (isAsDrawn) cutAsDrawn(contours.length, enclosures, cut);
  else cutNearest(contours, enclosures, head, cut);
  return ordered;
};

const cutAsDrawn = (count: number, enclosures: readonly Enclosure[], cut: (index: number) => void): void => {
  const insides: number[][] = Array.from({ length: count }, () => []);
  for (const { outline, insides: inner } of enclosures) for (const index of outline) insides[index].push(...inner);
  const seen = new Set<number>();
  const visit = (index: number) => {
    if (seen.has(index)) return;
    seen.add(index);
    insides[index].sort((a, b) => a - b).forEach(visit);
    cut(index);
  };
  for (let index = 0; index < count; index++) visit(index);
};

const cutNearest = (
  contours: LedContour[],
  enclosures: readonly Enclosure[],
  head: { x: number; y: number },
  cut: (index: number) => void,
): void => {
  const around: number[][] = contours.map(() => []);
  enclosures.forEach(({ insides }, index) => insides.forEach(contour => around[contour].push(index)));
  /** Of each enclosure, how much inside is still to be cut; of each contour, how many enclosures wait for that. */
  const left = enclosures.map(({ insides }) => insides.length);
  const waits = new Uint32Array(contours.length);
  for (const { outline } of enclosures) for (const contour of outline) waits[contour]++;

  const entries = contours.map(entriesOf);
  const grid = new EntryGrid(entries.flat());
  const offer = (contour: number) => entries[contour].forEach(entry => grid.add(entry));
  contours.forEach((_, contour) => waits[contour] === 0 && offer(contour));

  const done = new Uint8Array(contours.length);
  for (let open = contours.length; open > 0;) {
    const { item } = grid.nearest(head.x, head.y, done)!;
    done[item] = 1;
    open--;
    cut(item);
    for (const index of around[item]) {
      if (--left[index] > 0) continue;
      for (const outline of enclosures[index].outline) if (--waits[outline] === 0) offer(outline);
    }
  }
};
