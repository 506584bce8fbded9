/*
 * Stores two coordinates and calls its owner after the new values are in place, so the owner can
 * read them at once. Equal values cause no call.
 */
import type { PointLike } from '@/geometry/point';

/** A point that tells its owner when it changes. */
export class ObservablePoint implements PointLike {
  #x: number;
  #y: number;
  #owner: { transformChanged(): void };

  constructor(owner: { transformChanged(): void }, x = 0, y = x) {
    this.#owner = owner;
    this.#x = x;
    this.#y = y;
  }

  get x() {
    return this.#x;
  }
  set x(value: number) {
    if (value === this.#x) return;
    this.#x = value;
    this.#owner.transformChanged();
  }

  get y() {
    return this.#y;
  }
  set y(value: number) {
    if (value === this.#y) return;
    this.#y = value;
    this.#owner.transformChanged();
  }

  /**
   * Reports once for both coordinates, where two setters could report twice. One argument serves
   * for both: set(5) gives 5, 5.
   */
  set(x = 0, y = x): this {
    if (x === this.#x && y === this.#y) return this;
    this.#x = x;
    this.#y = y;
    this.#owner.transformChanged();
    return this;
  }

  copyFrom(point: PointLike): this {
    return this.set(point.x, point.y);
  }

  /**
   * A plain copy: changing it doesn't reach the owner.
   */
  clone(): PointLike {
    return { x: this.#x, y: this.#y };
  }

  toJSON(): PointLike {
    return { x: this.#x, y: this.#y };
  }
}
