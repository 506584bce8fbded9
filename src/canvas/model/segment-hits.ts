import { BezierCurveUtil, pointDistance } from '@/geometry/bezier';
import { pointsOf } from '@/geometry/path-command';
import type { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';
import { distanceToPolylines, NO_HIT_DISTANCE } from '@/geometry/polylines';
import type { SceneNode } from '../scene';
import { findNodeNearPoint } from './command-ends';
import type { CanvasElement } from './element';
import { getPathWithin } from './flat-outline';
import { isNearBounds, zoomOf } from './hit-test';
import { findNearSegments, type Segment } from './near-segments';

/** This many pixels away from it, a node or a segment counts as hit exactly. */
const EXACT_PIXELS = 0.1;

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

function describeSegment({ cmd, points, from }: Segment): { center?: PointLike; info: CurveControlPoints } {
  if (points.length <= 4) {
    const [start, end] = pointsOf({ values: points });
    const center = { x: (start.x + end.x) / 2, y: (start.y + end.y) / 2 };
    return { center, info: { cps: [start, end], curveType: 'straight' } };
  }
  const own = [{ ...from }, ...pointsOf(cmd)];
  // The one control point of a quadratic curve stands for both.
  const cps = cmd.type === 'Q' ? [own[0], own[1], { ...own[1] }, own[2]] : own;
  // Its middle is found on the curve itself, not on the cubic that these points would make.
  return { center: curves.centerPOnCubicBezier(pointsOf({ values: points }), own), info: { cps, curveType: 'curve' } };
}
