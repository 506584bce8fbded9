/*
 * Draws, for each kind of outline, the outlines of all elements in the viewport together with
 * their plain paths, so that the two can be compared by eye. It needs an open canvas.
 */
import { previewGraphics } from '@/canvas/debug';
import { toPath } from '@/canvas/formats/svg/outline-path';
import { QCanvasManager } from '@/project/canvases/registry';

const KINDS = ['path', 'bounds', 'path-rotated-box'] as const;

export const pathTest = {
  /** Each element's path inside its outline, once for each kind of outline. */
  async testToPath(): Promise<void> {
    const { viewport } = QCanvasManager.canvas!;
    for (const pathType of KINDS) {
      const texts: string[] = [];
      for (const element of QCanvasManager.canvas!.getViewportDisplayObjects('all')) {
        const outline = await toPath(element, { relativeObj: viewport, withStroke: true, pathType });
        const path = await toPath(element, { relativeObj: viewport, useImageBounds: false, pathType: 'path' });
        // Awaiting in turn keeps each outline directly before its own path, and joining the texts
        // gives one preview per kind.
        texts.push(outline.toString(), path.toString());
      }
      previewGraphics(texts.join(' '), { title: pathType, autoOpen: true });
    }
  },
};
