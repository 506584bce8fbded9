import { Bounds } from '@/geometry/bounds';
import { isClosedContour, NODE_TOLERANCE } from '@/geometry/closed';
import type { PathData } from '@/geometry/path-data';
import { polygonArea } from '@/geometry/points-and-rects';

/** Where an outline lies, and how large it is. */
export interface Ring {
  left: number;
  top: number;
  right: number;
  bottom: number;
  /** The side of a square as large as its area. */
  side: number;
}

/** Millimetres by which an outline that nobody has touched may seem to differ. */
const SAME = 0.02;

function measure(points: ArrayLike<number>): Ring {
  const { minX: left, minY: top, maxX: right, maxY: bottom } = new Bounds().addPoints(points);
  return { left, top, right, bottom, side: Math.sqrt(polygonArea(points)) };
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

/** The closed outlines of a path, in their order. */
export function ringsOf(path: PathData): Ring[] {
  return [...path.iterateContoursAsPathData()].flatMap(contour => {
    const points = contour.getPoints();
    const isClosed = contour.commands.at(-1)?.type === 'Z' || isClosedContour(points);
    return isClosed && hasCorners(points) ? [measure(points)] : [];
  });
}

// Name by name: a sheet with thousands of holes has millions of pairs.
const distanceOf = (one: Ring, other: Ring) =>
  Math.abs(one.left - other.left) +
  Math.abs(one.top - other.top) +
  Math.abs(one.right - other.right) +
  Math.abs(one.bottom - other.bottom) +
  Math.abs(one.side - other.side);
const isSame = (one: Ring, other: Ring) =>
  Math.abs(one.left - other.left) < SAME &&
  Math.abs(one.top - other.top) < SAME &&
  Math.abs(one.right - other.right) < SAME &&
  Math.abs(one.bottom - other.bottom) < SAME &&
  Math.abs(one.side - other.side) < SAME;
const meet = (one: Ring, other: Ring) =>
  one.left <= other.right && other.left <= one.right && one.top <= other.bottom && other.top <= one.bottom;
const isAsLarge = (one: Ring, other: Ring) =>
  Math.abs(one.right - one.left - (other.right - other.left)) < SAME &&
  Math.abs(one.bottom - one.top - (other.bottom - other.top)) < SAME;

/** Where each outline has gone: those that nobody has touched first, then what has been reshaped or moved. */
export function followRings(before: readonly Ring[], after: readonly Ring[]): Map<number, number> {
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
