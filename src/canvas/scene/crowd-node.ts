import type { PointLike } from '@/geometry/point';
import { Rectangle, type RectangleLike } from '@/geometry/rectangle';
import { Bounds } from '@/geometry/bounds';
import { SceneNode, type HitArea } from './scene-node';

const EVERYWHERE: RectangleLike = { x: -1e12, y: -1e12, width: 2e12, height: 2e12 };

const extentOf = (area: HitArea): RectangleLike => (area instanceof Rectangle ? area : (area.extent ?? EVERYWHERE));

function addReach(node: SceneNode, bounds: Bounds, matrix = node.localTransform.clone()): void {
  bounds.addRectangle(node.getLocalBounds(), matrix);
  if (node.hitArea) bounds.addRectangle(extentOf(node.hitArea), matrix);
  if (!node.interactiveChildren) return;
  for (const child of node.children)
    if (child.hitArea || child.children.length) addReach(child, bounds, matrix.clone().append(child.localTransform));
}

/**
 * Holds thousands of nodes and knows where each can be hit, so that the pointer's way through them asks only the few that
 * it comes near.
 */
export class CrowdNode extends SceneNode {
  #measured: SceneNode[] = [];
  #versions: number[] = [];
  /** minX, minY, maxX, maxY of each child. */
  #boxes = new Float64Array(0);
  #version = -1;

  /** The children that a place, or anything so far around it, may hit; in drawing order. */
  childrenAround({ x, y }: PointLike, reach: number): SceneNode[] {
    this.#measure();
    const boxes = this.#boxes;
    const found: SceneNode[] = [];
    for (let i = 0, k = 0; i < this.#measured.length; i++, k += 4)
      if (x >= boxes[k] - reach && y >= boxes[k + 1] - reach && x <= boxes[k + 2] + reach && y <= boxes[k + 3] + reach)
        found.push(this.#measured[i]);
    return this.sortableChildren ? found.sort((one, other) => one.zIndex - other.zIndex) : found;
  }

  override childrenNear(global: PointLike): readonly SceneNode[] {
    return this.childrenAround(this.toLocal(global), 0);
  }

  #measure(): void {
    if (this.#version === this.extentVersion) return;
    this.#version = this.extentVersion;
    const { children } = this;
    if (this.#boxes.length < children.length * 4) {
      const boxes = new Float64Array(children.length * 6);
      boxes.set(this.#boxes);
      this.#boxes = boxes;
    }
    children.forEach((child, i) => {
      if (this.#measured[i] === child && this.#versions[i] === child.extentVersion) return;
      this.#measured[i] = child;
      this.#versions[i] = child.extentVersion;
      const bounds = new Bounds();
      addReach(child, bounds);
      this.#boxes.set([bounds.minX, bounds.minY, bounds.maxX, bounds.maxY], i * 4);
    });
    this.#measured.length = this.#versions.length = children.length;
  }
}
