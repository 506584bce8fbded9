import type { PathData } from './path-data';

/** How far the control points of a rounded corner stay from it, as a part of the radius. */
const CORNER_HANDLE = 1 - 0.5522847498;

export function addRoundRect(
  path: Pick<PathData, 'moveTo' | 'lineTo' | 'bezierCurveTo' | 'closePath'>,
  x: number,
  y: number,
  w: number,
  h: number,
  rx?: number | null,
  ry?: number | null,
): void {
  rx = rx ? Math.min(rx, w / 2) : 0;
  ry = ry ? Math.min(ry, h / 2) : 0;
  const kx = CORNER_HANDLE * rx;
  const ky = CORNER_HANDLE * ry;
  path.moveTo(x + rx, y);
  path.lineTo(x + w - rx, y);
  path.bezierCurveTo(x + w - kx, y, x + w, y + ky, x + w, y + ry);
  path.lineTo(x + w, y + h - ry);
  path.bezierCurveTo(x + w, y + h - ky, x + w - kx, y + h, x + w - rx, y + h);
  path.lineTo(x + rx, y + h);
  path.bezierCurveTo(x + kx, y + h, x, y + h - ky, x, y + h - ry);
  path.lineTo(x, y + ry);
  path.bezierCurveTo(x, y + ky, x + kx, y, x + rx, y);
  path.closePath();
}
