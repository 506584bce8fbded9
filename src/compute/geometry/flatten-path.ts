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

/** What lies between the ends of an arc. Its points are on the arc itself: curves in its stead miss large circles. */
const arcPoints = (x: number, y: number, values: number[], steps: (bend: number) => number): number[] => {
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
  const count = steps((Math.max(arc.rx, arc.ry) * sweep ** 2) / 8);
  const points: number[] = [];
  for (let step = 1; step < count; step++) {
    const angle = arc.startAngle + (sweep * step) / count;
    const [alongX, alongY] = [arc.rx * Math.cos(angle), arc.ry * Math.sin(angle)];
    points.push(arc.cx + cos * alongX - sin * alongY, arc.cy + sin * alongX + cos * alongY);
  }
  return points;
};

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
  /** Begins again where a closed contour ended. */
  const ensureStart = (x: number, y: number) => {
    if (points.length === 0) points.push(x, y);
  };
  const steps = (bend: number) => Math.min(LIMIT, Math.max(1, Math.ceil(Math.sqrt(bend / tolerance))));

  path.iterate((segment, _, x, y) => {
    const [command, ...values] = segment as [string, ...number[]];
    const at = (index: number) => values[index];
    if (command === 'M') {
      finish(false);
      points.push(at(0), at(1));
      return;
    }
    if (command === 'Z') {
      finish(true);
      return;
    }
    ensureStart(x, y);
    if (command === 'L') add(at(0), at(1));
    else if (command === 'H') add(at(0), y);
    else if (command === 'V') add(x, at(0));
    else if (command === 'Q') {
      const [cx, cy, ex, ey] = [at(0), at(1), at(2), at(3)];
      const count = steps(Math.hypot(x - 2 * cx + ex, y - 2 * cy + ey) / 4);
      for (let step = 1; step < count; step++) {
        const t = step / count;
        const u = 1 - t;
        add(u * u * x + 2 * u * t * cx + t * t * ex, u * u * y + 2 * u * t * cy + t * t * ey);
      }
      add(ex, ey);
    } else if (command === 'C') {
      const [ax, ay, bx, by, ex, ey] = [at(0), at(1), at(2), at(3), at(4), at(5)];
      const bend = Math.max(
        Math.hypot(x - 2 * ax + bx, y - 2 * ay + by),
        Math.hypot(ax - 2 * bx + ex, ay - 2 * by + ey),
      );
      const count = steps(0.75 * bend);
      for (let step = 1; step < count; step++) {
        const t = step / count;
        const u = 1 - t;
        const [k0, k1, k2, k3] = [u * u * u, 3 * u * u * t, 3 * u * t * t, t * t * t];
        add(k0 * x + k1 * ax + k2 * bx + k3 * ex, k0 * y + k1 * ay + k2 * by + k3 * ey);
      }
      add(ex, ey);
    } else if (command === 'A') {
      const between = arcPoints(x, y, values, steps);
      for (let index = 0; index < between.length; index += 2) add(between[index], between[index + 1]);
      add(at(5), at(6));
    }
  });
  finish(false);
  return contours;
};
