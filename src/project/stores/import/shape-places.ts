import type { SceneElement } from '@/canvas/contracts';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { DEFAULT_IMPORT_DISPLAY_X, DEFAULT_IMPORT_DISPLAY_Y } from '../../editor-constants';

/** Millimetres between two shapes, and from the left edge. */
const GAP = 5;

/** Ids of the elements of each shape that the library has brought. */
const shapes = new WeakMap<QCanvas, string[][]>();

/** The first shape goes to the top, the next beside the last one, and at the edge a new row begins. */
export function placeNextShape(canvas: QCanvas, elements: readonly SceneElement[]) {
  const { worldPadding, worldContentWidth, worldContentHeight } = canvas.viewport;
  const before = (shapes.get(canvas) ?? []).filter(ids => canvas.getElementById(ids[0]));
  shapes.set(canvas, [...before, elements.map(({ id }) => id)]);
  const boxes = before.map(ids => canvas.getDisplaysBounds(canvas.getViewportDisplayObjects(ids)));
  const last = boxes.at(-1);
  if (!last) return { offsetX: DEFAULT_IMPORT_DISPLAY_X, offsetY: DEFAULT_IMPORT_DISPLAY_Y };

  const { width, height } = canvas.getDisplaysBounds(elements);
  const place = { offsetX: last.x + last.width + GAP - worldPadding.left, offsetY: last.y - worldPadding.top };
  if (place.offsetX + width > worldContentWidth) {
    const row = boxes.filter(({ y, height: own }) => y < last.y + last.height && y + own > last.y);
    const bottom = Math.max(...row.map(box => box.y + box.height));
    Object.assign(place, { offsetX: GAP, offsetY: bottom + GAP - worldPadding.top });
  }
  place.offsetY = Math.max(0, Math.min(place.offsetY, worldContentHeight - height));
  return place;
}
