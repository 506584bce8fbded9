import { createSurface } from '../model/surface';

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
