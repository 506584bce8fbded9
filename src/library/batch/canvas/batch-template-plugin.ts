import EventEmitter from 'eventemitter3';
import type { CanvasPlugin } from '@/canvas/contracts';
import { GraphicsNode, SceneNode } from '@/canvas/scene';
import type { PointLike } from '@/geometry/point';

export const BATCH_TEMPLATE_PLUGIN_NAME = 'BatchTemplatePlugin';
export const KVX_CANVAS_PLUGIN_TYPE = 'kvx-canvas-plugin';

export const BORDER_PRESET = { thickness: 1, color: 0xfac500, alpha: 1 };

/** Outlines the elements that are variables. */
export class BatchTemplatePlugin extends EventEmitter implements CanvasPlugin {
  readonly name = BATCH_TEMPLATE_PLUGIN_NAME;
  readonly type = KVX_CANVAS_PLUGIN_TYPE;
  readonly displayMap = new Map<string, { border: GraphicsNode }>();
  readonly borderContainer = new SceneNode();

  initViewportDisplay(): SceneNode {
    const { borderContainer } = this;
    borderContainer.name = 'BatchTemplateBorder';
    borderContainer.interactive = borderContainer.interactiveChildren = false;
    return borderContainer;
  }

  /** Corners in millimetres. */
  highlightWithHull(entries: readonly { id: string; ptsWithRotation: readonly PointLike[] }[]): void {
    this.resetHighlight(entries.map(({ id }) => id));
    const { thickness, color, alpha } = BORDER_PRESET;
    for (const { id, ptsWithRotation } of entries) {
      const border = new GraphicsNode();
      border.lineStyle(thickness, color, alpha, 0.5, true).drawPolygon([...ptsWithRotation]);
      this.borderContainer.addChild(border);
      this.displayMap.set(id, { border });
    }
  }

  resetHighlight(ids: Iterable<string>): void {
    for (const id of ids) {
      this.displayMap.get(id)?.border.destroy();
      this.displayMap.delete(id);
    }
  }

  destroy(): void {
    this.displayMap.clear();
    this.borderContainer.destroy({ children: true });
  }
}
