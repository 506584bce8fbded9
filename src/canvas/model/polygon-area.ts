import type { HitArea } from '../scene';

/** A hit area of straight edges, given as x0, y0, x1, y1, … */
export class PolygonArea implements HitArea {
  constructor(readonly points: readonly number[]) {}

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
