import { arcEndpointToCenter } from '@/geometry/arc';
import { Matrix } from '@/geometry/matrix';
import { PathData } from '@/geometry/path-data';
import { Rectangle, type RectangleLike } from '@/geometry/rectangle';
import { transformRect } from '@/geometry/points-and-rects';
import { createSurface, getImageSize } from './surface';

type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** Replays path text on a drawing context. */
export function drawPathDataToContext(context: Context, pathString: string): void {
  let [x, y, startX, startY] = [0, 0, 0, 0];
  for (const { type, values: v } of new PathData({ unArc: false }).addString(pathString.trim()).commands) {
    if (Number.isNaN(x) || Number.isNaN(y)) throw new Error('Data corruption');
    if (type === 'M') context.moveTo(v[0], v[1]);
    else if (type === 'L') context.lineTo(v[0], v[1]);
    else if (type === 'Q') context.quadraticCurveTo(v[0], v[1], v[2], v[3]);
    else if (type === 'C') context.bezierCurveTo(v[0], v[1], v[2], v[3], v[4], v[5]);
    else if (type === 'A')
      drawSvgArcToContext(context, x, y, v[5], v[6], v[0], v[1], (v[2] * Math.PI) / 180, !v[4], !!v[3]);
    else context.closePath();
    [x, y] = type === 'Z' ? [startX, startY] : v.slice(-2);
    if (type === 'M') [startX, startY] = [x, y];
  }
}

/** An arc between two points, as SVG gives it; the rotation is in radians. */
function drawSvgArcToContext(
  context: Context,
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  rx: number,
  ry: number,
  rotation = 0,
  anticlockwise = false,
  largeArc = false,
): void {
  if (!rx || !ry) {
    context.lineTo(x2, y2);
    return;
  }
  const arc = arcEndpointToCenter(x1, y1, x2, y2, Math.abs(rx), Math.abs(ry), rotation, anticlockwise, largeArc);
  context.ellipse(arc.cx, arc.cy, arc.rx, arc.ry, rotation, arc.startAngle, arc.endAngle, anticlockwise);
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
  const { x, y, width, height } = transformRect(box, new Matrix().rotate(imgRotation));
  // A hair's breadth of rounding error must not cost another column.
  const canvas = createSurface(Math.ceil(width - 1e-6), Math.ceil(height - 1e-6));
  const context = canvas.getContext('2d')!;
  context.translate(-x, -y);
  context.rotate(imgRotation);
  context.beginPath();
  drawPathDataToContext(context, path);
  if (mode === 'clip') context.clip(fillRule);
  else {
    context.strokeStyle = context.fillStyle = 'rgba(0, 0, 0, 1)';
    context.stroke();
    context.fill(fillRule);
    context.globalCompositeOperation = 'source-in';
  }
  context.drawImage(image, 0, 0);
  return canvas;
}
