import { BezierCurveUtil, pointDistance } from '@/geometry/bezier';
import { CurvePoints } from '@/geometry/flatten';
import type { PathCommand } from '@/geometry/path-command';
import type { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';
import { distanceToPolylines, distanceToRect, NO_HIT_DISTANCE } from '@/geometry/polylines';
import type { SceneNode } from '../scene';
import type { CanvasElement } from './element';
import { getPathWithin } from './flat-outline';
import { isNearBounds, zoomOf } from './hit-test';

/** This many pixels away from it, a node or a segment counts as hit exactly. */
const EXACT_PIXELS = 0.1;

/** The nearest end point of a command within the radius. */
function findNodeNearPoint(paths: readonly PathData[], point: PointLike, radius: number): PointLike | null {
  let best: PointLike | null = null;
  let bestDistance = radius;
  for (const path of paths) {
    path.forEachCommand(({ values }) => {
      if (!values?.length) return;
      const x = values[values.length - 2];
      const y = values[values.length - 1];
      const distance = Math.hypot(x - point.x, y - point.y);
      if (distance >= bestDistance) return;
      best = { x, y };
      bestDistance = distance;
    });
  }
  return best;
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

interface Segment {
  cmd: PathCommand;
  points: number[];
  /** Where the command before it ended. */
  from: PointLike;
  /** Where its contour began. */
  start: PointLike;
  contour: number;
}

/** The drawn commands that come as close as `reach`, flattened; the others are passed over without a copy. */
function findNearSegments(path: PathData, point: PointLike, reach: number): Segment[] {
  const segments: Segment[] = [];
  const from = { x: 0, y: 0 };
  const start = { x: 0, y: 0 };
  let contour = 0;
  let length = 0;
  let isDrawn = false;
  const endContour = () => {
    if (length > 1 || isDrawn) contour++;
    length = 0;
    isDrawn = false;
  };
  path.forEachCommand(command => {
    const { type, values } = command;
    if (type === 'M') endContour();
    length++;
    const isClose = type === 'Z';
    isDrawn ||= !isClose && type !== 'M';
    const x = isClose ? start.x : values[values.length - 2];
    const y = isClose ? start.y : values[values.length - 1];
    if (type !== 'M' && commandDistance(from, command, start, point) <= reach) {
      const cmd = { type, values: values?.slice() ?? [] };
      const points = type === 'L' || isClose ? [from.x, from.y, x, y] : flattenCurve(from, cmd);
      segments.push({ cmd, points, from: { ...from }, start: { ...start }, contour });
    }
    from.x = x;
    from.y = y;
    if (type === 'M') {
      start.x = x;
      start.y = y;
    }
    if (isClose) endContour();
  });
  return segments;
}

interface Aim {
  paths: { id: string; path: PathData }[];
  target: PointLike;
  /** How far from the target a segment may lie. */
  reach: number;
  /** What is nearer than this lies on it. */
  exact: number;
}

/** Where a search looks: exactly at the node that lies near the point, else around the point itself. */
function takeAim(elements: readonly CanvasElement[], point: PointLike, threshold: number, container: SceneNode): Aim {
  const global = container.toGlobal(point);
  const tolerance = threshold / zoomOf(container);
  const exact = EXACT_PIXELS / zoomOf(container);
  const paths = elements
    .filter(element => isNearBounds(element, threshold, global))
    .map(element => ({ id: element.id, path: getPathWithin(element, container) }));
  const node = findNodeNearPoint(
    paths.map(({ path }) => path),
    point,
    tolerance,
  );
  return { paths, target: node ?? point, reach: node ? exact : tolerance, exact };
}

/** The flattened segments that lie at the point: all that meet in a node near it, else the nearest one. */
export function findNearestSegments(
  elements: readonly CanvasElement[],
  point: PointLike,
  threshold: number,
  container: SceneNode,
  out?: PointLike,
): number[][] {
  const { paths, target, reach, exact } = takeAim(elements, point, threshold, container);
  const atPoint: number[][] = [];
  let best: number[] | undefined;
  let bestDistance = NO_HIT_DISTANCE;
  const nearest = { x: 0, y: 0 };
  for (const { path } of paths) {
    for (const { points } of findNearSegments(path, target, reach)) {
      const distance = distanceToPolylines(target, [points], reach, nearest);
      if (distance < bestDistance) {
        bestDistance = distance;
        best = points;
        if (out) Object.assign(out, nearest);
      }
      if (distance < exact) atPoint.push(points);
    }
  }
  if (atPoint.length) return atPoint;
  return best ? [best] : [];
}

export interface CurveControlPoints {
  cps: PointLike[];
  curveType: 'straight' | 'curve';
}

export interface HitDisplayInfo {
  points: number[][] | null;
  /** Which contour of the element's path. */
  curveIdx: number;
  hitConnectPoint: boolean;
  displayId: string;
  hitCenterPoint: boolean;
  hitCenterPointP: PointLike | null;
  curveCpInfos: CurveControlPoints[];
}

/** The nearest segment of a path, with all that the search has come near to. */
interface PathHit {
  distance: number;
  segment: Segment;
  /** The nearest place on it. */
  place: PointLike;
  /** The middle of a segment that lies at the point, and its contour. */
  centre?: { position: PointLike; contour: number };
  curveCpInfos: CurveControlPoints[];
}

function hitPath(
  path: PathData,
  { target, reach, exact }: Aim,
  isAtPoint: (place: PointLike) => boolean,
): PathHit | undefined {
  let best: Pick<PathHit, 'distance' | 'segment' | 'place'> | undefined;
  let centre: PathHit['centre'];
  const curveCpInfos: CurveControlPoints[] = [];
  const nearest = { x: 0, y: 0 };
  for (const segment of findNearSegments(path, target, reach)) {
    const distance = distanceToPolylines(target, [segment.points], reach, nearest);
    const isNearer = distance < (best?.distance ?? NO_HIT_DISTANCE);
    if (isNearer) best = { distance, segment, place: { ...nearest } };
    if (!isNearer && distance >= exact) continue;
    const { center, info } = describeSegment(segment);
    curveCpInfos.push(info);
    if (center && isAtPoint(center)) centre = { position: center, contour: segment.contour };
  }
  return best && { ...best, centre, curveCpInfos };
}

/** The one segment at the point, with what the node editor shows of it; `out` gets the nearest point on it. */
export function hitCurveOnDisplays(
  elements: readonly CanvasElement[],
  point: PointLike,
  threshold: number,
  container: SceneNode,
  out: PointLike,
): HitDisplayInfo[] | undefined {
  const aim = takeAim(elements, point, threshold, container);
  const tolerance = threshold / zoomOf(container);
  const isAtPoint = (place: PointLike) => pointDistance(place, point) < tolerance;
  let best: (PathHit & { displayId: string }) | undefined;
  for (const { id, path } of aim.paths) {
    const hit = hitPath(path, aim, isAtPoint);
    if (hit && hit.distance < (best?.distance ?? NO_HIT_DISTANCE)) best = { ...hit, displayId: id };
  }
  if (!best) return undefined;
  const { segment, place, centre, displayId, curveCpInfos } = best;
  Object.assign(out, place);
  const middle = centre?.contour === segment.contour ? centre.position : null;
  return [
    {
      points: [segment.points],
      curveIdx: segment.contour,
      hitConnectPoint: false,
      displayId,
      hitCenterPoint: middle !== null,
      hitCenterPointP: middle,
      curveCpInfos,
    },
  ];
}

const curves = new BezierCurveUtil();

function describeSegment({ cmd, points, from, start }: Segment): { center?: PointLike; info: CurveControlPoints } {
  if (points.length <= 4) {
    const cps = [
      { x: points[0], y: points[1] },
      { x: points[2], y: points[3] },
    ];
    const center = { x: (points[0] + points[2]) / 2, y: (points[1] + points[3]) / 2 };
    return { center, info: { cps, curveType: 'straight' } };
  }
  const v = cmd.values ?? [];
  const end = v.length ? { x: v[v.length - 2], y: v[v.length - 1] } : start;
  const first = cmd.type === 'Q' || cmd.type === 'C' ? { x: v[0], y: v[1] } : from;
  const second = cmd.type === 'Q' ? first : cmd.type === 'C' ? { x: v[2], y: v[3] } : end;
  const cps = [from, first, second, end].map(({ x, y }) => ({ x, y }));
  const samples: PointLike[] = [];
  for (let i = 0; i < points.length; i += 2) samples.push({ x: points[i], y: points[i + 1] });
  // A quadratic curve's middle is found on the curve itself, not on the cubic that its control points would make.
  const own = cmd.type === 'Q' ? [from, first, end] : cps;
  return { center: curves.centerPOnCubicBezier(samples, own), info: { cps, curveType: 'curve' } };
}

export interface CommandEnd {
  displayId: string;
  position: PointLike;
  preCommand: PathCommand | null;
  curCommand: PathCommand;
}

/** The command whose end lies nearest to the point, within the radius. */
export function findCommandEndNearPoint(
  entries: readonly { pathData: PathData; display: { id: string } }[],
  point: PointLike,
  radius: number,
): CommandEnd | undefined {
  let best: CommandEnd | undefined;
  let bestDistance = radius;
  for (const { pathData, display } of entries) {
    let previous: PathCommand | null = null;
    for (const command of pathData.iterateCommands()) {
      if (command.values?.length) {
        const [x, y] = command.values.slice(-2);
        const distance = Math.hypot(x - point.x, y - point.y);
        if (distance < bestDistance) {
          bestDistance = distance;
          best = { displayId: display.id, position: { x, y }, preCommand: previous, curCommand: command };
        }
      }
      previous = command;
    }
  }
  return best;
}
