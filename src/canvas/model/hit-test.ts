import { BezierCurveUtil, pointDistance } from '@/geometry/bezier';
import { CurvePoints } from '@/geometry/flatten';
import type { PathCommand } from '@/geometry/path-command';
import type { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';
import {
  distanceToPolylines,
  distanceToRect,
  NO_HIT_DISTANCE,
  pointInOrOnPolygon,
  pointInPolygon,
  polylinePartsInRect,
  rectsOverlap,
  segmentTouchesRect,
} from '@/geometry/polylines';
import { Rectangle } from '@/geometry/rectangle';
import { rectCorners } from '@/geometry/transforms';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { GraphicsNode, type HitArea, type SceneNode } from '../scene';
import type { CanvasElement } from './element';
import { getFlatContours, getPathWithin } from './flat-outline';
import { PolygonArea } from './polygon-area';

export * from '@/geometry/polylines';

/** This many pixels away from it, a node or a segment counts as hit exactly. */
const EXACT_PIXELS = 0.1;

interface HitOptions {
  scale?: number;
  /** Pixels by which a thin element may be missed. */
  touchTor?: number;
}

interface PickableElement extends CanvasElement {
  hitTest?(local: PointLike, options?: HitOptions): boolean;
  getRealPoints?(container?: SceneNode | null): PointLike[][];
  getTransformerBounds?(): { localBounds: Rectangle; transform: SceneNode['worldTransform'] };
}

const zoomOf = (container?: SceneNode | null) => Math.abs(container?.scale.x ?? 1) || 1;

/** The elements at a point of the container, in the order given. */
export function hitTestDisplaysAtPoint<T extends CanvasElement>(
  point: PointLike,
  elements: readonly T[],
  container: SceneNode,
  options?: HitOptions,
): T[] {
  const global = container.toGlobal(point);
  return elements.filter(element => {
    const local = element.toLocal(global);
    const { hitTest } = element as PickableElement;
    if (hitTest) return hitTest.call(element, local, options);
    return element.hitArea ? element.hitArea.contains(local.x, local.y) : element.containsPoint(local);
  });
}

/** The corner points of a hit area in world coordinates; nothing for areas that have no corners. */
function getHitAreaGlobalPoints(element: SceneNode, hitArea: HitArea | null): PointLike[] | undefined {
  const points: PointLike[] = [];
  if (hitArea instanceof Rectangle) points.push(...rectCorners(hitArea));
  else if (hitArea instanceof PolygonArea) {
    for (let i = 0; i + 1 < hitArea.points.length; i += 2)
      points.push({ x: hitArea.points[i], y: hitArea.points[i + 1] });
  } else return undefined;
  return points.map(point => element.toGlobal(point));
}

/** The elements that the rectangle between two points of the container touches, in the order given. */
export function getDisplaysInRect<T extends CanvasElement>(
  corner: PointLike,
  opposite: PointLike,
  elements: readonly T[],
  container: SceneNode,
): T[] {
  const marquee = new Rectangle(
    Math.min(corner.x, opposite.x),
    Math.min(corner.y, opposite.y),
    Math.abs(corner.x - opposite.x),
    Math.abs(corner.y - opposite.y),
  );
  const globalCorners = rectCorners(marquee, container.worldTransform);
  return elements.filter(element =>
    element instanceof GraphicsNode
      ? vectorTouches(element, globalCorners, marquee, container)
      : outlineTouches(element, marquee, container),
  );
}

function vectorTouches(
  element: CanvasElement,
  globalCorners: readonly PointLike[],
  marquee: Rectangle,
  container: SceneNode,
): boolean {
  const corners = globalCorners.map(corner => element.toLocal(corner));
  const xs = corners.map(({ x }) => x);
  const ys = corners.map(({ y }) => y);
  const [x, y] = [Math.min(...xs), Math.min(...ys)];
  const bounds = element.getLocalBounds();
  const { width, height } = bounds;
  if (!rectsOverlap(x, y, Math.max(...xs) - x, Math.max(...ys) - y, bounds.x, bounds.y, width, height)) return false;
  if (rectCorners(bounds).every(corner => pointInPolygon(corner, corners))) return true;
  return pathCrossesRect(container, element, marquee);
}

function outlineTouches(element: PickableElement, marquee: Rectangle, container: SceneNode): boolean {
  let outline: PointLike[] | undefined;
  if (element.type === DISPLAY_TYPE.PEN || element.type === DISPLAY_TYPE.LINE) {
    [outline] = element.getRealPoints?.(container) ?? [];
  }
  if (!outline?.length) {
    const { localBounds, transform } = element.getTransformerBounds?.() ?? {
      localBounds: element.getLocalBounds(),
      transform: element.worldTransform,
    };
    const global = getHitAreaGlobalPoints(element, element.hitArea) ?? rectCorners(localBounds, transform);
    outline = global.map(point => container.toLocal(point));
  }
  return outline.some((start, i) => segmentTouchesRect(marquee, { start, end: outline[(i + 1) % outline.length] }));
}

/** Whether the element's outline touches a rectangle of the container. */
function pathCrossesRect(container: SceneNode, element: CanvasElement, marquee: Rectangle): boolean {
  for (const { points } of getFlatContours(element, container)) {
    for (const part of polylinePartsInRect(points, marquee)) {
      for (let i = 0; i + 3 < part.length; i += 2) {
        const start = { x: part[i], y: part[i + 1] };
        const end = { x: part[i + 2], y: part[i + 3] };
        if (segmentTouchesRect(marquee, { start, end })) return true;
      }
    }
  }
  return false;
}

/** Whether a world point lies at most so many pixels from the element's box. */
function isNearBounds(element: SceneNode, distance: number, { x, y }: PointLike): boolean {
  const { left, top, right, bottom } = element.getBounds();
  return distanceToRect(x, y, left, top, right, bottom) <= distance;
}

/** How far one of the element's own points lies from its box, as the container measures it. */
function gapToBox(local: PointLike, element: SceneNode, container: SceneNode): number {
  const { left, top, right, bottom } = element.getLocalBounds();
  const { a, b, c, d } = element.worldTransform;
  const zoom = Math.hypot(container.worldTransform.a, container.worldTransform.b) || 1;
  return distanceToRect(local.x, local.y, left, top, right, bottom, Math.hypot(a, b) / zoom, Math.hypot(c, d) / zoom);
}

/** Whether a point of the container lies at most `reach` beside the place where the element can be clicked. */
export function isBeside(
  point: PointLike,
  element: CanvasElement,
  container: SceneNode,
  reach: number,
  global: PointLike = container.toGlobal(point),
): boolean {
  // Pictures are hit where they show something, nodes have a reach of their own.
  if ((element as PickableElement).hitTest) return false;
  if (gapToBox(element.toLocal(global), element, container) > reach) return false;
  if (element.hitArea instanceof Rectangle) return true;
  return getFlatContours(element, container).some(contour => contour.distanceTo(point, reach) <= reach);
}

/**
 * How far a point of the container is from the element's outline: 0 on it or in its fill, `NO_HIT_DISTANCE` beyond
 * `max`.
 */
export function distanceToDisplay(
  point: PointLike,
  element: CanvasElement,
  container: SceneNode,
  max: number,
  global: PointLike = container.toGlobal(point),
): number {
  const local = element.toLocal(global);
  if (gapToBox(local, element, container) > max) return NO_HIT_DISTANCE;

  const isBitmap = element.type === DISPLAY_TYPE.BITMAP;
  const isFilled = element.hasVisibleFill();
  if (isBitmap && (element as PickableElement).hitTest?.({ x: local.x, y: local.y })) return 0;
  if (element.type === DISPLAY_TYPE.PATH && isFilled && element.containsPoint(local)) return 0;

  const reach = isFilled || isBitmap ? max / 4 : max;
  let best = Infinity;
  for (const contour of getFlatContours(element, container)) {
    // The fill of an open outline reaches as far as that of a closed one.
    if (isFilled && element.type !== DISPLAY_TYPE.PATH && pointInOrOnPolygon(contour.points, point.x, point.y))
      return 0;
    best = Math.min(best, contour.distanceTo(point, reach));
    if (best < max / 4) return 0;
  }
  return best > reach ? NO_HIT_DISTANCE : best;
}

// ---- single segments and nodes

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

/** The flattened segments that lie at the point: all that meet in a node near it, else the nearest one. */
export function findNearestSegments(
  elements: readonly CanvasElement[],
  point: PointLike,
  threshold: number,
  container: SceneNode,
  out?: PointLike,
): number[][] {
  const global = container.toGlobal(point);
  const exact = EXACT_PIXELS / zoomOf(container);
  let reach = threshold / zoomOf(container);
  const paths = elements
    .filter(element => isNearBounds(element, threshold, global))
    .map(element => getPathWithin(element, container));
  const node = findNodeNearPoint(paths, point, reach);
  if (node) reach = exact;
  const target = node ?? point;

  const atPoint: number[][] = [];
  let best: number[] | undefined;
  let bestDistance = NO_HIT_DISTANCE;
  const nearest = { x: 0, y: 0 };
  for (const path of paths) {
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

function createHitInfoRecords() {
  return {
    hitDisplayInfo: {
      points: null,
      curveIdx: 0,
      hitConnectPoint: false,
      displayId: '',
      hitCenterPoint: false,
      hitCenterPointP: null,
      curveCpInfos: [],
    } as HitDisplayInfo,
    centerInfo: { position: null as PointLike | null, curveIdx: 0, displayId: '' },
    minDistInfo: {
      dist: NO_HIT_DISTANCE,
      points: [] as number[],
      curveIdx: 0,
      displayId: '',
      pointInLine: null as PointLike | null,
    },
    allZeroInfo: { points: [] as number[][], curveIdx: 0, hitConnectPoint: false, displayId: '' },
  };
}

const curves = new BezierCurveUtil();

/** The one segment at the point, with what the node editor shows of it; `out` gets the nearest point on it. */
export function hitCurveOnDisplays(
  elements: readonly CanvasElement[],
  point: PointLike,
  threshold: number,
  container: SceneNode,
  out: PointLike,
): HitDisplayInfo[] | undefined {
  const global = container.toGlobal(point);
  const tolerance = threshold / zoomOf(container);
  const exact = EXACT_PIXELS / zoomOf(container);
  const candidates = elements
    .filter(element => isNearBounds(element, threshold, global))
    .map(display => ({ display, pathData: getPathWithin(display, container) }));
  const node = findNodeNearPoint(
    candidates.map(({ pathData }) => pathData),
    point,
    tolerance,
  );
  const target = node ?? point;
  const reach = node ? exact : tolerance;

  let best: HitDisplayInfo | undefined;
  let bestDistance = NO_HIT_DISTANCE;
  for (const { display, pathData } of candidates) {
    const { hitDisplayInfo, centerInfo, minDistInfo, allZeroInfo } = createHitInfoRecords();
    const curveCpInfos: CurveControlPoints[] = [];
    const nearest = { x: 0, y: 0 };
    for (const segment of findNearSegments(pathData, target, reach)) {
      const { points, contour: curveIdx } = segment;
      const distance = distanceToPolylines(target, [points], reach, nearest);
      const isNearer = distance < minDistInfo.dist;
      if (isNearer) {
        const pointInLine = { ...nearest };
        Object.assign(minDistInfo, { dist: distance, points, curveIdx, displayId: display.id, pointInLine });
      }
      if (distance < exact) {
        allZeroInfo.points.push(points);
        Object.assign(allZeroInfo, { curveIdx, displayId: display.id });
      } else if (!isNearer) continue;

      const { center, info } = describeSegment(segment);
      curveCpInfos.push(info);
      if (center && pointDistance(center, point) < tolerance) {
        Object.assign(centerInfo, { position: center, curveIdx, displayId: display.id });
      }
    }
    if (!(minDistInfo.dist < bestDistance) || !minDistInfo.points.length) continue;
    bestDistance = minDistInfo.dist;
    Object.assign(out, minDistInfo.pointInLine);
    const hitCenterPoint = !!centerInfo.position && centerInfo.curveIdx === minDistInfo.curveIdx;
    best = {
      ...hitDisplayInfo,
      points: [minDistInfo.points],
      curveIdx: minDistInfo.curveIdx,
      displayId: display.id,
      hitCenterPoint,
      hitCenterPointP: hitCenterPoint ? centerInfo.position : null,
      curveCpInfos,
    };
  }
  return best && [best];
}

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
