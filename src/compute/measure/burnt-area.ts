import type { JobBounds } from '@/protocol/job-manifest';
import { convexHull } from './convex-hull';

/** So many points are collected before all but the outermost are forgotten. */
const ROOM = 4096;

/** Where a job burns: its bounds, and the tightest way around it. */
export class BurntArea {
  private points = new Float64Array(2 * ROOM);
  private count = 0;
  /** What burns on one height: a line of a picture has thousands of moves, and two ends. */
  private y = NaN;
  private start = 0;
  private end = 0;

  /** Millimetres between two places that are joined by a straight line. */
  add(x0: number, y0: number, x1: number, y1: number): void {
    if (y0 !== y1) {
      this.keep(x0, y0);
      this.keep(x1, y1);
      return;
    }
    if (y0 !== this.y) {
      this.finishRow();
      this.y = y0;
      this.start = this.end = x0;
    }
    if (x0 < this.start) this.start = x0;
    if (x0 > this.end) this.end = x0;
    if (x1 < this.start) this.start = x1;
    if (x1 > this.end) this.end = x1;
  }

  get hull(): [x: number, y: number][] {
    this.finishRow();
    this.count = convexHull(this.points, this.count);
    return Array.from({ length: this.count }, (_, at) => [this.points[2 * at], this.points[2 * at + 1]]);
  }

  /** Nothing when nothing burns. */
  get bounds(): JobBounds | undefined {
    const { hull } = this;
    if (hull.length === 0) return undefined;
    const [xs, ys] = [0, 1].map(axis => hull.map(point => point[axis])) as [number[], number[]];
    const [x, y] = [Math.min(...xs), Math.min(...ys)];
    const length = (from: number, to: number) => Math.round((to - from) * 1000) / 1000;
    return { x, y, width: length(x, Math.max(...xs)), height: length(y, Math.max(...ys)) };
  }

  private finishRow(): void {
    if (Number.isNaN(this.y)) return;
    this.keep(this.start, this.y);
    this.keep(this.end, this.y);
    this.y = NaN;
  }

  private keep(x: number, y: number): void {
    if (2 * this.count === this.points.length) {
      this.count = convexHull(this.points, this.count);
      if (4 * this.count > this.points.length) {
        const larger = new Float64Array(2 * this.points.length);
        larger.set(this.points);
        this.points = larger;
      }
    }
    this.points[2 * this.count] = x;
    this.points[2 * this.count + 1] = y;
    this.count++;
  }
}
