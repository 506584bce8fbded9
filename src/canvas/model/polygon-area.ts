import { Bounds } from '@/geometry/bounds';
import { contourContains } from '@/geometry/polylines';
import type { RectangleLike } from '@/geometry/rectangle';
import type { HitArea } from '../scene';

/** A hit area of straight edges, given as x0, y0, x1, y1, … */
export class PolygonArea implements HitArea {
  constructor(readonly points: readonly number[]) {}

  get extent(): RectangleLike {
    return new Bounds().addPoints(this.points).getRectangle();
  }

  contains(x: number, y: number): boolean {
    return contourContains(this.points, x, y);
  }
}
