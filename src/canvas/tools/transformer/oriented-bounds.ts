/*
 * Keeps a box as an upright rectangle plus an angle that turns it about the rectangle's centre.
 * The corners are worked out at each read, so a change to `innerBounds` or `rotation` shows at
 * once.
 */
import type { PointLike } from '@/geometry/point';
import { Rectangle } from '@/geometry/rectangle';

/** A rectangle turned about its own centre. */
export class OrientedBounds {
  readonly innerBounds = new Rectangle();
  /** Radians. */
  rotation = 0;

  get center(): PointLike {
    return this.innerBounds.center;
  }

  /** The corners: top-left, top-right, bottom-right, bottom-left. */
  get hull(): [PointLike, PointLike, PointLike, PointLike] {
    const { left, right, top, bottom } = this.innerBounds;
    return [this.#turn(left, top), this.#turn(right, top), this.#turn(right, bottom), this.#turn(left, bottom)];
  }
  get topLeft(): PointLike {
    return this.#turn(this.innerBounds.left, this.innerBounds.top);
  }
  get topRight(): PointLike {
    return this.#turn(this.innerBounds.right, this.innerBounds.top);
  }
  get bottomRight(): PointLike {
    return this.#turn(this.innerBounds.right, this.innerBounds.bottom);
  }
  get bottomLeft(): PointLike {
    return this.#turn(this.innerBounds.left, this.innerBounds.bottom);
  }

  contains(point: PointLike): boolean {
    // Turning the point back by the box's angle lets the upright rectangle decide.
    const { x, y } = this.#turn(point.x, point.y, -this.rotation);
    return this.innerBounds.contains(x, y);
  }

  /**
   * A box 4 wide and 2 high, centred on (0, 0) and turned by 90 degrees, has its top-left corner
   * (-2, -1) at (1, -2).
   */
  #turn(x: number, y: number, angle = this.rotation): PointLike {
    if (!angle) return { x, y };
    const { center } = this;
    const cos = Math.cos(angle);
    const sin = Math.sin(angle);
    const dx = x - center.x;
    const dy = y - center.y;
    return { x: center.x + dx * cos - dy * sin, y: center.y + dx * sin + dy * cos };
  }
}
