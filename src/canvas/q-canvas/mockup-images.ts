import { createSurface } from '../model/surface';

/** An image matrix of the image-processing library, four bytes a pixel. */
export interface ImageMatrix {
  cols: number;
  rows: number;
  data: ArrayLike<number>;
}

export function matToCanvas({ cols, rows, data }: ImageMatrix): HTMLCanvasElement {
  const canvas = createSurface(cols, rows);
  canvas.getContext('2d')!.putImageData(new ImageData(new Uint8ClampedArray(data), cols, rows), 0, 0);
  return canvas;
}

export function createBlankCanvas({ width, height }: { width: number; height: number }): HTMLCanvasElement {
  return createSurface(width, height);
}

/** The picture in the middle of a square, as large as it fits. */
export function fitIntoSquareCanvas(
  source: HTMLCanvasElement,
  side = Math.max(source.width, source.height),
): HTMLCanvasElement {
  const canvas = createSurface(side, side);
  const scale = side / Math.max(source.width, source.height);
  const [width, height] = [source.width * scale, source.height * scale];
  canvas.getContext('2d')!.drawImage(source, (side - width) / 2, (side - height) / 2, width, height);
  return canvas;
}
