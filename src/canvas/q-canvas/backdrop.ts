/*
 * Passes background pictures on to the viewport and reads their pixels back. Setting or destroying
 * the camera picture emits an event that says whether one is present; the local picture and
 * showing or hiding emit nothing here. To cut out an area, the whole background is drawn to a
 * canvas, clipped to a rectangle and then trimmed to its painted part. The pictures and their
 * state belong to the viewport.
 */
import type { PointLike } from '@/geometry/point';
import { CANVAS_EVENT } from '../enums';
import { BitmapBrushTools } from '../tools/brushes';
import type { BackgroundOptions, ImageSource, LocalImageOptions } from '../tools/view/viewport-background';
import { cutOut, findContent } from './picture-content';
import type { QCanvas } from './q-canvas';

/** What lies behind the drawing. */
export class BackdropMixin {
  /** The camera's picture of the work area; without a picture only its placement changes. */
  updateBackdrop(this: QCanvas, placement?: BackgroundOptions, image?: ImageSource | null): void {
    this.viewport.updateBackgroundImage(placement, image);
    // Tells whether a picture is there after the call, not whether this call brought one. A mere
    // change of placement sends true while a picture is shown.
    this.emit(CANVAS_EVENT.UPDATE_BACKDROP_RESULT, !!this.viewport.backgroundSprite);
  }

  /**
   * With an image the options go along with it; options alone adjust the present picture; with
   * neither nothing happens.
   */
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
    // The region starts at 0, 0, which is why points of the work area can serve as pixel positions
    // in the cut-out.
    const { bgLayer, worldWidth, worldHeight } = this.viewport;
    return this.app.extract(bgLayer, { region: { x: 0, y: 0, width: worldWidth, height: worldHeight } });
  }

  /** The background picture between two points, cut to what is painted, or null. */
  getSelectAreaViewport(this: QCanvas, { start, end }: { start: PointLike; end: PointLike }): HTMLCanvasElement | null {
    // Rounding treats a tiny drag as a click: from (10.2, 5) to (10.4, 5.3) both ends become (10,
    // 5), and null is returned before any picture is taken.
    const sameColumn = Math.round(start.x) === Math.round(end.x);
    const sameRow = Math.round(start.y) === Math.round(end.y);
    if (sameColumn && sameRow) return null;
    const canvas = this.takeBackgroundPicture();
    const ctx = canvas.getContext('2d')!;
    const brush = new BitmapBrushTools();
    brush.setOptions({ canvas, ctx });
    // A drag may run in any direction. From (50, 20) to (10, 40), min is (10, 20) and max is (50,
    // 40), so the corners below stay in order.
    const min = { x: Math.min(start.x, end.x), y: Math.min(start.y, end.y) };
    const max = { x: Math.max(start.x, end.x), y: Math.max(start.y, end.y) };
    brush.clip({
      minLocalPoint: min,
      rtLocalPoint: { x: max.x, y: min.y },
      maxLocalPoint: max,
      lbLocalPoint: { x: min.x, y: max.y },
    });
    const content = findContent(canvas);
    return content ? cutOut(canvas, content) : null;
  }

  /**
   * False as well when there is no picture at all.
   */
  backgroundVisible(this: QCanvas): boolean {
    return !!this.viewport.backgroundSprite?.visible;
  }

  /**
   * Without a picture this does nothing, and the wish to show one is not remembered.
   */
  showBackground(this: QCanvas): void {
    if (this.viewport.backgroundSprite) this.viewport.backgroundSprite.visible = true;
  }

  hideBackground(this: QCanvas): void {
    if (this.viewport.backgroundSprite) this.viewport.backgroundSprite.visible = false;
  }
}
