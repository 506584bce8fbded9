import { CANVAS_EVENT } from '../enums';
import type { BackgroundOptions, ImageSource, LocalImageOptions } from '../tools/view/viewport-background';
import type { QCanvas } from './q-canvas';

/** What lies behind the drawing. */
export class BackdropMixin {
  /** The camera's picture of the work area; without a picture only its placement changes. */
  updateBackdrop(this: QCanvas, placement?: BackgroundOptions, image?: ImageSource | null): void {
    this.viewport.updateBackgroundImage(placement, image);
    this.emit(CANVAS_EVENT.UPDATE_BACKDROP_RESULT, !!this.viewport.backgroundSprite);
  }

  setLocalBackdrop(this: QCanvas, image?: ImageSource | null, options?: LocalImageOptions): void {
    if (image) this.viewport.setLocalBackgroundImage(image, options);
    else if (options) this.viewport.updateLocalBackgroundImage(options);
  }

  destroyBackdrop(this: QCanvas): void {
    this.viewport.destroyBackgroundImage();
    this.emit(CANVAS_EVENT.UPDATE_BACKDROP_RESULT, false);
  }

  /** What lies beneath the elements, one pixel for each millimetre of the work area. */
  takeBackgroundPicture(this: QCanvas): HTMLCanvasElement {
    const { bgLayer, worldWidth, worldHeight } = this.viewport;
    return this.app.extract(bgLayer, { region: { x: 0, y: 0, width: worldWidth, height: worldHeight } });
  }

  backgroundVisible(this: QCanvas): boolean {
    return !!this.viewport.backgroundSprite?.visible;
  }

  showBackground(this: QCanvas): void {
    if (this.viewport.backgroundSprite) this.viewport.backgroundSprite.visible = true;
  }

  hideBackground(this: QCanvas): void {
    if (this.viewport.backgroundSprite) this.viewport.backgroundSprite.visible = false;
  }
}
