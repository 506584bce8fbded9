import type { PointLike } from '@/geometry/point';
import {
  distanceToRect,
  NO_HIT_DISTANCE,
  pointInOrOnPolygon,
  pointInPolygon,
  polylinePartsInRect,
  rectsOverlap,
  segmentTouchesRect,
} from '@/geometry/polylines';
import { Rectangle } from '@/geometry/rectangle';
import { rectCorners } from '@/geometry/points-and-rects';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { GraphicsNode, type HitArea, type SceneNode } from '../scene';
import type { CanvasElement } from './element';
import { getFlatContours } from './flat-outline';
import { PolygonArea } from './polygon-area';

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

export const zoomOf = (container?: SceneNode | null) => Math.abs(container?.scale.x ?? 1) || 1;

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
export function isNearBounds(element: SceneNode, distance: number, { x, y }: PointLike): boolean {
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
