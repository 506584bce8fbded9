import { QCanvasManager } from '@/project/canvases/registry';

const GAP = 16;

/** Where a panel lies beside the selected elements, if there is room; else at its usual place. On the page, in pixels. */
export function placeBesideSelection(usual: number, width: number): number {
  const { canvas } = QCanvasManager;
  const view = canvas?.app.view?.getBoundingClientRect();
  if (!view || !canvas?.selected.length) return usual;
  const boxes = canvas.selected.map(element => element.getBounds());
  const left = view.left + Math.min(...boxes.map(({ x }) => x));
  const right = view.left + Math.max(...boxes.map(({ x, width }) => x + width));
  if (right <= usual || left >= usual + width) return usual;
  if (right + GAP + width <= view.right) return right + GAP;
  return left - GAP - width >= view.left ? left - GAP - width : usual;
}
