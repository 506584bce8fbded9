import { Bounds } from '@/geometry/bounds';
import { Matrix } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import type { Rectangle } from '@/geometry/rectangle';
import { addRectToBounds } from '@/geometry/points-and-rects';
import type { SceneNode } from '../scene';
import type { CanvasElement } from './element';
import { getVisualBounds } from './masked-picture';

export interface ObjectBoundsOptions {
  /** Accepted; transforms are always up to date. */
  skipUpdate?: boolean;
  withStroke?: boolean;
  /** The bounds are given in this node's coordinates, else in the world's. */
  relativeObj?: SceneNode | null;
}

/** The box around elements; empty when none of them has an extent. */
export function calcObjsBounds(
  displays: Iterable<CanvasElement>,
  { withStroke = false, relativeObj }: ObjectBoundsOptions = {},
): Bounds {
  const bounds = new Bounds();
  const toRelative = relativeObj && Matrix.from(relativeObj.worldTransform).invert();
  for (const display of displays) {
    if (display.destroyed) continue;
    const box = withStroke ? display.getStrokeBounds() : getVisualBounds(display);
    if (box.width || box.height) addRectToBounds(bounds, box, toRelative);
  }
  return bounds;
}

interface ElementCanvas {
  viewport: SceneNode;
  getViewportDisplayObjects(query?: unknown): CanvasElement[];
}

export interface GroupRectOptions {
  query?: string | string[];
  /** Lower rectangles grow to this height. */
  minSize?: number;
  offset?: Partial<PointLike>;
  /** One rectangle for each group instead of each element. */
  useGroupBounds?: boolean;
}

/** The boxes of a canvas's groups, strokes included, in the viewport's coordinates. */
export function getDisplayGroupRects(
  canvas: ElementCanvas,
  { query = 'all', minSize = 2, offset, useGroupBounds = true }: GroupRectOptions = {},
): Rectangle[] {
  const groups = new Map<unknown, CanvasElement[]>();
  for (const display of canvas.getViewportDisplayObjects(query)) {
    const key = useGroupBounds ? display.groupTag : display;
    const group = groups.get(key);
    if (group) group.push(display);
    else groups.set(key, [display]);
  }
  return [...groups.values()].map(group => {
    const rect = calcObjsBounds(group, { withStroke: true, relativeObj: canvas.viewport }).getRectangle();
    rect.x += offset?.x ?? 0;
    rect.y += offset?.y ?? 0;
    if (rect.height < minSize) {
      rect.y -= (minSize - rect.height) / 2;
      rect.height = minSize;
    }
    return rect;
  });
}
