import { EDIT_MODE } from '../enums';
import type { QCanvas } from './q-canvas';

/** Keys that are pressed on the canvas. The open tool comes first. */
export class KeysMixin {
  /** The editor deletes through `removeSelected`. */
  onDelete(): void {}

  onEsc(this: QCanvas, options?: unknown): void {
    const mode = this.modeManager.curSubEditMode;
    if (mode) {
      mode.onEsc(options);
      return;
    }
    this.clearSelected();
    if (this.editMode !== EDIT_MODE.SELECT) this.finishCurMode();
  }

  onDirection(this: QCanvas, direction: unknown): void {
    this.modeManager.curSubEditMode?.onDirection(direction);
  }
  onEnter(this: QCanvas): void {
    this.modeManager.curSubEditMode?.onEnter();
  }
  onCopy(this: QCanvas): unknown {
    return this.modeManager.curSubEditMode?.onCopy();
  }
  onCut(this: QCanvas): unknown {
    return this.modeManager.curSubEditMode?.onCut();
  }
  onPaste(this: QCanvas, data: unknown): void {
    this.modeManager.curSubEditMode?.onPaste(data);
  }
}
