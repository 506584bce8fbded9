import { isEqual } from 'lodash-es';
import { distanceToSegment } from '@/geometry/bezier';
import type { PathCommand } from '@/geometry/path-command';
import { PathData } from '@/geometry/path-data';
import { fitCubics } from './fit-cubics';

const pointCount = (commands: PathCommand[]) => commands.reduce((sum, { values }) => sum + values.length / 2, 0);
const endOf = ({ values }: PathCommand) => values.slice(-2);

/** Leaves out points that lie within the tolerance of the line through the others (Ramer, Douglas and Peucker). */
function thinOut(points: number[][], tolerance: number): number[][] {
  const kept = new Uint8Array(points.length);
  kept[0] = kept[points.length - 1] = 1;
  const waiting = [[0, points.length - 1]];
  while (waiting.length) {
    const [first, last] = waiting.pop()!;
    const [a, b] = [points[first], points[last]].map(([x, y]) => ({ x, y }));
    let farthest = 0;
    let split = 0;
    for (let i = first + 1; i < last; i++) {
      const distance = distanceToSegment({ x: points[i][0], y: points[i][1] }, a, b);
      if (distance > farthest) {
        farthest = distance;
        split = i;
      }
    }
    if (farthest <= tolerance) continue;
    kept[split] = 1;
    waiting.push([first, split], [split, last]);
  }
  return points.filter((_, i) => kept[i]);
}

/** The change of direction between two segments, in degrees. */
function turnAt(before: number[], at: number[], after: number[]): number {
  const turn = Math.atan2(after[1] - at[1], after[0] - at[0]) - Math.atan2(at[1] - before[1], at[0] - before[0]);
  return (Math.abs(Math.atan2(Math.sin(turn), Math.cos(turn))) * 180) / Math.PI;
}

/** Joints that turn less than this are smooth whatever the caller says: curves never meet at exactly one angle. */
const SMOOTH_JOINT = 3;

/** Replaces a run between two corners by fewer lines or curves, when there are any. */
function simplifyRun(start: number[], run: PathCommand[], threshold: number, mayCurve: boolean): PathCommand[] {
  const flat = new PathData();
  flat.moveTo(start[0], start[1]);
  for (const command of run) flat.addCommand(command);
  const coordinates = flat.getPoints();
  const points = Array.from({ length: coordinates.length / 2 }, (_, i) => coordinates.slice(i * 2, i * 2 + 2));
  const lines = thinOut(points, threshold)
    .slice(1)
    .map((values): PathCommand => ({ type: 'L', values }));
  const candidates = [run];
  if (!mayCurve || lines.length === 1) candidates.push(lines);
  if (mayCurve)
    candidates.push(
      fitCubics(coordinates, threshold * threshold).map((curve): PathCommand => ({
        type: 'C',
        values: curve.slice(2),
      })),
    );
  return candidates.reduce((best, candidate) =>
    candidate.length && pointCount(candidate) < pointCount(best) ? candidate : best,
  );
}

function simplifyContour(commands: PathCommand[], threshold: number, smoothAngle: number): PathCommand[] {
  const [move, ...rest] = commands;
  const isClosed = rest.at(-1)?.type === 'Z';
  const drawn = isClosed ? rest.slice(0, -1) : rest;
  const last = drawn.at(-1);
  const needsClosingLine = isClosed && !(last && isEqual(endOf(last), endOf(move)));
  if (needsClosingLine) drawn.push({ type: 'L', values: endOf(move) });

  const result = [move];
  for (const { start, run } of splitAtCorners(endOf(move), drawn, smoothAngle, isClosed)) {
    const mayCurve = smoothAngle > 0 || run.some(({ type }) => type !== 'L');
    result.push(...simplifyRun(start, run, threshold, mayCurve));
  }
  if (needsClosingLine && result.at(-1)?.type === 'L') result.pop();
  if (isClosed) result.push({ type: 'Z', values: [] });
  return pointCount(result) < pointCount(commands) ? result : commands;
}

/** Runs of commands between places that have to stay. */
function splitAtCorners(
  begin: number[],
  drawn: PathCommand[],
  smoothAngle: number,
  isClosed: boolean,
): { start: number[]; run: PathCommand[] }[] {
  /** Where each command begins, and where the last one ends. */
  const places = [begin, ...drawn.map(endOf)];
  // A closed polygon has no end to hold on to: its first half ends at the point farthest from its start.
  const anchor = isClosed ? farthestFrom(begin, places.slice(1)) : -1;
  const endsRun = (i: number): boolean => {
    const [command, next] = [drawn[i], drawn[i + 1]];
    if (!next || i === anchor) return true;
    if (!smoothAngle) {
      const isLine = command.type === 'L';
      if (isLine !== (next.type === 'L')) return true;
      // Where only lines meet, thinning them out finds the corners itself.
      if (isLine) return false;
    }
    const before = command.values.length > 2 ? command.values.slice(-4, -2) : places[i];
    return turnAt(before, places[i + 1], next.values) > Math.max(smoothAngle, SMOOTH_JOINT);
  };
  const runs: { start: number[]; run: PathCommand[] }[] = [];
  let first = 0;
  for (let i = 0; i < drawn.length; i++) {
    if (!endsRun(i)) continue;
    runs.push({ start: places[first], run: drawn.slice(first, i + 1) });
    first = i + 1;
  }
  return runs;
}

function farthestFrom([x, y]: number[], places: number[][]): number {
  let farthest = -1;
  let most = -1;
  places.forEach((place, i) => {
    const distance = Math.hypot(place[0] - x, place[1] - y);
    if (distance > most) {
      most = distance;
      farthest = i;
    }
  });
  return farthest;
}

/**
 * The path with fewer points, nowhere farther from the given one than the threshold, and never with more points.
 * Corners that turn less than `smoothAngle` degrees are rounded.
 */
export function simplifyPath(path: string, threshold = 0.5, smoothAngle = 0, repeatTime = 1): string | null {
  try {
    if (!(threshold > 0)) return path;
    const result = new PathData();
    for (const contour of new PathData().addString(path).iterateContoursAsPathData()) {
      let { commands } = contour;
      for (let round = 0; round < repeatTime; round++) commands = simplifyContour(commands, threshold, smoothAngle);
      for (const command of commands) result.addCommand(command);
    }
    return result.toString();
  } catch (error) {
    console.error(error);
    return null;
  }
}
