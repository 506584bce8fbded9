import type { RectangleLike } from '@/geometry/rectangle';
import type { SceneNode } from '../scene';

/** What a canvas needs of the page's renderer; all canvases of a page share one. */
export interface CanvasRendererLike {
  attach(host: HTMLElement): void;
  show(stage: SceneNode | null): void;
  /** Frees what is kept for a stage. */
  release(stage: SceneNode): void;
  resize(width: number, height: number): void;
  /** Before `extract`: what is large in it comes without holding up the page. */
  ready?(node: SceneNode): Promise<void>;
  /** Settles at once, but for the moments in which the graphics card is away. */
  untilBack?(): Promise<void>;
  /** Throws while the graphics card is away. */
  extract(node: SceneNode, options?: ExtractOptions): HTMLCanvasElement;
}
export interface ExtractOptions {
  /** The part to draw, in the node's own coordinates; its local bounds when absent. */
  region?: RectangleLike;
  /** Pixels for each unit of those coordinates. */
  resolution?: number;
  /** 0xRRGGBB; transparent when absent. */
  background?: number;
}
