import RBush from 'rbush';
import { Bounds } from './bounds';
import { polygonArea } from './points-and-rects';

/** Points as x0, y0, x1, y1, …; the first one isn't repeated. */
export interface Outline {
  readonly points: readonly number[];
}

/** An outline's bounds, with its place in the list. */
export interface Box {
  minX: number;
  minY: number;
  maxX: number;
  maxY: number;
  index: number;
}

export const boxOf = ({ points }: Outline, index = 0): Box => {
  const { minX, minY, maxX, maxY } = new Bounds().addPoints(points);
  return { minX, minY, maxX, maxY, index };
};

const SLICES = 256;

/** Tests points against a polygon; its edges are sorted by height first, since many are asked about. */
export const insideTest = ({ points }: Outline): ((x: number, y: number) => boolean) => {
  const { minY, maxY } = boxOf({ points });
  const slices: number[][] = Array.from({ length: points.length > 64 ? SLICES : 1 }, () => []);
  const sliceOf = (y: number) =>
    Math.min(slices.length - 1, Math.max(0, Math.floor(((y - minY) / (maxY - minY || 1)) * slices.length)));
  for (let at = 0; at < points.length; at += 2) {
    const next = (at + 2) % points.length;
    const [from, to] = [sliceOf(points[at + 1]), sliceOf(points[next + 1])];
    for (let slice = Math.min(from, to); slice <= Math.max(from, to); slice++) slices[slice].push(at);
  }
  return (x, y) => {
    if (y < minY || y > maxY) return false;
    let inside = false;
    for (const at of slices[sliceOf(y)]) {
      const next = (at + 2) % points.length;
      const [x0, y0, x1, y1] = [points[at], points[at + 1], points[next], points[next + 1]];
      if (y0 > y !== y1 > y && x < ((x1 - x0) * (y - y0)) / (y1 - y0) + x0) inside = !inside;
    }
    return inside;
  };
};

/** Outlines that differ by less, in millimetres, are one. */
const SAME = 0.02;

interface Entry<T> extends Box {
  outline: T;
  size: number;
  lean: number;
  /** Made at the first question. */
  contains?: (x: number, y: number) => boolean;
}

/** How much of an area lies far from the corner of its bounds. Tells an outline from its mirror image. */
const leanOf = ({ points }: Outline, { minX, minY }: Box): number => {
  let sum = 0;
  for (let at = 0; at < points.length; at += 2) {
    const next = (at + 2) % points.length;
    const [x0, y0, x1, y1] = [points[at] - minX, points[at + 1] - minY, points[next] - minX, points[next + 1] - minY];
    sum += (x0 * y1 - x1 * y0) * (x0 * y1 + 2 * x0 * y0 + 2 * x1 * y1 + x1 * y0);
  }
  return Math.abs(sum) / 24;
};

const haveSameSides = (one: Box, other: Box): boolean =>
  (['minX', 'minY', 'maxX', 'maxY'] as const).every(side => Math.abs(one[side] - other[side]) < SAME);

const isSame = (one: Entry<unknown>, other: Entry<unknown>): boolean => {
  const [width, height] = [one.maxX - one.minX, one.maxY - one.minY];
  const most = SAME * (width + height);
  return (
    Math.abs(one.size - other.size) < most &&
    Math.abs(one.lean - other.lean) < most * width * height &&
    haveSameSides(one, other)
  );
};

/** A place well within an outline: where a line through its middle has most room. */
const innerPlace = ({ points }: Outline): [x: number, y: number] => {
  const { minY, maxY } = boxOf({ points });
  // Corners often lie at the half.
  const y = minY + (maxY - minY) * 0.4871;
  const crossings: number[] = [];
  for (let at = 0; at < points.length; at += 2) {
    const next = (at + 2) % points.length;
    const [x0, y0, x1, y1] = [points[at], points[at + 1], points[next], points[next + 1]];
    if (y0 > y !== y1 > y) crossings.push(x0 + ((y - y0) * (x1 - x0)) / (y1 - y0));
  }
  crossings.sort((a, b) => a - b);
  let [best, width] = [points[0], -1];
  for (let at = 1; at < crossings.length; at += 2) {
    const room = crossings[at] - crossings[at - 1];
    if (room > width) [best, width] = [crossings[at] - room / 2, room];
  }
  return [best, y];
};

const entryOf = <T extends Outline>(outline: T, index = 0): Entry<T> => {
  const box = boxOf(outline, index);
  return { ...box, outline, size: polygonArea(outline.points), lean: leanOf(outline, box) };
};

export const areSame = (one: Outline, other: Outline): boolean =>
  haveSameSides(boxOf(one), boxOf(other)) && isSame(entryOf(one), entryOf(other));

/** Tells which outlines go around a place or around another outline. One that was drawn twice counts once. */
export class OutlineIndex<T extends Outline> {
  private readonly tree = new RBush<Entry<T>>();

  constructor(outlines: readonly T[]) {
    this.tree.load(outlines.map(entryOf));
  }

  private *entriesAround(x: number, y: number): Generator<Entry<T>> {
    const near = this.tree.search({ minX: x, maxX: x, minY: y, maxY: y }).sort((one, other) => one.size - other.size);
    let last: Entry<T> | undefined;
    for (const entry of near) {
      if ((last && isSame(last, entry)) || !(entry.contains ??= insideTest(entry.outline))(x, y)) continue;
      last = entry;
      yield entry;
    }
  }

  /** The innermost comes first. */
  *around(x: number, y: number): Generator<T> {
    for (const { outline } of this.entriesAround(x, y)) yield outline;
  }

  /** Those in which an outline lies. */
  outside(inner: Outline): T[] {
    const own = entryOf(inner);
    const around = [...this.entriesAround(...innerPlace(inner))];
    return around.flatMap(entry => (entry.size > own.size && !isSame(entry, own) ? entry.outline : []));
  }
}
