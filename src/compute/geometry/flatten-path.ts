import svgPath from 'svgpath';
import { centerOfArc } from '@/geometry/arc';

/** Points as x0, y0, x1, y1, …; a closed contour doesn't repeat its first point. */
export interface Contour {
  points: number[];
  closed: boolean;
}

/** Largest distance between a curve and the lines that stand for it, in millimetres. */
export const TOLERANCE = 0.01;

const LIMIT = 10_000;

/** How many lines stand for a curve that bends so far. */
type CountLines = (bend: number) => number;
/** Points between the ends of a curve that begins at a place. */
type PointsBetween = (x: number, y: number, values: number[], countLines: CountLines) => number[];

const quadraticPoints: PointsBetween = (x, y, [cx, cy, endX, endY], countLines) => {
  const count = countLines(Math.hypot(x - 2 * cx + endX, y - 2 * cy + endY) / 4);
  const points: number[] = [];
  for (let step = 1; step < count; step++) {
    const t = step / count;
    const u = 1 - t;
    points.push(u * u * x + 2 * u * t * cx + t * t * endX, u * u * y + 2 * u * t * cy + t * t * endY);
  }
  return points;
};

const cubicPoints: PointsBetween = (x, y, [ax, ay, bx, by, endX, endY], countLines) => {
  const bend = Math.max(
    Math.hypot(x - 2 * ax + bx, y - 2 * ay + by),
    Math.hypot(ax - 2 * bx + endX, ay - 2 * by + endY),
  );
  const count = countLines(0.75 * bend);
  const points: number[] = [];
  for (let step = 1; step < count; step++) {
    const t = step / count;
    const u = 1 - t;
    const [k0, k1, k2, k3] = [u * u * u, 3 * u * u * t, 3 * u * t * t, t * t * t];
    points.push(k0 * x + k1 * ax + k2 * bx + k3 * endX, k0 * y + k1 * ay + k2 * by + k3 * endY);
  }
  return points;
};

/** They are on the arc itself: curves in its stead miss large circles. */
const arcPoints: PointsBetween = (x, y, values, countLines) => {
  // A mirrored arc comes with its flag as a text.
  const numbers = values.map(Number);
  const [rx, ry, , isLarge, , endX, endY] = numbers;
  const chord = Math.hypot(endX - x, endY - y);
  const smallest = Math.min(Math.abs(rx), Math.abs(ry));
  // As good as straight; its angles would be nothing but rounding errors.
  if (!smallest || !chord || (!isLarge && chord < smallest / 1e6)) return [];
  const arc = centerOfArc(numbers, [x, y]);
  const [cos, sin] = [Math.cos(arc.xAxisRotation), Math.sin(arc.xAxisRotation)];
  const sweep = arc.endAngle - arc.startAngle;
  const count = countLines((Math.max(arc.rx, arc.ry) * sweep ** 2) / 8);
  const points: number[] = [];
  for (let step = 1; step < count; step++) {
    const angle = arc.startAngle + (sweep * step) / count;
    const [alongX, alongY] = [arc.rx * Math.cos(angle), arc.ry * Math.sin(angle)];
    points.push(arc.cx + cos * alongX - sin * alongY, arc.cy + sin * alongX + cos * alongY);
  }
  return points;
};

/** By the letter of the segment; all others are straight. */
const CURVES: Partial<Record<string, PointsBetween>> = { Q: quadraticPoints, C: cubicPoints, A: arcPoints };

/** Turns path data into straight lines no further than the tolerance from its curves. */
export const flattenPath = (data: string, transform = '', tolerance = TOLERANCE): Contour[] => {
  const path = svgPath(data).transform(transform).abs().unshort();
  if (path.err) throw new Error(`A path of the drawing can't be read: ${path.err}`);
  const contours: Contour[] = [];
  let points: number[] = [];

  const add = (x: number, y: number) => {
    const { length } = points;
    if (x !== points[length - 2] || y !== points[length - 1]) points.push(x, y);
  };
  const finish = (closed: boolean) => {
    // Steps from point to point add up to an end that isn't quite the beginning.
    const isBack = points.length > 4 && Math.hypot(points[0] - points.at(-2)!, points[1] - points.at(-1)!) < TOLERANCE;
    if (isBack) points.length -= 2;
    if (!points.every(Number.isFinite)) throw new Error('A path of the drawing leaves all bounds.');
    if (points.length >= 4) contours.push({ points, closed: closed || isBack });
    points = [];
  };
  const countLines: CountLines = bend => Math.min(LIMIT, Math.max(1, Math.ceil(Math.sqrt(bend / tolerance))));

  path.iterate((segment, _, x, y) => {
    const [command, ...values] = segment as [string, ...number[]];
    if (command === 'Z') {
      finish(true);
      return;
    }
    if (command === 'M') finish(false);
    // Begins again where a closed contour ended.
    else if (points.length === 0) points.push(x, y);
    const between = CURVES[command]?.(x, y, values, countLines) ?? [];
    for (let at = 0; at < between.length; at += 2) add(between[at], between[at + 1]);
    if (command === 'H') add(values[0], y);
    else if (command === 'V') add(x, values[0]);
    else add(values.at(-2)!, values.at(-1)!);
  });
  finish(false);
  return contours;
};
