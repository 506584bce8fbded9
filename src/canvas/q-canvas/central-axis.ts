/*
 * Creates, tracks and removes the draggable axis. The line sits on the stage in screen pixels and
 * the shade inside the viewport in millimetres, so the line has to be moved whenever the viewport
 * moves or zooms.
 */
import type { CentralAxisOptions } from '../contracts';
import { CANVAS_EVENT, VIEWPORT_EVENT } from '../enums';
import { CentralAxis } from '../tools/view/central-axis';
import type { QCanvas } from './q-canvas';

/** A line across the work area that the user can drag; what lies left of it is shaded. */
export class CentralAxisMixin {
  /** Millimetres from the left; 0 without an axis. */
  get centralAxisPosition(): number {
    // The width of the shade is the one place where the position is held.
    return (this as unknown as QCanvas).centralAxis?.mask.width ?? 0;
  }

  createCentralAxis(this: QCanvas, viewportX: number, iconOption?: CentralAxisOptions['iconOption']): void {
    this.destroyCentralAxis();
    const { viewport } = this;
    // With the viewport at x 100 and a scale of 2, 50 mm gives 200 pixels.
    const screenX = (x: number) => viewport.toGlobal({ x, y: 0 }).x;
    const axis = new CentralAxis({
      viewportX,
      stageX: screenX(viewportX),
      stageWidth: viewport.screenWidth,
      stageHeight: viewport.screenHeight,
      worldWidth: viewport.worldWidth,
      worldHeight: viewport.worldHeight,
      onUpdate: () => this.emit(CANVAS_EVENT.UPDATE_CENTRAL_AXIS, this.centralAxisPosition),
      iconOption,
    });
    const follow = () => {
      axis.axis.x = screenX(this.centralAxisPosition);
    };
    this.centralAxis = axis;
    // Kept because `off` needs the very function that was registered.
    this.centralAxisCb = follow;
    this.app.stage.addChild(axis.axis);
    viewport.addChild(axis.mask);
    viewport.on(VIEWPORT_EVENT.MOVED, follow);
    viewport.on(VIEWPORT_EVENT.ZOOMED, follow);
  }

  /**
   * Also runs when there is no axis, as at the start of `createCentralAxis`.
   */
  destroyCentralAxis(this: QCanvas): void {
    if (this.centralAxisCb) {
      this.viewport.off(VIEWPORT_EVENT.MOVED, this.centralAxisCb);
      this.viewport.off(VIEWPORT_EVENT.ZOOMED, this.centralAxisCb);
    }
    this.centralAxis?.clear();
    this.centralAxis = this.centralAxisCb = undefined;
  }
}
