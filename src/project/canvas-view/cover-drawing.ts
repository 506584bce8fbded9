import type { Cover } from '@/canvas/q-canvas/uncover';
import { uncoverDrawing } from '@/canvas/q-canvas/uncover';
import { QCanvasManager } from '../canvases/registry';

let cover: Cover = { left: 0, top: 0 };

/** Whoever opens something around or over the drawing tells what it covers from now on. */
export function coverDrawing(change: Partial<Cover>): void {
  const former = cover;
  cover = { ...former, ...change };
  const { canvas } = QCanvasManager;
  const box = canvas?.app.view?.getBoundingClientRect();
  if (canvas && box) uncoverDrawing(canvas, cover, former, { x: box.left, y: box.top });
}
