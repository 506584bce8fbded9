import type { PointLike } from '@/geometry/point';
import { GraphicsNode, type SceneNode } from '../../scene';
import { calculateOrientedBounds } from './measure';
import { sharpPoint } from './transformer-wireframe';

/** More outlines than this are drawn as hairlines, which cost next to nothing. */
const MOST_OUTLINES = 200;

/**
 * The outlines of the single elements within a selection's frame, which takes the pointer for them. There may be
 * thousands, and the frame is measured several times before it's seen: they are made only when they are drawn.
 */
export class ElementOutlines extends GraphicsNode {
  #elements: readonly SceneNode[] = [];
  #style: { color?: number; thickness?: number } = {};
  #isStale = false;

  /** `place` turns a place on the screen into one of this node. */
  constructor(private readonly place: (point: PointLike) => PointLike) {
    super();
  }

  show(elements: readonly SceneNode[], style: { color?: number; thickness?: number } = {}): void {
    if (!elements.length && !this.#elements.length) return;
    this.#elements = elements;
    this.#style = style;
    this.#isStale = true;
    this.clear();
  }

  override prepareDrawing(): void {
    super.prepareDrawing();
    if (!this.#isStale) return;
    this.#isStale = false;
    const { color, thickness: width } = this.#style;
    this.lineStyle({ color, width, native: this.#elements.length > MOST_OUTLINES });
    for (const element of this.#elements) {
      if (element.destroyed) continue;
      const bounds = calculateOrientedBounds(element);
      const [first, ...others] = bounds.hull.map(corner => sharpPoint(this.place(corner), bounds));
      this.moveTo(first.x, first.y);
      for (const { x, y } of others) this.lineTo(x, y);
      this.closePath();
    }
  }
}
