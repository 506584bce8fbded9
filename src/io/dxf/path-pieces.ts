import type { PathData } from '@/geometry/path-data';
import { type Spline, splineToCurves } from './spline-curves';

export type Point = [x: number, y: number];

export const FULL_TURN = Math.PI * 2;
/** Where an arc's ends nearly meet, its middle can't be told from them once they are rounded: it is written as two. */
const LARGEST_SWEEP = 0.8 * FULL_TURN;
const LARGEST_BULGE = Math.tan(LARGEST_SWEEP / 4);
/** As many decimals as are written. */
const SMALLEST_GAP = 1e-5;
export const toRadians = (degrees: number) => (degrees * Math.PI) / 180;

/** A bulge is the tangent of a quarter of the arc's angle; it turns to the left when positive. */
function addBulged(path: PathData, [fromX, fromY]: Point, [x, y]: Point, bulge: number): void {
  const chord = Math.hypot(x - fromX, y - fromY);
  if (!bulge || !chord) path.lineTo(x, y);
  else if (Math.abs(bulge) > LARGEST_BULGE) {
    const middle: Point = [(fromX + x + bulge * (y - fromY)) / 2, (fromY + y - bulge * (x - fromX)) / 2];
    const half = Math.tan(Math.atan(bulge) / 2);
    addBulged(path, [fromX, fromY], middle, half);
    addBulged(path, middle, [x, y], half);
  } else {
    const radius = (chord * (1 + bulge * bulge)) / (4 * Math.abs(bulge));
    path.ellipticalArcTo(radius, radius, 0, Math.abs(bulge) > 1 ? 1 : 0, bulge > 0 ? 1 : 0, x, y);
  }
}

export function addVertices(path: PathData, points: Point[], bulges: number[], isClosed: boolean): void {
  if (!points.length) return;
  path.moveTo(...points[0]);
  for (let i = 1; i < points.length; i++) addBulged(path, points[i - 1], points[i], bulges[i - 1] ?? 0);
  if (!isClosed || points.length < 2) return;
  const bulge = bulges[points.length - 1] ?? 0;
  if (bulge) addBulged(path, points.at(-1)!, points[0], bulge);
  path.closePath();
}

interface Ellipse {
  center: Point;
  /** From the centre to the end of the longer axis. */
  major: Point;
  ratio: number;
  /** Parameters; the arc runs upwards from the first one. */
  from: number;
  to: number;
  isMirrored?: boolean;
}

/** `isOpen`: a new contour begins here. */
export function addEllipse(path: PathData, ellipse: Ellipse, isOpen = true): void {
  const { center, major, ratio, from, isMirrored = false } = ellipse;
  const [cx, cy] = center;
  const [mx, my] = major;
  const side = isMirrored ? -ratio : ratio;
  const at = (t: number): Point => [
    cx + Math.cos(t) * mx - Math.sin(t) * side * my,
    cy + Math.cos(t) * my + Math.sin(t) * side * mx,
  ];
  const longer = Math.hypot(mx, my);
  const rotation = (Math.atan2(my, mx) * 180) / Math.PI;
  let sweep = (((ellipse.to - from) % FULL_TURN) + FULL_TURN) % FULL_TURN;
  if (sweep < 1e-9) sweep = FULL_TURN;
  const isWhole = (FULL_TURN - sweep) * longer < SMALLEST_GAP;
  const arcTo = (t: number, isLarge: boolean) =>
    path.ellipticalArcTo(longer, longer * ratio, rotation, isLarge ? 1 : 0, isMirrored ? 0 : 1, ...at(t));
  if (isOpen) path.moveTo(...at(from));
  if (isWhole) {
    // An arc that ends where it begins would be none.
    arcTo(from + Math.PI, false);
    arcTo(from + FULL_TURN, false);
    path.closePath();
  } else if (sweep > LARGEST_SWEEP) {
    arcTo(from + sweep / 2, false);
    arcTo(from + sweep, false);
  } else arcTo(from + sweep, sweep > Math.PI);
}

export function addCurves(path: PathData, curves: readonly number[][]): void {
  for (const curve of curves) path.bezierCurveTo(...(curve as [number, number, number, number, number, number]));
}

export function addSpline(path: PathData, spline: Spline, isOpen = true): boolean {
  const converted = splineToCurves(spline);
  if (!converted) return false;
  if (isOpen) path.moveTo(...converted.start);
  addCurves(path, converted.curves);
  return true;
}
