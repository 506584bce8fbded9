import type { NodeView } from './node-view';

/** After this time at rest, a moved node is drawn together with its neighbours again. */
const REST = 800;
/** More nodes than this are moved in place: a render group each would cost more than it saves. */
const MOST = 64;
/** Fewer nodes than this, beside the moved one or in it, are drawn anew with every step: a render group costs as much. */
const FEW_NODES = 100;

/** What moves gets a render group of its own for a while, so that its neighbours needn't be drawn anew with every step. */
export class MovingApart {
  readonly #movedAt = new Map<NodeView, number>();

  /** While something is drawn apart, `settle` has to be called again. */
  get isEmpty(): boolean {
    return this.#movedAt.size === 0;
  }

  add(view: NodeView, now: number): void {
    const isKnown = this.#movedAt.has(view);
    if (!isKnown) {
      if (view.isRenderGroup || this.#movedAt.size >= MOST) return;
      const { children, parent } = view.node;
      if (children.length < FEW_NODES && (parent?.children.length ?? 0) < FEW_NODES) return;
      view.enableRenderGroup();
    }
    this.#movedAt.set(view, now);
  }

  settle(now: number): void {
    for (const [view, movedAt] of this.#movedAt) {
      if (!view.destroyed && now - movedAt <= REST) continue;
      this.#movedAt.delete(view);
      if (!view.destroyed) view.disableRenderGroup();
    }
  }
}

/** So many changes at once are no move of single nodes. */
export const isMoveOfFew = (count: number) => count <= MOST;
