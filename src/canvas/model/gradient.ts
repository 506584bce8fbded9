import { Matrix, type MatrixLike } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import type { RectangleLike } from '@/geometry/rectangle';
import { getObjBoundAngleFromGlobalAngle } from '@/geometry/numbers';
import { GradientType } from '../enums';
import { Picture } from '../scene';
import { POINT_TO_MM } from './display-style';
import { previewCanvasInConsole } from './preview';
import type { DisplayStyle, GradientRecord, GradientStop } from './record';
import { createSurface, isSurface } from './surface';

export interface GradientTexture {
  texture: Picture;
  /** From the element's coordinates to pixels of the texture. */
  matrix: Matrix;
}

/** Long, thin boxes would ask for surfaces that no device offers. */
const LARGEST_SIDE = 4096;

/** Texture pixels per millimetre. */
export function getGradientResolution(width: number, height: number, extra = 0): number {
  const w = width + extra;
  const h = height + extra;
  let factor = 1;
  if (w > 1024 || h > 1024) factor = 0.1 * Math.min(1024 / w, 1024 / h);
  else if (w < 128 || h < 128) factor = 2 * Math.max(128 / w, 128 / h);
  return Math.min(factor, LARGEST_SIDE / Math.max(w, h));
}

/** How far a stroke may reach beyond the outline, mitres included. */
function getStrokeMargin(stroke: DisplayStyle['stroke']): number {
  return (stroke?.width ?? 1) * (stroke?.miterLimit ?? 4) * POINT_TO_MM * (stroke?.alignment ?? 0.5);
}

/** Both ends of the axis of a linear gradient, from the box's top-left corner. */
export function getLinearGradientAxis(gradient: GradientRecord, width: number, height: number): [PointLike, PointLike] {
  const { angle = 0, length = 1, cx = 0.5, cy = 0.5 } = gradient;
  const theta = (getObjBoundAngleFromGlobalAngle(angle, width / height) * Math.PI) / 180;
  const half = (length * Math.hypot(Math.cos(theta) * width, Math.sin(theta) * height)) / 2;
  const [dx, dy] = [Math.cos(theta) * half, Math.sin(theta) * half];
  return [
    { x: cx * width - dx, y: cy * height - dy },
    { x: cx * width + dx, y: cy * height + dy },
  ];
}

/** From the unit circle, in which a radial gradient is painted, to pixels. */
function getRadialGradientMatrix(
  gradient: GradientRecord,
  factor: number,
  width: number,
  height: number,
  margin = 0,
): Matrix {
  const { angle = 0, cx = 0.5, cy = 0.5, r = 0.5, ry = 0.5 } = gradient;
  const [w, h] = [width * factor, height * factor];
  return new Matrix()
    .scale(w, h)
    .translate(-w / 2, -h / 2)
    .scale(r / 0.5, ry / 0.5)
    .rotate((angle * Math.PI) / 180)
    .translate(w / 2 + (margin / 2) * factor + (cx - 0.5) * w, h / 2 + (margin / 2) * factor + (cy - 0.5) * h);
}

export function getStopColor({ color, alpha }: GradientStop): string {
  const hex = (value: number, digits: number) => value.toString(16).padStart(digits, '0');
  return `#${hex(color, 6)}${hex(Math.round(Math.min(1, Math.max(0, alpha)) * 255), 2)}`;
}

/** Stops that nearly coincide are drawn a few pixels apart: the edge between them stays smooth. */
export function spreadStops(stops: readonly GradientStop[], surfaceSize: number): { offset: number; color: string }[] {
  const gap = 5 / surfaceSize;
  const sorted = [...stops].sort((one, other) => one.offset - other.offset);
  return sorted.map((stop, i) => {
    const next = sorted[i + 1];
    const close = next && next.offset - stop.offset < gap;
    return { offset: close ? Math.max(next.offset - gap, 0) : stop.offset, color: getStopColor(stop) };
  });
}

type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

interface Plan {
  width: number;
  height: number;
  paint(context: Context): void;
  matrix: Matrix;
}

function planGradient(gradient: GradientRecord, box: RectangleLike, margin: number, isStroke: boolean): Plan {
  const { width: w, height: h } = box;
  const k = getGradientResolution(w, h, margin);
  const isRadial = gradient.type === GradientType.RADIAL;
  // The surface of a linear fill is a pixel larger, so that its last column and row are fully covered.
  const spare = isRadial || isStroke ? 0 : 1;
  const width = Math.max(1, Math.ceil((w + margin) * k) + spare);
  const height = Math.max(1, Math.ceil((h + margin) * k) + spare);
  const paint = (context: Context) => {
    if (isRadial) {
      const fill = context.createRadialGradient(0.5, 0.5, 0, 0.5, 0.5, 0.5);
      for (const { offset, color } of spreadStops(gradient.stops, Math.max(width, height)))
        fill.addColorStop(clamp(offset), color);
      const { a, b, c, d, tx, ty } = getRadialGradientMatrix(gradient, k, w, h, margin);
      context.fillStyle = fill;
      context.setTransform(a, b, c, d, tx, ty);
      context.fillRect(-width, -height, 2 * width, 2 * height);
      return;
    }
    const [start, end] = getLinearGradientAxis(gradient, w || Number.EPSILON, h || Number.EPSILON);
    const at = (value: number) => (value + margin / 2) * k;
    const fill = context.createLinearGradient(at(start.x), at(start.y), at(end.x), at(end.y));
    for (const stop of gradient.stops) fill.addColorStop(clamp(stop.offset), getStopColor(stop));
    context.fillStyle = fill;
    if (!isStroke && w && h) context.scale(width / (w * k), height / (h * k));
    context.fillRect(0, 0, width, height);
  };
  const shiftX = isStroke ? margin / 2 : (width / k - w) / 2;
  const shiftY = isStroke ? margin / 2 : (height / k - h) / 2;
  return { width, height, paint, matrix: new Matrix().translate(shiftX - box.x, shiftY - box.y).scale(k, k) };
}

const clamp = (offset: number) => Math.min(1, Math.max(0, offset));

function paintGradient(
  gradient: GradientRecord | undefined,
  box: RectangleLike,
  margin: number,
  isStroke: boolean,
  extra: MatrixLike | null | undefined,
  texture: Picture,
): GradientTexture | undefined {
  const surface = texture.resource;
  if (!gradient || !isSurface(surface) || !(box.width || box.height)) return undefined;
  const { width, height, paint, matrix } = planGradient(gradient, box, margin, isStroke);
  // New sides also clear the surface and reset its drawing state.
  surface.width = width;
  surface.height = height;
  const context = surface.getContext('2d') as Context | null;
  if (!context) return undefined;
  paint(context);
  if (globalThis.localStorage?.getItem('debugGradient') === 'true') {
    const kind = gradient.type === GradientType.RADIAL ? 'Radial' : 'Linear';
    console.log(`canvas ${kind.toLowerCase()} gradient data`, gradient, box);
    if ('toBlob' in surface) previewCanvasInConsole(surface, `${isStroke ? 'Stroke' : 'Fill'} ${kind} Gradient`);
  }
  texture.update(surface, width, height);
  if (extra) matrix.append(extra);
  return { texture, matrix };
}

export function paintFillGradient(
  style: DisplayStyle | undefined,
  box: RectangleLike,
  extra: MatrixLike | null | undefined,
  texture: Picture,
): GradientTexture | undefined {
  return paintGradient(style?.fill?.gradient, box, 0, false, extra, texture);
}

export function paintStrokeGradient(
  style: DisplayStyle | undefined,
  box: RectangleLike,
  extra: MatrixLike | null | undefined,
  texture: Picture,
): GradientTexture | undefined {
  return paintGradient(style?.stroke?.gradient, box, getStrokeMargin(style?.stroke), true, extra, texture);
}

export function newGradientTexture(): Picture {
  const surface = createSurface();
  return new Picture(surface, surface.width, surface.height);
}

/** An element whose gradient can't be painted is drawn without it. */
export function paintOrLog(paint: () => GradientTexture | undefined): GradientTexture | undefined {
  try {
    return paint();
  } catch (error) {
    console.error('The gradient could not be painted:', error);
    return undefined;
  }
}
