import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { QCanvasManager } from '@/project/canvases/registry';

type CanvasParams = Parameters<typeof QCanvasManager.createCanvas>[0];

/** The canvases on which the wizard shows its results. One of them is drawn at a time. */
export class BatchTemplatePreview {
  static readonly #canvases = new Map<string, QCanvas>();

  static addToPreviewCanvas(id: string, options?: CanvasParams): QCanvas {
    const canvas = QCanvasManager.createCanvas(options);
    canvas.id = id;
    this.#canvases.set(id, canvas);
    return canvas;
  }

  static getPreviewCanvas(id: string): QCanvas | undefined {
    return this.#canvases.get(id);
  }
  static getPreviewCanvasMap(): ReadonlyMap<string, QCanvas> {
    return this.#canvases;
  }

  static toggleCanvasRunning(id: string): void {
    this.#shown = id;
    for (const [other, canvas] of this.#canvases) if (other !== id) canvas.stop();
    this.#canvases.get(id)?.start();
  }
  static #shown = '';

  /** The tab was in the background, where nothing is drawn. */
  static resume(): void {
    this.#canvases.get(this.#shown)?.start();
  }

  static deletePreviewCanvas(id: string): void {
    this.#canvases.get(id)?.destroy();
    this.#canvases.delete(id);
  }

  static keepOneCanvasDestroy(id: string): void {
    for (const other of [...this.#canvases.keys()]) if (other !== id) this.deletePreviewCanvas(other);
  }

  static allCanvasDestroy(): void {
    this.keepOneCanvasDestroy('');
  }
}
