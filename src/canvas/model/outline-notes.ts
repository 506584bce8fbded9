import { Bounds } from '@/geometry/bounds';
import { isClosedContour, NODE_TOLERANCE } from '@/geometry/closed';
import { PathData } from '@/geometry/path-data';
import { polygonArea } from '@/geometry/points-and-rects';
import { deepCopy } from './deep-copy';

/** What a machine notes on single closed outlines of an element, such as lead lines: `ring` says on which of them. */
interface OutlineNote {
  ring: number;
}
type CustomData = Record<string, unknown> | undefined;

/** Left, top, right, bottom, and the side of a square as large as its area. */
type Measures = readonly [number, number, number, number, number];

/** Millimetres by which an outline that nobody has touched may seem to differ. */
const SAME = 0.02;

const isNotes = (value: unknown): value is OutlineNote[] =>
  Array.isArray(value) && value.length > 0 && value.every(note => Number.isInteger((note as OutlineNote)?.ring));

function measure(points: ArrayLike<number>): Measures {
  const box = new Bounds();
  for (let at = 0; at < points.length; at += 2) box.add(points[at], points[at + 1]);
  return [box.minX, box.minY, box.maxX, box.maxY, Math.sqrt(polygonArea(points))];
}

/** A line there and back is no outline. */
function hasCorners(points: ArrayLike<number>): boolean {
  let corners = 0;
  for (let at = 0; at < points.length && corners < 3; at += 2) {
    const next = (at + 2) % points.length;
    if (Math.hypot(points[next] - points[at], points[next + 1] - points[at + 1]) >= NODE_TOLERANCE) corners++;
  }
  return corners > 2;
}

/** The closed outlines, in their order. */
function ringsOf(path: PathData): Measures[] {
  return [...path.iterateContoursAsPathData()].flatMap(contour => {
    const points = contour.getPoints();
    const isClosed = contour.commands.at(-1)?.type === 'Z' || isClosedContour(points);
    return isClosed && hasCorners(points) ? [measure(points)] : [];
  });
}

const distanceOf = (one: Measures, other: Measures) =>
  one.reduce((sum, value, i) => sum + Math.abs(value - other[i]), 0);
const isSame = (one: Measures, other: Measures) => one.every((value, i) => Math.abs(value - other[i]) < SAME);
const meet = (one: Measures, other: Measures) =>
  one[0] <= other[2] && other[0] <= one[2] && one[1] <= other[3] && other[1] <= one[3];
const isAsLarge = (one: Measures, other: Measures) =>
  Math.abs(one[2] - one[0] - other[2] + other[0]) < SAME && Math.abs(one[3] - one[1] - other[3] + other[1]) < SAME;

/** Where each outline has gone: those that nobody has touched first, then what has been reshaped or moved. */
function followRings(before: readonly Measures[], after: readonly Measures[]): Map<number, number> {
  const found = new Map<number, number>();
  const free = new Set(after.keys());
  const take = (ring: number, to: number) => {
    found.set(ring, to);
    free.delete(to);
  };
  before.forEach((own, ring) => {
    for (const to of free) if (isSame(own, after[to])) return take(ring, to);
  });
  const findNearest = (ring: number) => {
    let nearest: { ring: number; to: number; distance: number } | undefined;
    for (const to of free) {
      if (!meet(before[ring], after[to]) && !isAsLarge(before[ring], after[to])) continue;
      const distance = distanceOf(before[ring], after[to]);
      if (!nearest || distance < nearest.distance) nearest = { ring, to, distance };
    }
    return nearest ?? [];
  };
  // A list of all pairs would be too long for a sheet with thousands of holes. Whose place is taken looks for another one.
  for (let lost = [...before.keys()]; lost.length;) {
    const pairs = lost.filter(ring => !found.has(ring)).flatMap(findNearest);
    for (const { ring, to } of pairs.sort((one, other) => one.distance - other.distance))
      if (free.has(to)) take(ring, to);
    lost = pairs.map(({ ring }) => ring);
  }
  return found;
}

const notesOf = (customData: CustomData) =>
  Object.entries(customData ?? {}).filter((entry): entry is [string, OutlineNote[]] => isNotes(entry[1]));

const renumber = (notes: readonly OutlineNote[], find: (ring: number) => number | undefined): OutlineNote[] =>
  notes.flatMap(note => {
    const ring = find(note.ring);
    return ring === undefined ? [] : { ...deepCopy(note), ring };
  });

/** An element before its path was changed. Undo may bring outlines back that are gone by now. */
export interface NotedPath {
  customData: CustomData;
  /** Each outline as it was last seen, only where something is noted. */
  outlines?: readonly Measures[];
}

export const rememberNotes = (customData: CustomData, path: () => PathData): NotedPath => ({
  customData,
  ...(notesOf(customData).length && { outlines: ringsOf(path()) }),
});

/** After each step, since nobody finds an outline again that has been both reshaped and moved away. */
export function lookAgain(noted: NotedPath, path: () => PathData): NotedPath {
  const { outlines } = noted;
  if (!outlines) return noted;
  const now = ringsOf(path());
  const rings = followRings(outlines, now);
  return { ...noted, outlines: outlines.map((last, ring) => (rings.has(ring) ? now[rings.get(ring)!] : last)) };
}

/** What is noted on an element whose path has changed: notes go with their outline, and end with it. */
export function followOutlines({ customData, outlines }: NotedPath, after: () => PathData): CustomData {
  if (!outlines) return customData;
  const rings = followRings(outlines, ringsOf(after()));
  const moved = notesOf(customData).map(([key, notes]) => [key, renumber(notes, ring => rings.get(ring))]);
  return { ...customData, ...Object.fromEntries(moved) };
}

interface Part {
  customData?: CustomData;
  toPathData(): PathData;
}

/** What is noted on a path that holds those of these elements, one behind the other. */
export function joinNotes(elements: readonly Part[]): CustomData {
  if (!elements.some(({ customData }) => notesOf(customData).length)) return undefined;
  const joined: Record<string, OutlineNote[]> = {};
  let before = 0;
  for (const element of elements) {
    const start = before;
    for (const [key, notes] of notesOf(element.customData))
      joined[key] = [...(joined[key] ?? []), ...renumber(notes, ring => start + ring)];
    before += ringsOf(element.toPathData()).length;
  }
  return joined;
}

/** The same for a path that was made of others before: what was noted on those is gone. */
export function renewNotes(customData: CustomData, elements: readonly Part[]): CustomData {
  const joined = joinNotes(elements);
  const former = notesOf(customData).map(([key]) => [key, []]);
  return former.length || joined ? { ...customData, ...Object.fromEntries(former), ...joined } : customData;
}

/** What is noted on each part of a path, once it is an element of its own. */
export function divideNotes(customData: CustomData, parts: () => readonly PathData[]): CustomData[] {
  const noted = notesOf(customData);
  if (!noted.length) return [];
  let before = 0;
  return parts().map(part => {
    const start = before;
    before += ringsOf(part).length;
    const end = before;
    const isIn = (ring: number) => ring >= start && ring < end;
    return Object.fromEntries(
      noted.map(([key, notes]) => [key, renumber(notes, ring => (isIn(ring) ? ring - start : undefined))]),
    );
  });
}

/** The same for elements that together take the place of another one, each as it lies there. */
export function handOnNotes(noted: NotedPath, parts: readonly PathData[]): CustomData[] {
  const whole = () => new PathData().addString(parts.join(''));
  return divideNotes(followOutlines(noted, whole), () => parts);
}
