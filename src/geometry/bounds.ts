import type { Matrix } from './matrix';
import type { PointLike } from './point';
import { Rectangle, type RectangleLike } from './rectangle';

/** An axis-aligned box that grows with what is added to it; empty until something is. */
export class Bounds {
  minX = Infinity;
  minY = Infinity;
  maxX = -Infinity;
  maxY = -Infinity;

  isEmpty(): boolean {
    return this.minX > this.maxX || this.minY > this.maxY;
  }

  clear(): this {
    this.minX = this.minY = Infinity;
    this.maxX = this.maxY = -Infinity;
    return this;
  }

  add(x: number, y: number): void {
    if (x < this.minX) this.minX = x;
    if (x > this.maxX) this.maxX = x;
    if (y < this.minY) this.minY = y;
    if (y > this.maxY) this.maxY = y;
  }

  /** Points as x0, y0, x1, y1, … */
  addPoints(points: ArrayLike<number>): this {
    for (let i = 0; i + 1 < points.length; i += 2) this.add(points[i], points[i + 1]);
    return this;
  }

  addPoint(point: PointLike, matrix?: Matrix): void {
    if (!matrix) this.add(point.x, point.y);
    else
      this.add(
        matrix.a * point.x + matrix.c * point.y + matrix.tx,
        matrix.b * point.x + matrix.d * point.y + matrix.ty,
      );
  }

  addBounds(other: Bounds, matrix?: Matrix): void {
    if (other.isEmpty()) return;
    this.addFrame(other.minX, other.minY, other.maxX, other.maxY, matrix);
  }

  addRectangle(rectangle: RectangleLike, matrix?: Matrix): void {
    this.addFrame(rectangle.x, rectangle.y, rectangle.x + rectangle.width, rectangle.y + rectangle.height, matrix);
  }

  addFrame(x0: number, y0: number, x1: number, y1: number, matrix?: Matrix): void {
    if (!matrix) {
      this.add(x0, y0);
      this.add(x1, y1);
      return;
    }
    const { a, b, c, d, tx, ty } = matrix;
    this.add(a * x0 + c * y0 + tx, b * x0 + d * y0 + ty);
    this.add(a * x1 + c * y0 + tx, b * x1 + d * y0 + ty);
    this.add(a * x1 + c * y1 + tx, b * x1 + d * y1 + ty);
    this.add(a * x0 + c * y1 + tx, b * x0 + d * y1 + ty);
  }

  contains(x: number, y: number): boolean {
    return x >= this.minX && x <= this.maxX && y >= this.minY && y <= this.maxY;
  }

  /** The box as a rectangle; an empty one is 0 × 0 at the origin. */
  getRectangle(out = new Rectangle()): Rectangle {
    if (this.isEmpty()) return out.copyFrom({ x: 0, y: 0, width: 0, height: 0 });
    out.x = this.minX;
    out.y = this.minY;
    out.width = this.maxX - this.minX;
    out.height = this.maxY - this.minY;
    return out;
  }
}
