/*
 * Edits the pixels of one canvas in place: it crops them to a quadrilateral, rubs out strokes or
 * clears an area by flood fill. setOptions must come first, with the context of that same canvas,
 * since the other methods read both.
 */
import type { PointLike } from '@/geometry/point';
import { floodClear } from '../model/bitmap/kernels';

export interface EraseStroke {
  /** Width of the stroke in pixels. */
  radius: number;
  /** Along a curve through `controlPoint`; else a dot at the beginning. */
  isCurveTo?: boolean;
  beginPoint: PointLike;
  controlPoint?: PointLike;
  endPoint?: PointLike;
}

export interface ClipCorners {
  minLocalPoint: PointLike;
  rtLocalPoint: PointLike;
  maxLocalPoint: PointLike;
  lbLocalPoint: PointLike;
}

/** Crops and erases the pixels of a drawing surface; points are in its pixels. */
export class BitmapBrushTools {
  #canvas!: HTMLCanvasElement;
  #context!: CanvasRenderingContext2D;

  setOptions({ canvas, ctx }: { canvas: HTMLCanvasElement; ctx: CanvasRenderingContext2D }): void {
    this.#canvas = canvas;
    this.#context = ctx;
  }

  /** Keeps what lies inside a quadrilateral, in a surface of the size between its first and third corner. */
  clip({
    minLocalPoint: min,
    rtLocalPoint: rightTop,
    maxLocalPoint: max,
    lbLocalPoint: leftBottom,
  }: ClipCorners): void {
    const surface = this.#canvas;
    // Giving the surface a new size wipes its pixels, so the clipped picture is first drawn on a
    // second canvas.
    const scratch = surface.ownerDocument.createElement('canvas');
    scratch.width = Math.max(1, surface.width);
    scratch.height = Math.max(1, surface.height);
    const context = scratch.getContext('2d')!;
    context.beginPath();
    // The order goes around the outline. The corners min and max lie opposite each other, so
    // joining them directly would make the sides cross.
    for (const { x, y } of [min, leftBottom, max, rightTop]) context.lineTo(x, y);
    context.closePath();
    context.clip();
    context.drawImage(surface, 0, 0);

    const width = Math.floor(max.x - min.x);
    const height = Math.floor(max.y - min.y);
    // Corners less than a pixel apart, or in reverse order, leave a surface of one pixel. From
    // 10.5 to 60 the width is floor(49.5) = 49.
    const empty = width < 1 || height < 1;
    surface.width = empty ? 1 : width;
    surface.height = empty ? 1 : height;
    const { width: w, height: h } = surface;
    this.#context.clearRect(0, 0, w, h);
    this.#context.drawImage(scratch, Math.floor(min.x), Math.floor(min.y), w, h, 0, 0, w, h);
  }

  erasing({ radius, isCurveTo, beginPoint, controlPoint = beginPoint, endPoint = beginPoint }: EraseStroke): void {
    const context = this.#context;
    // In this mode a stroke takes away what lies beneath it. Unless the mode is set back at the
    // end, later drawing would erase too.
    context.globalCompositeOperation = 'destination-out';
    context.lineJoin = context.lineCap = 'round';
    context.lineWidth = radius;
    context.beginPath();
    context.moveTo(beginPoint.x, beginPoint.y);
    // A line without length paints nothing, even with round caps, so the dot ends 0.01 pixels away
    // from its beginning.
    if (isCurveTo) context.quadraticCurveTo(controlPoint.x, controlPoint.y, endPoint.x, endPoint.y);
    else context.lineTo(beginPoint.x + 0.01, beginPoint.y + 0.01);
    context.stroke();
    context.globalCompositeOperation = 'source-over';
  }

  magicSelect(point: PointLike, tolerance: number): void {
    const { width, height } = this.#canvas;
    const pixels = this.#context.getImageData(0, 0, width, height);
    // The fill works on the copy that getImageData made; the canvas changes when the copy is put
    // back.
    floodClear(pixels.data, width, height, Math.round(point.x), Math.round(point.y), tolerance);
    this.#context.putImageData(pixels, 0, 0);
  }
}
