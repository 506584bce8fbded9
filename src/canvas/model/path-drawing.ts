/*
 * Parses path text and replays it on a canvas context, and uses such a path as a mask for an
 * image. The mask is laid down in the same turned coordinate system as the image, so both must be
 * drawn under one transform.
 */
import { centerOfArc } from '@/geometry/arc';
import { Matrix } from '@/geometry/matrix';
import { PathData } from '@/geometry/path-data';
import { Rectangle, type RectangleLike } from '@/geometry/rectangle';
import { transformRect } from '@/geometry/points-and-rects';
import { createSurface, getImageSize } from './surface';

type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** Replays path text on a drawing context. */
export function drawPathDataToContext(context: Context, pathString: string): void {
  // The current point is tracked here because a context doesn't reveal it, and an arc in path text
  // is defined by where it starts.
  let [x, y, startX, startY] = [0, 0, 0, 0];
  for (const { type, values: v } of new PathData({ unArc: false }).addString(pathString.trim()).commands) {
    // Looks at where the previous command ended, before the next one is issued.
    if (Number.isNaN(x) || Number.isNaN(y)) throw new Error('Data corruption');
    if (type === 'M') context.moveTo(v[0], v[1]);
    else if (type === 'L') context.lineTo(v[0], v[1]);
    else if (type === 'Q') context.quadraticCurveTo(v[0], v[1], v[2], v[3]);
    else if (type === 'C') context.bezierCurveTo(v[0], v[1], v[2], v[3], v[4], v[5]);
    else if (type === 'A') drawSvgArcToContext(context, v, [x, y]);
    else context.closePath();
    // Z carries no coordinates and returns to the start of its contour; for the others the last
    // two values are the end point.
    [x, y] = type === 'Z' ? [startX, startY] : v.slice(-2);
    if (type === 'M') [startX, startY] = [x, y];
  }
}

/** An arc as path text gives it. */
function drawSvgArcToContext(context: Context, values: readonly number[], from: readonly number[]): void {
  // SVG draws an arc with a zero radius as a straight line to its end.
  if (!values[0] || !values[1]) {
    context.lineTo(values[5], values[6]);
    return;
  }
  const { cx, cy, rx, ry, xAxisRotation, startAngle, endAngle, anticlockwise } = centerOfArc(values, from);
  context.ellipse(cx, cy, rx, ry, xAxisRotation, startAngle, endAngle, anticlockwise);
}

export interface ComposeOptions {
  /** Radians. */
  imgRotation?: number;
  /** "composition" also keeps what lies under the path's line. */
  mode?: 'composition' | 'clip';
  imgLocalBounds?: RectangleLike;
  fillRule?: CanvasFillRule;
}

/** Cuts an image to a path, on a surface as large as the turned image. */
export function composeImageWithPath(
  image: CanvasImageSource,
  path: string,
  { imgRotation = 0, mode = 'composition', imgLocalBounds, fillRule }: ComposeOptions = {},
): HTMLCanvasElement {
  const box = new Rectangle().copyFrom(imgLocalBounds ?? { x: 0, y: 0, ...getImageSize(image) });
  // The box around the turned image: 100 by 50 at a quarter turn spans x from -50 to 0 and y from
  // 0 to 100, so the surface is 50 by 100.
  const { x, y, width, height } = transformRect(box, new Matrix().rotate(imgRotation));
  // A hair's breadth of rounding error must not cost another column.
  const canvas = createSurface(Math.ceil(width - 1e-6), Math.ceil(height - 1e-6));
  const context = canvas.getContext('2d')!;
  // Brings the corner of that box to the surface's origin. It comes before the rotation so that
  // the shift is measured in surface pixels.
  context.translate(-x, -y);
  context.rotate(imgRotation);
  context.beginPath();
  drawPathDataToContext(context, path);
  if (mode === 'clip') context.clip(fillRule);
  else {
    // Must be opaque: 'source-in' multiplies the image by the alpha painted here, while the colour
    // itself is lost.
    context.strokeStyle = context.fillStyle = 'rgba(0, 0, 0, 1)';
    context.stroke();
    context.fill(fillRule);
    context.globalCompositeOperation = 'source-in';
  }
  context.drawImage(image, 0, 0);
  return canvas;
}
