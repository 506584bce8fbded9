import { Bounds } from './bounds';
import { Point, type PointLike } from './point';
import type { Rectangle, RectangleLike } from './rectangle';

/** Answer of the distance queries when nothing is in reach. */
export const NO_HIT_DISTANCE = Number.MAX_SAFE_INTEGER;

const GEOMETRY_EPSILON = 1e-6;

/** Part of a flat list x0, y0, x1, y1, …; both ends belong to it. */
export interface IndexRange {
  start: number;
  end: number;
}

/** Below this many numbers a range isn't worth testing. */
const SMALL_RANGE = 8;

/** Distance to an axis-aligned box, 0 inside; the gaps are weighted to make up for scaled coordinates. */
export function distanceToRect(
  px: number,
  py: number,
  minX: number,
  minY: number,
  maxX: number,
  maxY: number,
  scaleX = 1,
  scaleY = 1,
): number {
  const dx = px < minX ? minX - px : px > maxX ? px - maxX : 0;
  const dy = py < minY ? minY - py : py > maxY ? py - maxY : 0;
  if (!dx) return dy * scaleY;
  if (!dy) return dx * scaleX;
  return Math.sqrt((dx * scaleX) ** 2 + (dy * scaleY) ** 2);
}

/**
 * Halves a polyline again and again, leaving out the halves that fail the test, and collects what remains. Neighbouring
 * halves share a point, so no segment is lost.
 */
export function bisectPolyline(
  flat: number[],
  start: number,
  end: number,
  out: IndexRange[],
  test: (slice: number[]) => boolean,
): void {
  if (end - start < SMALL_RANGE) {
    out.push({ start, end });
    return;
  }
  const middle = Math.round((start + end) / 4) * 2;
  if (test(flat.slice(start, middle + 2))) bisectPolyline(flat, start, middle + 1, out, test);
  if (test(flat.slice(middle, end + 1))) bisectPolyline(flat, middle, end, out, test);
}

/** The parts of a polyline that may touch a rectangle. */
export function polylinePartsInRect(flat: number[], { x, y, width, height }: RectangleLike): number[][] {
  const ranges: IndexRange[] = [];
  bisectPolyline(flat, 0, flat.length - 1, ranges, slice => {
    const { minX, minY, maxX, maxY } = new Bounds().addPoints(slice);
    // Not `rectsOverlap`: an upright or level part has a box without width or height.
    return minX <= x + width && maxX >= x && minY <= y + height && maxY >= y;
  });
  return ranges.map(({ start, end }) => flat.slice(start, end + 1));
}

/** Squared distance of a point to the segments of a range, and where it is least. */
export function nearestInRange(
  flat: ArrayLike<number>,
  start: number,
  end: number,
  px: number,
  py: number,
  out?: PointLike,
): number {
  let best = Infinity;
  for (let k = start; k + 3 < end; k += 2) {
    const ax = flat[k];
    const ay = flat[k + 1];
    const dx = flat[k + 2] - ax;
    const dy = flat[k + 3] - ay;
    const lengthSquared = dx * dx + dy * dy;
    let t = lengthSquared ? ((px - ax) * dx + (py - ay) * dy) / lengthSquared : 0;
    t = t < 0 ? 0 : t > 1 ? 1 : t;
    const x = ax + t * dx;
    const y = ay + t * dy;
    const distance = (px - x) * (px - x) + (py - y) * (py - y);
    if (distance < best) {
      best = distance;
      if (out) {
        out.x = x;
        out.y = y;
      }
    }
  }
  return best;
}

/** Smallest distance of a point to polylines, or `NO_HIT_DISTANCE` when none comes as close as `max`. */
export function distanceToPolylines(
  point: PointLike,
  polylines: readonly number[][],
  max?: number,
  out?: PointLike,
): number {
  const { x, y } = point;
  const candidate = { x: 0, y: 0 };
  let best = Infinity;
  for (const flat of polylines) {
    const ranges: IndexRange[] = [];
    if (max) {
      bisectPolyline(flat, 0, flat.length - 1, ranges, slice => {
        const { minX, minY, maxX, maxY } = new Bounds().addPoints(slice);
        return distanceToRect(x, y, minX, minY, maxX, maxY) < max;
      });
    } else ranges.push({ start: 0, end: flat.length - 1 });
    for (const { start, end } of ranges) {
      const distance = nearestInRange(flat, start, end + 1, x, y, candidate);
      if (distance >= best) continue;
      best = distance;
      if (out) {
        out.x = candidate.x;
        out.y = candidate.y;
      }
    }
  }
  best = Math.sqrt(best);
  return max !== undefined && best > max ? NO_HIT_DISTANCE : best;
}

/** True when the segments cross or touch; parallel ones never count. */
export function segmentsIntersect(a1: PointLike, a2: PointLike, b1: PointLike, b2: PointLike): true | undefined {
  const d = (a1.x - a2.x) * (b1.y - b2.y) - (a1.y - a2.y) * (b1.x - b2.x);
  if (d === 0) return undefined;
  const t = ((a1.x - b1.x) * (b1.y - b2.y) - (a1.y - b1.y) * (b1.x - b2.x)) / d;
  const u = ((a2.x - a1.x) * (a1.y - b1.y) - (a2.y - a1.y) * (a1.x - b1.x)) / d;
  return t >= 0 && t <= 1 && u >= 0 && u <= 1 ? true : undefined;
}

export function segmentTouchesRect(rect: Rectangle, { start, end }: { start: PointLike; end: PointLike }): boolean {
  if (rect.contains(start.x, start.y) || rect.contains(end.x, end.y)) return true;
  const { left, top, right, bottom } = rect;
  const corners = [
    { x: left, y: top },
    { x: right, y: top },
    { x: right, y: bottom },
    { x: left, y: bottom },
  ];
  return corners.some((corner, i) => segmentsIntersect(corner, corners[(i + 1) % 4], start, end));
}

/** Brings a point onto the grid on which comparisons are safe from rounding. */
function roundToGrid({ x, y }: PointLike): Point {
  return new Point(
    Math.round(x / GEOMETRY_EPSILON) * GEOMETRY_EPSILON,
    Math.round(y / GEOMETRY_EPSILON) * GEOMETRY_EPSILON,
  );
}

export function pointInPolygon(point: PointLike, polygon: readonly PointLike[]): boolean {
  const { x, y } = roundToGrid(point);
  const flat = polygon.map(roundToGrid).flatMap(corner => [corner.x, corner.y]);
  return contourContains(flat, x, y);
}

/** Whether a point lies inside a contour x0, y0, x1, y1, …, by the even-odd rule. */
export function contourContains(flat: ArrayLike<number>, x: number, y: number): boolean {
  let inside = false;
  for (let i = 0, j = flat.length - 2; i < flat.length; j = i, i += 2) {
    const yi = flat[i + 1];
    const yj = flat[j + 1];
    if (yi > y !== yj > y && x < ((flat[j] - flat[i]) * (y - yi)) / (yj - yi) + flat[i]) inside = !inside;
  }
  return inside;
}

/** Inside the polygon or on its outline. */
export function pointInOrOnPolygon(flat: ArrayLike<number>, x: number, y: number, tolerance = 1e-6): boolean {
  if (contourContains(flat, x, y)) return true;
  for (let i = 0, j = flat.length - 2; i < flat.length; j = i, i += 2) {
    if (pointOnSegment(flat[j], flat[j + 1], flat[i], flat[i + 1], x, y, tolerance)) return true;
  }
  return false;
}

/** The way over the point is hardly longer than the segment. */
function pointOnSegment(
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  px: number,
  py: number,
  tolerance = 1,
): boolean {
  const length = Math.hypot(x2 - x1, y2 - y1);
  return Math.abs(length - Math.hypot(px - x1, py - y1) - Math.hypot(px - x2, py - y2)) <= tolerance;
}

/** Touching edges don't overlap. */
export function rectsOverlap(
  x1: number,
  y1: number,
  w1: number,
  h1: number,
  x2: number,
  y2: number,
  w2: number,
  h2: number,
): boolean {
  return x1 < x2 + w2 && x1 + w1 > x2 && y1 < y2 + h2 && y1 + h1 > y2;
}

export function pointsCoincide(x1: number, y1: number, x2: number, y2: number): boolean {
  return Math.hypot(x2 - x1, y2 - y1) < GEOMETRY_EPSILON;
}
