import { createSurface } from '@/canvas/model/surface';
import { compareImageData } from '../studio/pixel-history';
import { BaseCanvas, drawArea } from './base-canvas';

/** Lies over what is taken away. */
const VEIL = 'rgb(255 255 255 / 72%)';

/** The AI finds the subject, brushes refine its mask. */
export class AutoCutoutCanvas extends BaseCanvas {
  /** The whole picture, what goes veiled. */
  readonly originalCanvas = createSurface(this.img.width, this.img.height);
  #aiMaskData: ImageData | undefined;

  /** `isInWork`: what has been taken away so far came from this mask already. */
  setAIMask(mask: ImageData, isInWork = false): void {
    this.#aiMaskData = mask;
    if (!isInWork) this.init(mask);
  }

  /** Whether there is more, or less, than the AI has left. */
  get isEdited(): boolean {
    return this.#aiMaskData !== undefined && !compareImageData(this.maskData, this.#aiMaskData);
  }

  /** Leads back to the AI's mask, in one step. */
  resetMask(): void {
    if (!this.#aiMaskData) return;
    this.maskContext.putImageData(this.#aiMaskData, 0, 0);
    this.reDraw();
    this.commit();
  }

  override reDraw(area = this.all): void {
    super.reDraw(area);
    drawArea(this.originalCanvas, area, context => {
      context.drawImage(this.img, 0, 0);
      context.fillStyle = VEIL;
      context.fillRect(0, 0, this.img.width, this.img.height);
      context.drawImage(this.previewCanvas, 0, 0);
    });
  }
}
