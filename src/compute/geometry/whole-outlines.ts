import { partition } from 'lodash-es';
import { joinEnds, type LineEnds } from '@/geometry/join-ends';
import { GAP } from './enclosures';
import type { Contour } from './flatten-path';
import { closeLine, findTouchingParts, followWay, hasRoom, isSamePlace, type Way } from './touching-parts';

/** Lines that have been joined, and their places in the drawing. */
interface Piece {
  points: number[];
  places: number[];
}

const join = (pieces: readonly Piece[], way: Way): Piece => ({
  points: followWay(way, at => pieces[at].points),
  places: way.flatMap(({ at }) => pieces[at].places),
});

/** A long row of parts that touch would lose but its two ends in each. */
const MOST_ROUNDS = 20;

/** Whatever leads back to its beginning. What can't be told apart stays out. */
function findOutlines(lines: readonly Piece[]): Piece[] {
  const found: Piece[] = [];
  let open = lines;
  // Once an outline is known, only two lines may be left where it touched others.
  for (let [known, round] = [-1, 0]; found.length > known && round < MOST_ROUNDS; round++) {
    known = found.length;
    const ends = open.map(({ points }): LineEnds => [points[0], points[1], points.at(-2)!, points.at(-1)!]);
    const joined = joinEnds(ends, GAP).map(({ lines: way }) => join(open, way));
    const [closed, others] = partition(joined, ({ points }) =>
      isSamePlace(points[0], points[1], points.at(-2)!, points.at(-1)!, GAP),
    );
    found.push(...closed);
    open = others;
  }
  const parts = findTouchingParts(open.map(({ points }) => points)).map(way => join(open, way));
  return [...found.filter(({ points }) => hasRoom(points)), ...parts];
}

/**
 * Other programs draw a part line by line. What leads back to its beginning is one outline again, so that it gets its size,
 * and is held. It takes the place of its first line. Only lines of the same kind are joined.
 */
export function joinOutlines<T extends { contour: Contour }>(outlines: readonly T[], kindOf: (one: T) => string): T[] {
  const kinds = new Map<string, Piece[]>();
  outlines.forEach((outline, at) => {
    if (outline.contour.closed) return;
    const kind = kindOf(outline);
    const piece = { points: outline.contour.points, places: [at] };
    const pieces = kinds.get(kind);
    if (pieces) pieces.push(piece);
    else kinds.set(kind, [piece]);
  });
  const result: (T | undefined)[] = [...outlines];
  for (const { points, places } of [...kinds.values()].flatMap(findOutlines)) {
    const [first, ...others] = places.sort((one, other) => one - other);
    result[first] = { ...outlines[first], contour: { points: closeLine(points), closed: true } };
    for (const other of others) result[other] = undefined;
  }
  return result.filter(outline => outline !== undefined);
}
