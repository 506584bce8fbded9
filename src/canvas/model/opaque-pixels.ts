import { Bounds } from '@/geometry/bounds';
import type { Matrix } from '@/geometry/matrix';
import type { Rectangle } from '@/geometry/rectangle';

/** The box of all pixels that aren't fully transparent, by their top-left corners. */
export function getOpaquePixelBounds(
  imageData: Pick<ImageData, 'data' | 'width' | 'height'> | null | undefined,
  matrix?: Matrix,
): Rectangle {
  const bounds = new Bounds();
  if (!imageData) return bounds.getRectangle();
  const { data, width, height } = imageData;
  for (let y = 0; y < height; y++) {
    // The outermost pixels of a row bound all others, whatever the matrix.
    let left = 0;
    while (left < width && !data[(y * width + left) * 4 + 3]) left++;
    if (left === width) continue;
    let right = width - 1;
    while (!data[(y * width + right) * 4 + 3]) right--;
    bounds.addPoint({ x: left, y }, matrix);
    bounds.addPoint({ x: right, y }, matrix);
  }
  return bounds.getRectangle();
}

export interface FillOptions {
  canvas: HTMLCanvasElement;
  bgStyle?: string | CanvasGradient | CanvasPattern;
  style?: string | CanvasGradient | CanvasPattern;
}

/** Gives everything painted one colour, at its coverage, and another one to what is behind it. */
export function fillOpaquePixels({ canvas, bgStyle = 'white', style = 'black' }: FillOptions): {
  canvas: HTMLCanvasElement;
} {
  const context = canvas.getContext('2d');
  if (!context) return { canvas };
  context.save();
  context.resetTransform();
  for (const [operation, fill] of [
    ['source-in', style],
    ['destination-over', bgStyle],
  ] as const) {
    context.globalCompositeOperation = operation;
    context.fillStyle = fill;
    context.fillRect(0, 0, canvas.width, canvas.height);
  }
  context.restore();
  return { canvas };
}
