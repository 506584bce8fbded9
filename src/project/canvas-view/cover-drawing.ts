import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { meetCover, uncoverDrawing, type Cover } from '@/canvas/q-canvas/uncover';
import { QCanvasManager } from '../canvases/registry';

let cover: Cover = { left: 0, top: 0 };

const originOf = (canvas: QCanvas | undefined) => {
  const box = canvas?.app.view?.getBoundingClientRect();
  return box && { x: box.left, y: box.top };
};

/** A canvas of the project has come into the page, and isn't fitted into it yet. */
export function showBelowCover(canvas: QCanvas): void {
  const origin = originOf(canvas);
  if (origin) meetCover(canvas, cover, origin);
}

/** Whoever opens something around or over the drawing tells what it covers from now on. */
export function coverDrawing(change: Partial<Cover>): void {
  const former = cover;
  cover = { ...former, ...change };
  const { canvas } = QCanvasManager;
  const origin = originOf(canvas);
  if (canvas && origin) uncoverDrawing(canvas, cover, former, origin);
}
