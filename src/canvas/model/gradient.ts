/*
 * Paints gradients on a canvas surface and returns the texture together with the matrix that
 * places it on an element. Fill and stroke have entry points of their own, which differ in
 * gradient, box margin and stroke flag and then share one routine. That routine sizes the surface,
 * paints it, refreshes the texture and derives the matrix. Painter and matrix must work from the
 * same sheet, or the gradient would shift against the shape.
 */
import { Matrix, type MatrixLike } from '@/geometry/matrix';
import type { RectangleLike } from '@/geometry/rectangle';
import { GradientType } from '../enums';
import { Picture } from '../scene';
import { POINT_TO_MM } from './display-style';
import {
  getGradientResolution,
  getLinearGradientAxis,
  getRadialGradientMatrix,
  getStopColor,
  spreadStops,
} from './gradient-geometry';
import { previewCanvasInConsole } from './preview';
import type { DisplayStyle, GradientRecord } from './record';
import { createSurface, isSurface } from './surface';

/**
 * `texture` is the one passed in, repainted. A later painting on it replaces pixels and size, so
 * an earlier matrix may no longer fit.
 */
export interface GradientTexture {
  texture: Picture;
  /** From the element's coordinates to pixels of the texture. */
  matrix: Matrix;
}

type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** What a gradient is painted on. */
interface Ground {
  box: RectangleLike;
  /** By how much its surface is larger than the box, for a stroke that reaches beyond it. */
  margin: number;
  isStroke: boolean;
}

/** A surface for a gradient: its size in pixels, and how many of them a millimetre has. */
interface Sheet {
  width: number;
  height: number;
  resolution: number;
}

/**
 * A record of another type, or with none, is painted as linear.
 */
const isRadial = ({ type }: GradientRecord) => type === GradientType.RADIAL;
const clamp = (offset: number) => Math.min(1, Math.max(0, offset));

function chooseSheet(gradient: GradientRecord, { box, margin, isStroke }: Ground): Sheet {
  const resolution = getGradientResolution(box.width, box.height, margin);
  // The surface of a linear fill is a pixel larger, so that its last column and row are fully covered.
  const spare = isRadial(gradient) || isStroke ? 0 : 1;
  // Rounding up keeps the edge from being cut, and the minimum of 1 keeps a flat box paintable. A
  // linear fill of 500 × 500 has resolution 1 and gets 501 × 501 pixels.
  const sideOf = (length: number) => Math.max(1, Math.ceil((length + margin) * resolution) + spare);
  return { width: sideOf(box.width), height: sideOf(box.height), resolution };
}

/** From the element's coordinates to pixels. */
function matrixOf({ box, margin, isStroke }: Ground, { width, height, resolution }: Sheet): Matrix {
  // A fill is centred on its sheet: 501 pixels for 500 mm at resolution 1 put it half a pixel in.
  // A stroke starts half the margin in, as both painters assume.
  const x = isStroke ? margin / 2 : (width / resolution - box.width) / 2;
  const y = isStroke ? margin / 2 : (height / resolution - box.height) / 2;
  return new Matrix().translate(x - box.x, y - box.y).scale(resolution, resolution);
}

function paintRadial(context: Context, gradient: GradientRecord, { box, margin }: Ground, sheet: Sheet): void {
  const { width, height, resolution } = sheet;
  const fill = context.createRadialGradient(0.5, 0.5, 0, 0.5, 0.5, 0.5);
  // `addColorStop` throws for an offset outside 0 to 1, hence the clamping.
  for (const { offset, color } of spreadStops(gradient.stops, Math.max(width, height)))
    fill.addColorStop(clamp(offset), color);
  const { a, b, c, d, tx, ty } = getRadialGradientMatrix(gradient, resolution, box.width, box.height, margin);
  context.fillStyle = fill;
  context.setTransform(a, b, c, d, tx, ty);
  // The transform is in force, so these sides count in units of the circle, not in pixels: with
  // the default radii one unit is a whole side of the box.
  context.fillRect(-width, -height, 2 * width, 2 * height);
}

function paintLinear(
  context: Context,
  gradient: GradientRecord,
  { box, margin, isStroke }: Ground,
  sheet: Sheet,
): void {
  const { width, height, resolution } = sheet;
  // A horizontal line has a height of 0, which would make width / height infinite and the axis
  // unusable.
  const [start, end] = getLinearGradientAxis(gradient, box.width || Number.EPSILON, box.height || Number.EPSILON);
  const at = (value: number) => (value + margin / 2) * resolution;
  const fill = context.createLinearGradient(at(start.x), at(start.y), at(end.x), at(end.y));
  for (const stop of gradient.stops) fill.addColorStop(clamp(stop.offset), getStopColor(stop));
  context.fillStyle = fill;
  // The axis was computed for the box. Stretching by, say, 501 / 500 fits it to the slightly
  // larger sheet; a side of 0 would divide by zero.
  if (!isStroke && box.width && box.height)
    context.scale(width / (box.width * resolution), height / (box.height * resolution));
  context.fillRect(0, 0, width, height);
}

function preview(surface: HTMLCanvasElement | OffscreenCanvas, gradient: GradientRecord, ground: Ground): void {
  const kind = isRadial(gradient) ? 'Radial' : 'Linear';
  console.log(`canvas ${kind.toLowerCase()} gradient data`, gradient, ground.box);
  if ('toBlob' in surface) previewCanvasInConsole(surface, `${ground.isStroke ? 'Stroke' : 'Fill'} ${kind} Gradient`);
}

function paintGradient(
  gradient: GradientRecord | undefined,
  ground: Ground,
  extra: MatrixLike | null | undefined,
  texture: Picture,
): GradientTexture | undefined {
  const surface = texture.resource;
  // One side may be 0, as for a straight line. A box without either is refused before the surface
  // is touched.
  if (!gradient || !isSurface(surface) || !(ground.box.width || ground.box.height)) return undefined;
  const sheet = chooseSheet(gradient, ground);
  // New sides also clear the surface and reset its drawing state.
  surface.width = sheet.width;
  surface.height = sheet.height;
  const context = surface.getContext('2d') as Context | null;
  if (!context) return undefined;
  const paint = isRadial(gradient) ? paintRadial : paintLinear;
  paint(context, gradient, ground, sheet);
  if (globalThis.localStorage?.getItem('debugGradient') === 'true') preview(surface, gradient, ground);
  texture.update(surface, sheet.width, sheet.height);
  const matrix = matrixOf(ground, sheet);
  // `extra` leads from the element's coordinates to those of the box, where the box is the
  // parent's.
  return { texture, matrix: extra ? matrix.append(extra) : matrix };
}

export function paintFillGradient(
  style: DisplayStyle | undefined,
  box: RectangleLike,
  extra: MatrixLike | null | undefined,
  texture: Picture,
): GradientTexture | undefined {
  return paintGradient(style?.fill?.gradient, { box, margin: 0, isStroke: false }, extra, texture);
}

/** How far a stroke may reach beyond the outline, mitres included. */
function getStrokeMargin(stroke: DisplayStyle['stroke']): number {
  // With the defaults a width of 2 gives 2 × 4 × 0.5 = 4 times `POINT_TO_MM`, half of it on either
  // side. Alignment 0 leaves no margin.
  return (stroke?.width ?? 1) * (stroke?.miterLimit ?? 4) * POINT_TO_MM * (stroke?.alignment ?? 0.5);
}

export function paintStrokeGradient(
  style: DisplayStyle | undefined,
  box: RectangleLike,
  extra: MatrixLike | null | undefined,
  texture: Picture,
): GradientTexture | undefined {
  const ground = { box, margin: getStrokeMargin(style?.stroke), isStroke: true };
  return paintGradient(style?.stroke?.gradient, ground, extra, texture);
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
