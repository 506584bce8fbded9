import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { QCanvasManager } from '@/project/canvases/registry';

type CanvasParams = Parameters<typeof QCanvasManager.createCanvas>[0];

/** The canvases of one result in the wizard. One of them is drawn at a time. */
export class PreviewCanvases {
  static #shown: QCanvas | undefined;
  readonly #canvases = new Map<string, QCanvas>();

  add(id: string, options?: CanvasParams): QCanvas {
    const canvas = QCanvasManager.createCanvas(options);
    canvas.id = id;
    this.#canvases.set(id, canvas);
    return canvas;
  }

  get(id: string): QCanvas | undefined {
    return this.#canvases.get(id);
  }

  show(id: string): void {
    for (const [other, canvas] of this.#canvases) if (other !== id) canvas.stop();
    PreviewCanvases.#shown = this.#canvases.get(id);
    PreviewCanvases.resume();
  }

  /** The tab was in the background, where nothing is drawn. */
  static resume(): void {
    this.#shown?.start();
  }

  remove(id: string): void {
    const canvas = this.#canvases.get(id);
    if (PreviewCanvases.#shown === canvas) PreviewCanvases.#shown = undefined;
    canvas?.destroy();
    this.#canvases.delete(id);
  }

  removeAll(): void {
    for (const id of [...this.#canvases.keys()]) this.remove(id);
  }
}
