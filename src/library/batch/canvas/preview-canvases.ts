import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { QCanvasManager } from '@/project/canvases/registry';

type CanvasParams = Parameters<typeof QCanvasManager.createCanvas>[0];

/** The canvases of one result in the wizard. One of them is drawn at a time. */
export class BatchTemplatePreview {
  static #shown: QCanvas | undefined;
  readonly #canvases = new Map<string, QCanvas>();

  addToPreviewCanvas(id: string, options?: CanvasParams): QCanvas {
    const canvas = QCanvasManager.createCanvas(options);
    canvas.id = id;
    this.#canvases.set(id, canvas);
    return canvas;
  }

  getPreviewCanvas(id: string): QCanvas | undefined {
    return this.#canvases.get(id);
  }

  toggleCanvasRunning(id: string): void {
    for (const [other, canvas] of this.#canvases) if (other !== id) canvas.stop();
    BatchTemplatePreview.#shown = this.#canvases.get(id);
    BatchTemplatePreview.resume();
  }

  /** The tab was in the background, where nothing is drawn. */
  static resume(): void {
    this.#shown?.start();
  }

  deletePreviewCanvas(id: string): void {
    const canvas = this.#canvases.get(id);
    if (BatchTemplatePreview.#shown === canvas) BatchTemplatePreview.#shown = undefined;
    canvas?.destroy();
    this.#canvases.delete(id);
  }

  allCanvasDestroy(): void {
    for (const id of [...this.#canvases.keys()]) this.deletePreviewCanvas(id);
  }
}
