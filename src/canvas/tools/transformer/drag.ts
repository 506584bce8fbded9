import type { PointLike } from '@/geometry/point';
import type { SceneNode, ScenePointerEvent } from '../../scene';

export const isSinglePointer = (event: ScenePointerEvent) => event.fingers <= 1;

/** A hand that only clicks trembles by a pixel or two; what once goes further is a drag. */
export const isFarFrom = (press: PointLike, { x, y }: PointLike) => Math.hypot(x - press.x, y - press.y) > 3;

/** Follows "pointermove" on one node at a time. */
export class MoveFollower {
  #node: SceneNode | null = null;

  constructor(private readonly onMove: (event: ScenePointerEvent) => void) {}

  follow(node: SceneNode): void {
    this.stop();
    this.#node = node;
    node.on('pointermove', this.onMove);
  }

  stop(): void {
    this.#node?.off('pointermove', this.onMove);
    this.#node = null;
  }
}
