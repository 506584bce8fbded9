import { clearAlike, floodClear } from '@/canvas/model/bitmap/kernels';
import type { PointLike } from '@/geometry/point';
import { BaseCanvas } from './base-canvas';

const ERASER_HARDNESS = 0.95;

/** Parts go by their colour, or below the eraser. */
export class ManualCanvas extends BaseCanvas {
  /** Takes away what has the colour of a point: around it, or everywhere. */
  magicWand({ x, y }: PointLike, tolerance: number, isContinuous: boolean): void {
    const { width, height } = this.mask;
    const [column, row] = [Math.floor(x), Math.floor(y)];
    if (column < 0 || row < 0 || column >= width || row >= height) return;
    const { data } = this.previewCanvas.getContext('2d')!.getImageData(0, 0, width, height);
    const before = data.slice();
    if (isContinuous) floodClear(data, width, height, column, row, tolerance);
    else clearAlike(data, row * width + column, tolerance);
    const mask = this.maskData;
    for (let i = 3; i < data.length; i += 4) if (before[i] && !data[i]) mask.data[i] = 0;
    this.maskContext.putImageData(mask, 0, 0);
    this.reDraw();
    this.commit();
  }

  /** Rubs out along a line. The step ends with `commit`. */
  normalErase(size: number, from: PointLike, to: PointLike): void {
    this.brushMask({ mode: 'erase', size, hardness: ERASER_HARDNESS }, from, to);
  }
}
