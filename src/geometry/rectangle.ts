/*
 * Keeps a box as position and size and derives its edges and center on reading, so they follow
 * each change. `copyFrom`, `pad` and `enlarge` change the rectangle itself and return it for
 * chaining; `clone` gives a separate one.
 */
import type { PointLike } from './point';

export interface RectangleLike {
  x: number;
  y: number;
  width: number;
  height: number;
}

export class Rectangle implements RectangleLike {
  constructor(
    public x = 0,
    public y = 0,
    public width = 0,
    public height = 0,
  ) {}

  get left() {
    return this.x;
  }
  get right() {
    return this.x + this.width;
  }
  get top() {
    return this.y;
  }
  get bottom() {
    return this.y + this.height;
  }
  /**
   * A new object on each read; changing it doesn't move the rectangle.
   */
  get center(): PointLike {
    return { x: this.x + this.width / 2, y: this.y + this.height / 2 };
  }

  clone(): Rectangle {
    return new Rectangle(this.x, this.y, this.width, this.height);
  }

  copyFrom(other: RectangleLike): this {
    this.x = other.x;
    this.y = other.y;
    this.width = other.width;
    this.height = other.height;
    return this;
  }

  contains(x: number, y: number): boolean {
    if (this.width <= 0 || this.height <= 0) return false;
    // Left and top edges belong to the rectangle, right and bottom ones don't, so a point on the
    // shared edge of two neighbours is in just one.
    return x >= this.x && x < this.x + this.width && y >= this.y && y < this.y + this.height;
  }

  /**
   * Touching counts here, unlike in `contains`: boxes from 0 to 10 and from 10 to 20 intersect.
   */
  intersects(other: RectangleLike): boolean {
    return (
      other.x <= this.right &&
      other.x + other.width >= this.x &&
      other.y <= this.bottom &&
      other.y + other.height >= this.y
    );
  }

  /**
   * Grows on both sides of each axis, hence the doubled sizes; negative padding shrinks and can
   * take a size below zero.
   */
  pad(paddingX: number, paddingY = paddingX): this {
    this.x -= paddingX;
    this.y -= paddingY;
    this.width += paddingX * 2;
    this.height += paddingY * 2;
    return this;
  }

  /** Grows to hold the other rectangle too. */
  enlarge(other: RectangleLike): this {
    const x = Math.min(this.x, other.x);
    const y = Math.min(this.y, other.y);
    // `right` and `bottom` read the old position and size, so `x` and `y` are assigned last. A
    // rectangle without size counts too: its position is drawn in.
    this.width = Math.max(this.right, other.x + other.width) - x;
    this.height = Math.max(this.bottom, other.y + other.height) - y;
    this.x = x;
    this.y = y;
    return this;
  }
}
