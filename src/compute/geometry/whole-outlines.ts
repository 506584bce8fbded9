import { joinEnds } from '@/geometry/join-ends';
import { polygonArea } from '@/geometry/points-and-rects';
import { GAP } from './enclosures';
import type { Contour } from './flatten-path';
import { lengthOf, reversed } from './stretches';

/**
 * Other programs draw a part line by line. What leads back to its beginning is one outline again, so that it gets its size,
 * and is held. It takes the place of its first line. Only lines of the same kind are joined.
 */
export function joinOutlines<T extends { contour: Contour }>(outlines: readonly T[], kindOf: (one: T) => string): T[] {
  const kinds = new Map<string, number[]>();
  outlines.forEach((outline, at) => {
    if (outline.contour.closed) return;
    const kind = kindOf(outline);
    const places = kinds.get(kind);
    if (places) places.push(at);
    else kinds.set(kind, [at]);
  });
  const result: (T | undefined)[] = [...outlines];
  for (const places of kinds.values()) {
    const lines = places.map(place => outlines[place].contour.points);
    const ends = lines.map(points => [points[0], points[1], points.at(-2)!, points.at(-1)!] as const);
    for (const { lines: chain, isClosed } of joinEnds(ends, GAP)) {
      const points = chain.flatMap(({ at, isReversed }) => (isReversed ? reversed(lines[at]) : lines[at]));
      // A line that was drawn twice isn't one.
      if (!isClosed || polygonArea(points) < (GAP * lengthOf(points)) / 2) continue;
      const [first, ...others] = chain.map(({ at }) => places[at]).sort((one, other) => one - other);
      result[first] = { ...outlines[first], contour: { points: withoutRepeated(points), closed: true } };
      for (const other of others) result[other] = undefined;
    }
  }
  return result.filter(outline => outline !== undefined);
}

/** Where two lines meet, both have the same point. */
const withoutRepeated = (points: readonly number[]): number[] =>
  points.filter((_, index) => {
    const at = index - (index % 2);
    const before = at ? at - 2 : points.length - 2;
    return Math.hypot(points[at] - points[before], points[at + 1] - points[before + 1]) > 1e-6;
  });
