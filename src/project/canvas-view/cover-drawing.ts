import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { meetCover, uncoverDrawing, type Cover } from '@/canvas/q-canvas/uncover';
import { QCanvasManager } from '../canvases/registry';

let cover: Cover = { left: 0, top: 0 };

const originOf = ({ app: { view } }: QCanvas) => {
  if (!view?.isConnected) return undefined;
  const { left, top } = view.getBoundingClientRect();
  return { x: left, y: top };
};

/** A canvas of the project has come into the page. */
export function showBelowCover(canvas: QCanvas): void {
  const origin = originOf(canvas);
  if (origin) meetCover(canvas, cover, origin);
}

/** Whoever opens something around or over the drawing tells what it covers from now on: also of canvases behind it. */
export function coverDrawing(change: Partial<Cover>): void {
  const former = cover;
  cover = { ...former, ...change };
  for (const canvas of QCanvasManager.canvasList.values()) {
    const origin = originOf(canvas);
    if (origin) uncoverDrawing(canvas, cover, former, origin);
  }
}
