import { partition } from 'lodash-es';
import { joinEnds, type LineEnds } from '@/geometry/join-ends';
import { signedPolygonArea } from '@/geometry/points-and-rects';
import { findDrawnParts } from './drawn-parts';
import type { Contour } from './flatten-path';
import { GAP } from './meetings';
import { lengthOf, reversed } from './stretches';

/** Lines that have been joined, and their places in the drawing. They go where the first one is. */
interface Piece {
  points: number[];
  places: number[];
}

/** What was made of such pieces. */
interface Found extends Piece {
  closed: boolean;
}

const isSamePlace = (x0: number, y0: number, x1: number, y1: number, reach: number) =>
  Math.hypot(x1 - x0, y1 - y0) <= reach;

/** Shorter lines, in millimetres, are pieces of a curve. */
const SHORT = 1;

/** Where two lines meet, both have the same point. */
const ROUNDING = 0.005;

/** Whatever leads from one end to another where just two lines meet. */
const joinLines = (lines: readonly Piece[]): Piece[] => {
  const ends = lines.map(({ points }): LineEnds => [points[0], points[1], points.at(-2)!, points.at(-1)!]);
  return joinEnds(ends, GAP).map(({ lines: way }) => {
    const points: number[] = [];
    for (const { at, isReversed } of way) {
      const line = isReversed ? reversed(lines[at].points) : lines[at].points;
      for (let i = 0; i < line.length; i += 2)
        if (!points.length || !isSamePlace(line[i], line[i + 1], points.at(-2)!, points.at(-1)!, ROUNDING))
          points.push(line[i], line[i + 1]);
    }
    return { points, places: way.flatMap(({ at }) => lines[at].places).sort((one, other) => one - other) };
  });
};

/** Whatever leads back to its beginning, and what that leaves of lines. */
const findOutlines = async (lines: readonly Piece[]): Promise<Found[]> => {
  const [closed, open] = partition(joinLines(lines), ({ points }) =>
    isSamePlace(points[0], points[1], points.at(-2)!, points.at(-1)!, GAP),
  );
  // Joined lines may cross themselves, so only curves stay joined.
  const places = new Set(open.flatMap(piece => piece.places));
  const [short, long] = partition(
    lines.filter(line => places.has(line.places[0])),
    ({ points }) => lengthOf(points) < SHORT,
  );
  const rest = [...joinLines(short), ...long];
  const parts = await findDrawnParts(rest.map(({ points }) => ({ points, closed: false })));
  return [
    // A line that was drawn twice goes around nothing, nor does a dot.
    ...closed.flatMap(({ points, places }) =>
      Math.abs(signedPolygonArea(points)) > (GAP * lengthOf(points)) / 2 ? { points, places, closed: true } : [],
    ),
    ...parts.map(({ lines: own, ...part }) => ({ ...part, places: own.flatMap(line => rest[line].places) })),
  ];
};

/** A closed outline doesn't name its first point again. */
const closeLine = (points: number[]): number[] =>
  isSamePlace(points[0], points[1], points.at(-2)!, points.at(-1)!, ROUNDING) ? points.slice(0, -2) : points;

/**
 * Other programs draw a part line by line. What leads back to its beginning is one outline again, so that it gets its size,
 * and is held. It takes the place of its first line. Only lines of the same kind are joined.
 */
export async function joinOutlines<T extends { contour: Contour }>(
  outlines: readonly T[],
  kindOf: (one: T) => string,
): Promise<T[]> {
  const kinds = new Map<string, Piece[]>();
  outlines.forEach((outline, at) => {
    if (outline.contour.closed) return;
    const kind = kindOf(outline);
    const piece = { points: outline.contour.points, places: [at] };
    const pieces = kinds.get(kind);
    if (pieces) pieces.push(piece);
    else kinds.set(kind, [piece]);
  });
  const result = outlines.map(outline => [outline]);
  const found = (await Promise.all([...kinds.values()].map(findOutlines))).flat();
  for (const place of found.flatMap(({ places }) => places)) result[place] = [];
  for (const { points, closed, places } of found) {
    const contour = { points: closed ? closeLine(points) : points, closed };
    result[places[0]].push({ ...outlines[places[0]], contour });
  }
  return result.flat();
}
