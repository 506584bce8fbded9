import { Point, type PointLike } from './point';

const BEZIER_TOLERANCE = { epsilon: 1e-10 };

/** A sample this close to the target is the answer. */
const HIT_DISTANCE = 1e-4;
const SAMPLES = 100;

/** Works on Bézier curves given as their points from the start through the control points to the end. */
export class BezierCurveUtil {
  /** Splits the curve where it is nearest to a point; see `calculateControlPoints`. */
  calControlPOfNodeAdd(points: readonly PointLike[], target: PointLike): PointLike[][] {
    return this.calculateControlPoints(this.computeT(points, target), points);
  }

  /** The parameter of the curve's point nearest to the target, between `lo` and `hi`. */
  computeT(points: readonly PointLike[], target: PointLike, lo = 0, hi = 1): number {
    const step = (hi - lo) / SAMPLES;
    let best = lo;
    let bestDistance = Infinity;
    for (let i = 0; i <= SAMPLES; i++) {
      const t = i === SAMPLES ? hi : lo + i * step;
      const distance = this.calculateDistance(this.calculateBezierPoint(t, points), target);
      if (distance < bestDistance) {
        best = t;
        bestDistance = distance;
      }
      if (distance < HIT_DISTANCE || !step) return t;
    }
    return this.refine(points, target, Math.max(lo, best - step), Math.min(hi, best + step), best);
  }

  /** The levels of de Casteljau's construction at `t`, each one point shorter, down to the curve's point. */
  calculateControlPoints(t: number, points: readonly PointLike[]): PointLike[][] {
    const levels: PointLike[][] = [];
    for (let level = points; level.length > 1; level = levels[levels.length - 1]) {
      levels.push(
        level.slice(1).map((point, i) => ({
          x: (1 - t) * level[i].x + t * point.x,
          y: (1 - t) * level[i].y + t * point.y,
        })),
      );
    }
    return levels;
  }

  calculateBezierPoint(t: number, points: readonly PointLike[]): PointLike {
    const n = points.length - 1;
    let x = 0;
    let y = 0;
    for (let i = 0; i <= n; i++) {
      const weight = this.binomialCoefficient(n, i) * (1 - t) ** (n - i) * t ** i;
      x += weight * points[i].x;
      y += weight * points[i].y;
    }
    return { x, y };
  }

  binomialCoefficient(n: number, k: number): number {
    let result = 1;
    for (let i = n - k + 1; i <= n; i++) result *= i;
    for (let i = 1; i <= k; i++) result /= i;
    return result;
  }

  calculateDistance(a: PointLike, b: PointLike): number {
    return pointDistance(a, b);
  }

  /** The one of a curve's sampled points that lies nearest to its middle. */
  centerPOnCubicBezier<T extends PointLike>(
    samples: readonly T[],
    points: readonly PointLike[],
    tolerance = 0.03,
  ): T | undefined {
    let lo = 0;
    let hi = samples.length - 1;
    let best: T | undefined;
    let bestDifference = Infinity;
    while (lo <= hi) {
      const middle = Math.floor((lo + hi) / 2);
      const t = this.computeT(points, samples[middle]);
      const difference = Math.abs(t - 0.5);
      if (difference < tolerance) return samples[middle];
      if (difference < bestDifference) {
        best = samples[middle];
        bestDifference = difference;
      }
      if (t < 0.5) lo = middle + 1;
      else hi = middle - 1;
    }
    return best;
  }

  /** Whether a quadratic or cubic curve is a straight line; control points may lie beyond its ends. */
  static isBezierDegenerateToLine(points: readonly PointLike[]): boolean {
    if (points.length !== 3 && points.length !== 4) {
      throw new Error('贝塞尔曲线点的数量必须是3个(二次贝塞尔)或4个(三次贝塞尔)');
    }
    const { epsilon } = BEZIER_TOLERANCE;
    const a = points[0];
    const b = points[points.length - 1];
    const dx = b.x - a.x;
    const dy = b.y - a.y;
    const length = Math.hypot(dx, dy);
    return points
      .slice(1, -1)
      .every(p =>
        length < epsilon
          ? Math.abs(p.x - a.x) < epsilon && Math.abs(p.y - a.y) < epsilon
          : Math.abs((p.x - a.x) * dy - (p.y - a.y) * dx) < epsilon * length,
      );
  }

  /** Halves the interval around the nearest sample until the curve stands at a right angle to the target. */
  private refine(points: readonly PointLike[], target: PointLike, lo: number, hi: number, sample: number): number {
    const n = points.length - 1;
    const hodograph = points.slice(1).map((p, i) => ({ x: n * (p.x - points[i].x), y: n * (p.y - points[i].y) }));
    const slope = (t: number) => {
      const p = this.calculateBezierPoint(t, points);
      const v = this.calculateBezierPoint(t, hodograph);
      return (p.x - target.x) * v.x + (p.y - target.y) * v.y;
    };
    if (slope(lo) >= 0 || slope(hi) <= 0) return sample;
    for (let i = 0; i < 50; i++) {
      const middle = (lo + hi) / 2;
      const value = slope(middle);
      if (value === 0) return middle;
      if (value < 0) lo = middle;
      else hi = middle;
    }
    return (lo + hi) / 2;
  }
}

export function mirrorPoint(point: PointLike, center: PointLike): Point {
  return new Point(2 * center.x - point.x, 2 * center.y - point.y);
}

export function pointDistance(a: PointLike, b: PointLike): number {
  const dx = a.x - b.x;
  const dy = a.y - b.y;
  return Math.sqrt(dx * dx + dy * dy);
}

export function distanceToSegment(point: PointLike, a: PointLike, b: PointLike): number {
  const dx = b.x - a.x;
  const dy = b.y - a.y;
  const lengthSquared = dx * dx + dy * dy;
  let t = lengthSquared ? ((point.x - a.x) * dx + (point.y - a.y) * dy) / lengthSquared : 0;
  t = t < 0 ? 0 : t > 1 ? 1 : t;
  return Math.hypot(point.x - a.x - t * dx, point.y - a.y - t * dy);
}

/** Distance to the outline of a polygon, whose last point is joined to the first. */
export function distanceToPolygonEdges(point: PointLike, polygon: readonly PointLike[]): number {
  let best = Infinity;
  polygon.forEach((corner, i) => {
    best = Math.min(best, distanceToSegment(point, corner, polygon[(i + 1) % polygon.length]));
  });
  return best;
}

/** Diagonal of an object's bounds; without bounds it counts as 50 by 50. */
export function boundsDiagonal(object?: { getBounds?(): { width: number; height: number } } | null): number {
  const { width, height } = object?.getBounds?.() ?? { width: 50, height: 50 };
  return Math.hypot(width, height);
}
