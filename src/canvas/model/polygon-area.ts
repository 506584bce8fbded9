import { Bounds } from '@/geometry/bounds';
import type { RectangleLike } from '@/geometry/rectangle';
import type { HitArea } from '../scene';

/** A hit area of straight edges, given as x0, y0, x1, y1, … */
export class PolygonArea implements HitArea {
  constructor(readonly points: readonly number[]) {}

  get extent(): RectangleLike {
    const bounds = new Bounds();
    for (let i = 0; i + 1 < this.points.length; i += 2) bounds.add(this.points[i], this.points[i + 1]);
    return bounds.getRectangle();
  }

  contains(x: number, y: number): boolean {
    const { points } = this;
    let inside = false;
    for (let i = 0, j = points.length - 2; i < points.length; j = i, i += 2) {
      const [xi, yi, xj, yj] = [points[i], points[i + 1], points[j], points[j + 1]];
      if (yi > y !== yj > y && x < ((xj - xi) * (y - yi)) / (yj - yi) + xi) inside = !inside;
    }
    return inside;
  }
}
