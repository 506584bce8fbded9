import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { collision } from '../../layers';

/** Ids of the elements that reach over the edge. */
export async function findOverflowing(canvas: QCanvas): Promise<Set<string>> {
  const { worldWidth: width, worldHeight: height } = canvas.viewport;
  const data = await canvas.getCanvasData({
    imageData: false,
    path: false,
    vectorScaleNum: 1,
    excludeOutSide: false,
  });
  const area = { x: 0, y: 0, width, height };
  return new Set(data.filter(item => !collision(item, area)).map(({ id }) => id!));
}

/** The copies came without a step of their own: undo must not know them any more. */
export function dropCopies(canvas: QCanvas, ids: string[]): void {
  canvas.removeElements(ids);
  canvas.recordOperationLog([], { needRecord: false });
}
