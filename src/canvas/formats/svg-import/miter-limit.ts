import { pointsOf, type PathCommand } from '@/geometry/path-command';
import type { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';

/** The ways in which a line or curve leaves its start and arrives at its end. */
interface Segment {
  leaves: PointLike;
  arrives: PointLike;
}

const isSame = (one: PointLike, other: PointLike) => one.x === other.x && one.y === other.y;
const between = (from: PointLike, to: PointLike): PointLike => ({ x: to.x - from.x, y: to.y - from.y });

/** Those that have a length, of a contour that begins with a move. */
function segmentsOf([move, ...commands]: readonly PathCommand[]): Segment[] {
  const [start] = pointsOf(move);
  const segments: Segment[] = [];
  let from = start;
  for (const command of commands) {
    const points = [from, ...(command.type === 'Z' ? [start] : pointsOf(command))];
    const to = points.at(-1)!;
    const next = points.find(point => !isSame(point, from));
    const before = points.findLast(point => !isSame(point, to));
    if (next && before) segments.push({ leaves: between(from, next), arrives: between(before, to) });
    from = to;
  }
  return segments;
}

/** How long the mitre of a corner is, in widths of the line. */
function mitreOf({ arrives: one }: Segment, { leaves: other }: Segment): number {
  const cosine = -(one.x * other.x + one.y * other.y) / (Math.hypot(one.x, one.y) * Math.hypot(other.x, other.y));
  return Math.sqrt(2 / Math.max(0, 1 - cosine));
}

function findMitres(outline: PathData): number[] {
  return [...outline.iterateContoursAsPathData()].flatMap(({ commands }) => {
    const segments = segmentsOf(commands);
    const mitres = segments.slice(1).map((segment, index) => mitreOf(segments[index], segment));
    if (commands.at(-1)!.type === 'Z' && mitres.length) mitres.push(mitreOf(segments.at(-1)!, segments[0]));
    return mitres;
  });
}

/** Where curves are drawn as short lines, corners are this much sharper or blunter. */
const DOUBT = 0.1;

/**
 * The limit by which the canvas cuts off the same mitres as a browser does. Its own limit decides about corners that are
 * just below or above it; one in the middle between them leaves no doubt.
 */
export function fitMiterLimit(outline: PathData, limit: number): number {
  const mitres = findMitres(outline);
  let longest = 1;
  let shortestCut = Infinity;
  for (const mitre of mitres) {
    if (mitre <= limit) longest = Math.max(longest, mitre);
    else if (mitre > limit) shortestCut = Math.min(shortestCut, mitre);
  }
  if (longest < limit * (1 - DOUBT) && shortestCut > limit * (1 + DOUBT)) return limit;
  return Math.sqrt(longest * Math.min(shortestCut, limit * 2));
}
