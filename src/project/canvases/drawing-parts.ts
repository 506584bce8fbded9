import type { CanvasPlugin, CanvasRendererLike } from '@/canvas/contracts';
import type { RulerPluginOptions } from '@/canvas/plugins/ruler-plugin';

/** What draws, and what is drawn besides the elements. Without a page there is nothing of it. */
export interface DrawingParts {
  readonly renderer?: CanvasRendererLike | null;
  /** The tool canvas is drawn beside that of the project, so it needs a renderer of its own. */
  makeToolRenderer?(): Promise<CanvasRendererLike>;
  transformAttrConfig?(): Record<string, unknown>;
  textCurveHandle?(): Record<string, unknown>;
  makeRuler?(size: { width: number; height: number }, options: RulerPluginOptions): CanvasPlugin;
  makeGuideLines?(): CanvasPlugin;
}

let parts: DrawingParts = {};

export function provideDrawingParts(given: DrawingParts): void {
  parts = given;
}

export const drawingParts = (): DrawingParts => parts;
