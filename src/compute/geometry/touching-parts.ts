import RBush from 'rbush';
import { UnionFind } from '@/geometry/overlapping-intervals';
import { signedPolygonArea } from '@/geometry/points-and-rects';
import { findClusters } from './clusters';
import { boxOf, innerPlace, insideTest, type Box } from './contour-nesting';
import { GAP } from './enclosures';
import type { Contour } from './flatten-path';
import { lengthOf, reversed } from './stretches';

type Line = readonly number[];

/** Lines that lead around a part, by their places in the list. */
export type Way = readonly { at: number; isReversed: boolean }[];

/** The points of these lines. Where two of them meet, both have the same one. */
export function followWay(way: Way, lineAt: (at: number) => Line): number[] {
  const points: number[] = [];
  for (const { at, isReversed } of way) {
    const line = isReversed ? reversed(lineAt(at)) : lineAt(at);
    for (let i = 0; i < line.length; i += 2)
      if (!points.length || !isSamePlace(line[i], line[i + 1], points.at(-2)!, points.at(-1)!))
        points.push(line[i], line[i + 1]);
  }
  return points;
}

export const isSamePlace = (x0: number, y0: number, x1: number, y1: number, reach = 0.005) =>
  Math.hypot(x1 - x0, y1 - y0) <= reach;

/** A closed outline doesn't name its first point again. */
export const closeLine = (points: number[]): number[] =>
  isSamePlace(points[0], points[1], points.at(-2)!, points.at(-1)!) ? points.slice(0, -2) : points;

/** Whether an outline goes around something. A line that was drawn twice doesn't, nor does a dot. */
export const hasRoom = (outline: Line): boolean => Math.abs(signedPolygonArea(outline)) > (GAP * lengthOf(outline)) / 2;

/** Lines that are no further apart, in millimetres, are one. */
const SAME = 0.02;

/** An end of a line, as somebody sees it who stands there. */
interface End {
  at: number;
  isReversed: boolean;
  place: number;
  /** From here to the other end. */
  points: Line;
  other: End;
}

/** Where a way leads within a distance, seen from its beginning. */
function goAlong(points: Line, distance: number): { x: number; y: number; isEnd: boolean } {
  let left = distance;
  for (let at = 2; at < points.length; at += 2) {
    const [dx, dy] = [points[at] - points[at - 2], points[at + 1] - points[at - 1]];
    const length = Math.hypot(dx, dy);
    const share = left / length;
    if (share < 1)
      return { x: points[at - 2] + dx * share - points[0], y: points[at - 1] + dy * share - points[1], isEnd: false };
    left -= length;
  }
  return { x: points.at(-2)! - points[0], y: points.at(-1)! - points[1], isEnd: true };
}

/** The angle from one line to another where they part; 0 for lines that lie on each other. */
function angleBetween(one: End, other: End): number {
  for (let distance = 5 * GAP; ; distance *= 2) {
    const [a, b] = [goAlong(one.points, distance), goAlong(other.points, distance)];
    if (Math.hypot(a.x - b.x, a.y - b.y) > 2 * GAP) return Math.atan2(a.x * b.y - a.y * b.x, a.x * b.x + a.y * b.y);
    if (a.isEnd && b.isEnd) return 0;
  }
}

/** Who has come along a line, and keeps a part on the left, goes on with the first line on that side. */
function findNext(from: End, ends: Iterable<End>): End | undefined {
  let best: { end: End; turn: number } | undefined;
  for (const end of ends) {
    const angle = -angleBetween(from, end);
    // What lies on the line that one has come along belongs to the neighbour.
    const turn = angle > 0 ? angle : angle + 2 * Math.PI;
    const isFirst = !best || (Math.abs(turn - best.turn) > 1 ? turn < best.turn : angleBetween(best.end, end) > 0);
    if (isFirst) best = { end, turn };
  }
  return best?.end;
}

/** Of a line, the corner that lies furthest to the left. */
function leftmostOf(points: Line): number {
  let best = 0;
  for (let at = 2; at < points.length; at += 2)
    if (points[at] < points[best] || (points[at] === points[best] && points[at + 1] < points[best + 1])) best = at;
  return best;
}

/** From a place at the left edge of a drawing, where all lines lead to the right: from -π/2 downwards to π/2. */
const directionOf = (points: Line): number => {
  const { x, y } = goAlong(points, 5 * GAP);
  return Math.atan2(y, x);
};

/** Where to begin with the line that lies furthest to the left: nothing but its part lies beside it, to be kept on the left. */
function findStart(start: End, ends: Iterable<End>): End {
  const { points, other } = start;
  const at = leftmostOf(points);
  if (at && at < points.length - 2)
    return directionOf(points.slice(at)) < directionOf(reversed(points.slice(0, at + 2))) ? start : other;
  let first: End | undefined;
  for (const end of ends) {
    const turn = first ? directionOf(end.points) - directionOf(first.points) : -Infinity;
    if ((Math.abs(turn) > 1 ? turn : angleBetween(first!, end)) < 0) first = end;
  }
  return first!;
}

/** Lines that run through each other would be followed to another part. */
function areCrossing(lines: readonly Line[]): boolean {
  const pieces: Box[] = [];
  const places: Line[] = [];
  for (const points of lines)
    for (let at = 2; at < points.length; at += 2) {
      const [x0, y0, x1, y1] = points.slice(at - 2, at + 2);
      const [minX, maxX, minY, maxY] = [Math.min(x0, x1), Math.max(x0, x1), Math.min(y0, y1), Math.max(y0, y1)];
      pieces.push({ minX, maxX, minY, maxY, index: places.length });
      places.push([x0, y0, x1, y1]);
    }
  const tree = new RBush<Box>().load(pieces);
  const divides = ([x0, y0, x1, y1]: Line, [x2, y2, x3, y3]: Line) => {
    const length = Math.hypot(x1 - x0, y1 - y0);
    const [from, to] = [
      ((x1 - x0) * (y2 - y0) - (y1 - y0) * (x2 - x0)) / length,
      ((x1 - x0) * (y3 - y0) - (y1 - y0) * (x3 - x0)) / length,
    ];
    return from * to < 0 && Math.min(Math.abs(from), Math.abs(to)) > SAME;
  };
  return pieces.some(piece =>
    tree
      .search(piece)
      .some(
        ({ index }) =>
          index > piece.index &&
          divides(places[index], places[piece.index]) &&
          divides(places[piece.index], places[index]),
      ),
  );
}

/** Whether an outline goes back on itself. It would have been led along another part then. */
const turnsBack = (points: Line): boolean =>
  points.some((x, at) => {
    if (at % 2) return false;
    const [y, count] = [points[at + 1], points.length];
    const [before, next] = [(at + count - 2) % count, (at + 2) % count];
    const [backX, backY, onX, onY] = [
      points[before] - x,
      points[before + 1] - y,
      points[next] - x,
      points[next + 1] - y,
    ];
    const longer = Math.max(Math.hypot(backX, backY), Math.hypot(onX, onY));
    return backX * onX + backY * onY > 0 && Math.abs(backX * onY - backY * onX) < SAME * longer;
  });

/** An outline that was drawn twice is no part within another. */
function areWithinEachOther(outlines: readonly Contour[]): boolean {
  const tree = new RBush<Box>().load(outlines.map(boxOf));
  const tests = outlines.map(insideTest);
  const areas = outlines.map(({ points }) => signedPolygonArea(points));
  return outlines.some((outline, index) => {
    const [x, y] = innerPlace(outline);
    const isOther = (other: number) => Math.abs(areas[other] - areas[index]) > GAP * lengthOf(outline.points);
    return tree
      .search({ minX: x, maxX: x, minY: y, maxY: y })
      .some(box => isOther(box.index) && tests[box.index](x, y));
  });
}

/**
 * Parts whose corners touch, so that more than two lines end there. Each line has to belong to one of them; where that
 * isn't so, or isn't certain, nothing is found.
 */
export function findTouchingParts(lines: readonly Line[]): Way[] {
  const ends = lines.flatMap((points, at) => {
    const start = { at, isReversed: false, place: 0, points } as End;
    const end = { at, isReversed: true, place: 0, points: reversed(points), other: start };
    start.other = end;
    return [start, end];
  });
  const spots = ends.map(({ points: [x, y] }, index) => ({ minX: x, maxX: x, minY: y, maxY: y, index }));
  const free = findClusters(spots, GAP).map(spot => new Set(spot.map(index => ends[index])));
  free.forEach((here, place) => here.forEach(end => (end.place = place)));
  const take = (end: End) => [end, end.other].forEach(one => free[one.place].delete(one));

  // A line with a free end leads around nothing.
  for (const here of free)
    for (let only = here; only.size === 1;) {
      const [end] = only;
      take(end);
      only = free[end.other.place];
    }

  const drawings = new UnionFind(free.length);
  for (const { place, other } of ends) drawings.union(place, other.place);
  const isUneven = new Set(free.flatMap((here, place) => (here.size % 2 ? drawings.find(place) : [])));
  const byDrawing = new Map<number, End[]>();
  for (const end of ends) {
    if (end.isReversed || !free[end.place].has(end)) continue;
    const drawing = drawings.find(end.place);
    const starts = byDrawing.get(drawing);
    if (starts) starts.push(end);
    else byDrawing.set(drawing, [end]);
  }
  return [...byDrawing].flatMap(([drawing, starts]) => {
    if (isUneven.has(drawing) || areCrossing(starts.map(({ points }) => points))) return [];
    const ways: Way[] = [];
    const corners = new Map(starts.map(start => [start, leftmostOf(start.points)]));
    const x = (start: End) => start.points[corners.get(start)!];
    const y = (start: End) => start.points[corners.get(start)! + 1];
    for (const start of starts.sort((one, other) => x(one) - x(other) || y(one) - y(other))) {
      if (!free[start.place].has(start)) continue;
      const way: End[] = [];
      const place = corners.get(start) === 0 ? start.place : start.other.place;
      for (let next: End | undefined = findStart(start, free[place]); next;) {
        take(next);
        way.push(next);
        const other: End = next.other;
        const met = way.findIndex(end => end.place === other.place);
        if (met >= 0) ways.push(way.splice(met));
        next = way.length ? findNext(other, free[other.place]) : undefined;
      }
      if (way.length) return [];
    }
    const outlines = ways.map(way => ({ points: closeLine(followWay(way, at => lines[at])), closed: true }));
    const areParts = outlines.every(
      ({ points }) => signedPolygonArea(points) > 0 && hasRoom(points) && !turnsBack(points),
    );
    return areParts && !areWithinEachOther(outlines) ? ways : [];
  });
}
