/*
 * Measures items as upright screen boxes and describes the work area as one more target to compare
 * with. The item boxes are in screen pixels, while the work area's box and lines start at 0 in the
 * viewport's own units, so they need no conversion.
 */
import { Rectangle } from '@/geometry/rectangle';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneElement } from '../../contracts';
import { calculateGroupOrientedBounds } from '../transformer/measure';
import type { CanvasViewport } from '../view/canvas-viewport';
import { RulerGuideLine } from '../view/ruler-guide-line';

/** What moves and what it is compared with: elements, nodes of a path, ruler guides. */
export type SnapItem = SceneElement | RulerGuideLine;

/** Something that lies still, with its places on both axes that count. */
export interface SnapTarget {
  box: Rectangle;
  x: readonly number[];
  y: readonly number[];
}

/** The upright box on the screen. */
export function calcDisplayBounds(items: readonly SnapItem[]): Rectangle {
  const isElement = (item: SnapItem): item is SceneElement =>
    !(item instanceof RulerGuideLine) && item.type !== DISPLAY_TYPE.ANCHOR_POINT;
  // Plain elements are measured together; one guide or node among them means measuring each item
  // by itself and joining the boxes.
  if (items.length && items.every(isElement)) return calculateGroupOrientedBounds(items, 0).innerBounds;
  const boxes = items.map(item => {
    if (item instanceof RulerGuideLine) return item.getRealBounds();
    if (isElement(item)) return calculateGroupOrientedBounds([item], 0).innerBounds;
    const { tx, ty } = (item as SceneElement).worldTransform;
    return new Rectangle(tx, ty, 0, 0);
  });
  // An empty list ends here with an empty rectangle.
  return boxes.slice(1).reduce((all, box) => all.enlarge(box), boxes[0] ?? new Rectangle());
}

export function workAreaOf({ worldWidth, worldHeight, worldPadding }: CanvasViewport): SnapTarget {
  // A size of 300 with 20 before and nothing after gives 0, 150, 300 and 20.
  const lines = (size: number, before: number, after: number) => [
    0,
    size / 2,
    size,
    ...(before ? [before] : []),
    ...(after ? [size - after] : []),
  ];
  return {
    box: new Rectangle(0, 0, worldWidth, worldHeight),
    x: lines(worldWidth, worldPadding.left, worldPadding.right),
    y: lines(worldHeight, worldPadding.top, worldPadding.bottom),
  };
}
