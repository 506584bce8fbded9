/**
 * Holds a pair of coordinates that can be changed in place: `set` and `copyFrom` return the same
 * point for chaining, while `clone` gives an independent one.
 */
export interface PointLike {
  x: number;
  y: number;
}

export class Point implements PointLike {
  constructor(
    public x = 0,
    public y = 0,
  ) {}

  /**
   * A single argument goes to both coordinates: `set(2)` gives 2, 2.
   */
  set(x = 0, y = x): this {
    this.x = x;
    this.y = y;
    return this;
  }

  copyFrom(point: PointLike): this {
    this.x = point.x;
    this.y = point.y;
    return this;
  }

  clone(): Point {
    return new Point(this.x, this.y);
  }

  equals(point: PointLike): boolean {
    return point.x === this.x && point.y === this.y;
  }
}
