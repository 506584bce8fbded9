import { CurvePoints } from '@/geometry/flatten';
import type { PathCommand } from '@/geometry/path-command';
import type { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';
import { distanceToRect } from '@/geometry/polylines';

/** A drawn command of a path, flattened. */
export interface Segment {
  cmd: PathCommand;
  points: number[];
  /** Where the command before it ended. */
  from: PointLike;
  contour: number;
}

/** Control box of a command; a curve never leaves it. */
function commandDistance(from: PointLike, { values }: PathCommand, start: PointLike, { x, y }: PointLike): number {
  let minX = from.x;
  let minY = from.y;
  let maxX = from.x;
  let maxY = from.y;
  const ends = values?.length ? values : [start.x, start.y];
  for (let i = 0; i < ends.length; i += 2) {
    if (ends[i] < minX) minX = ends[i];
    if (ends[i] > maxX) maxX = ends[i];
    if (ends[i + 1] < minY) minY = ends[i + 1];
    if (ends[i + 1] > maxY) maxY = ends[i + 1];
  }
  return distanceToRect(x, y, minX, minY, maxX, maxY);
}

function flattenCurve({ x, y }: PointLike, { type, values: v }: PathCommand): number[] {
  const curvePoints = new CurvePoints();
  if (type === 'Q') return curvePoints.getQuadraticBezierPoints(x, y, v[0], v[1], v[2], v[3], [x, y]);
  return curvePoints.getCubicBezierPoints(x, y, v[0], v[1], v[2], v[3], v[4], v[5], [x, y]);
}

/** Looks for segments near a point, command by command. */
class SegmentSearch {
  readonly found: Segment[] = [];
  #from: PointLike = { x: 0, y: 0 };
  #start: PointLike = { x: 0, y: 0 };
  /** Those that are finished. */
  #contours = 0;
  #commandsInContour = 0;
  #isDrawn = false;

  constructor(
    private readonly point: PointLike,
    private readonly reach: number,
  ) {}

  visit(command: PathCommand): void {
    const { type, values } = command;
    if (type === 'M') this.#endContour();
    this.#commandsInContour++;
    const end = type === 'Z' ? this.#start : { x: values[values.length - 2], y: values[values.length - 1] };
    if (type === 'M') this.#start = end;
    else {
      this.#isDrawn ||= type !== 'Z';
      if (commandDistance(this.#from, command, this.#start, this.point) <= this.reach) this.#add(command, end);
    }
    this.#from = end;
    if (type === 'Z') this.#endContour();
  }

  /** Of the command itself a copy: whoever visits a path may see the same record again and again. */
  #add({ type, values }: PathCommand, end: PointLike): void {
    const from = this.#from;
    const cmd = { type, values: values?.slice() ?? [] };
    const points = type === 'L' || type === 'Z' ? [from.x, from.y, end.x, end.y] : flattenCurve(from, cmd);
    this.found.push({ cmd, points, from, contour: this.#contours });
  }

  #endContour(): void {
    if (this.#commandsInContour > 1 || this.#isDrawn) this.#contours++;
    this.#commandsInContour = 0;
    this.#isDrawn = false;
  }
}

/** The drawn commands that come as close as `reach`, flattened. */
export function findNearSegments(path: PathData, point: PointLike, reach: number): Segment[] {
  const search = new SegmentSearch(point, reach);
  path.forEachCommand(command => search.visit(command));
  return search.found;
}
