import type { QCanvas } from '@/canvas/q-canvas/q-canvas';

/** Pixels. */
const GAP = 16;

/** The panel's left edge: below the middle of its button, unless that hides what it works on and there is room beside. */
export function findLeft(canvas: QCanvas | undefined, middle: number, width: number): number {
  const left = middle - width / 2;
  const view = canvas?.app.view?.getBoundingClientRect();
  if (!view || !canvas?.selected.length) return left;
  const box = canvas.getDisplaysBounds(canvas.selected);
  const [from, to] = [box.x, box.x + box.width].map(x => view.left + canvas.viewport.toGlobal({ x, y: 0 }).x);
  if (left + width <= from! || left >= to!) return left;
  const places = [from! - GAP - width, to! + GAP].filter(place => place >= 0 && place + width <= innerWidth);
  return places.sort((one, other) => Math.abs(one - left) - Math.abs(other - left))[0] ?? left;
}
