import { Matrix } from '@/geometry/matrix';
import { getObjBoundAngleFromGlobalAngle } from '@/geometry/numbers';
import type { PointLike } from '@/geometry/point';
import type { GradientRecord, GradientStop } from './record';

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
export function getRadialGradientMatrix(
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
