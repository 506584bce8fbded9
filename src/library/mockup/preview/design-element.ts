import { BitmapElement } from '@/canvas/model/bitmap';
import type { PointLike } from '@/geometry/point';

/** Differences below this are rounding errors. */
const SAME_SCALE = 1e-6;

export const isSameScale = (one: PointLike, other: PointLike) =>
  Math.abs(one.x - other.x) < SAME_SCALE && Math.abs(one.y - other.y) < SAME_SCALE;

/** The design of a mock-up: only a preview shows it, so it isn't drawn itself. It can be hit anywhere in its box. */
export class DesignElement extends BitmapElement {
  constructor(
    image: HTMLCanvasElement,
    /** Millimetres for each pixel. */
    readonly pxToMm: number,
  ) {
    super(image);
    this.name = 'design';
    this.renderable = false;
    this.scale.set(pxToMm, pxToMm);
  }

  /** How much larger the user has made it than it is. */
  get userScale(): PointLike {
    return { x: this.scale.x / this.pxToMm, y: this.scale.y / this.pxToMm };
  }

  override hitTest({ x, y }: PointLike): boolean {
    return this.getLocalBounds().contains(x, y);
  }

  /** Whoever moves it, be it a drag, an undo or a program. */
  override transformChanged(): void {
    super.transformChanged();
    this.emit('transformed');
  }
}
