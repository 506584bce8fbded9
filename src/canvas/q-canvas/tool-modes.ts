/*
 * Switches between the edit modes and the sub-edit modes within them, and sets cursor, dragging
 * and selectability to match. A change of edit mode may first finish what is under way; then the
 * new mode is set and, for the pen, the vector editor is entered. finishCurMode and updateEditMode
 * call each other, and the early return for an unchanged mode together with resetEditMode keeps
 * that from going round in circles.
 */
import type { ModeOptions } from '../contracts';
import { EDIT_MODE, EDIT_MODE_DISPLAY_TYPE, SUB_EDIT_MODE, VectorModel } from '../enums';
import type { QCanvas } from './q-canvas';

const MODE_CURSOR: Record<string, string> = { [EDIT_MODE.DRAG]: 'grab', [EDIT_MODE.TEXT]: 'text-add' };
/**
 * Modes that have a display type get the crosshair. Object.hasOwn keeps inherited names such as
 * "toString" from counting as one.
 */
const cursorOf = (mode: string) =>
  Object.hasOwn(EDIT_MODE_DISPLAY_TYPE, mode) ? 'crosshair' : (MODE_CURSOR[mode] ?? 'default');

/** Which tool is in the hand, and what it is at within an element. */
export class ToolModesMixin {
  finishCurMode(this: QCanvas, { resetEditMode = true } = {}): void {
    // Tried-on looks are put back first, so that whatever ends below works on the real elements.
    this.endTryingOn();
    this.curDisplayObject?.done?.();
    if (this.editMode === EDIT_MODE.BITMAP_MASK && this.bitmapMaskEditing) {
      this.endMaskEditMode({ autoSelected: true });
      this.updateEditMode(EDIT_MODE.SELECT);
    }
    if (this.modeManager.curSubEditMode) this.updateSubEditMode(null);
    if (resetEditMode && this.editMode !== EDIT_MODE.SELECT) this.updateEditMode(EDIT_MODE.SELECT);
    this.curDisplayObject = undefined;
    this.viewport.updateCursor('default');
  }

  updateEditMode(this: QCanvas, mode: string = EDIT_MODE.SELECT): void {
    if (mode === this.editMode) return;
    // Finishing has to come before the new mode is set, because finishCurMode looks at the mode
    // being left. Its last reset to SELECT is skipped, since another mode follows at once.
    if (this.modeManager.willFinishWhenEditModeChange(mode)) this.finishCurMode({ resetEditMode: false });
    this.modeManager.curMode = mode;
    if (mode === EDIT_MODE.DRAG) this.toDragMode();
    else this.toWheelMode();
    this.viewport.updateCursor(cursorOf(mode));
    if (mode !== EDIT_MODE.SELECT) this.clearSelected();
    if (mode === EDIT_MODE.PEN)
      this.updateSubEditMode(SUB_EDIT_MODE.VECTOR_EDITOR, { mode: VectorModel.ADD, willRecord: true });
  }

  /** Enters, updates or (without a name) leaves a sub-edit mode. */
  updateSubEditMode(this: QCanvas, name?: string | null, options?: ModeOptions, previousOptions?: ModeOptions): void {
    const { modeConfig } = this.modeManager.updateSubEditMode(name, options, previousOptions);
    this.enableSelectElements = modeConfig.enableSelect;
    this.viewport.displayLayer.interactiveChildren = modeConfig.enableDisplayLayerInteractive;
  }
}
