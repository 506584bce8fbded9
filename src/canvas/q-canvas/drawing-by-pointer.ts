/*
 * Turns pointer presses into new elements while a drawing tool is active. The first press creates
 * an element and keeps it in `curDisplayObject`; later presses go to that same element until it
 * reports that it is done. Its life-cycle events carry it from the temporary layer to the display
 * layer, or to destruction.
 */
import type { PointLike } from '@/geometry/point';
import { DISPLAY_LIFE_CYCLE } from '@/protocol/canvas-defaults';
import type { SceneElement } from '../contracts';
import { CANVAS_EVENT, EDIT_MODE, EDIT_MODE_DISPLAY_TYPE, OPERATION_TYPE, SUB_EDIT_MODE } from '../enums';
import { createDisplayByType } from '../model/kinds';
import type { ScenePointerEvent } from '../scene';
import type { QCanvas } from './q-canvas';

/** A new element of the tool's kind, which the pointer is about to draw. */
function beginDrawing(canvas: QCanvas): SceneElement | undefined {
  const type = EDIT_MODE_DISPLAY_TYPE[canvas.editMode as EDIT_MODE_DISPLAY_TYPE];
  const { layerTag, layerColor, viewType } = canvas.configManager.displayConfig;
  const element = createDisplayByType<SceneElement>(type);
  // Returning before `clearSelected` leaves the selection untouched when the mode yields no
  // element.
  if (!element) return undefined;
  element.parseJSON({ layerTag, layerColor, viewType });
  canvas.clearSelected();
  canvas.curDisplayObject = element;
  element.once(DISPLAY_LIFE_CYCLE.DRAW_BEGIN, () => canvas.tempLayer.addChild(element));
  element.on(DISPLAY_LIFE_CYCLE.DRAW_UPDATE, () => canvas.recordOperationLog([element]));
  element.once(DISPLAY_LIFE_CYCLE.DRAW_DONE, () => canvas.handleDrawDisplayDone(element));
  return element;
}

/** What a press begins with a drawing tool. */
export class DrawingByPointerMixin {
  handleEditModePointerDown(this: QCanvas, event: ScenePointerEvent): void {
    const element = this.curDisplayObject ?? beginDrawing(this);
    if (!element) return;
    // A press that hits no element, only the viewport itself, ends the editing and selects what
    // was drawn.
    if (element.editing && event.target === this.viewport) {
      this.selected = [element];
      this.updateEditMode(EDIT_MODE.SELECT);
      return;
    }
    element.start?.(event.getLocalPosition(this.viewport), event);
  }

  /** A finished drawing becomes an element of the canvas; one without any size is dropped. */
  handleDrawDisplayDone(this: QCanvas, element: SceneElement): void {
    element.removeAllListeners(DISPLAY_LIFE_CYCLE.DRAW_UPDATE);
    // Cleared so that the next press begins a new element instead of continuing this one.
    this.curDisplayObject = undefined;
    this.tempLayer.removeChild(element);
    // Only an explicit `false` drops the element; a kind without `isVaild` gives undefined and is
    // kept.
    if (element.isVaild?.() === false) element.destroy();
    else {
      this.addToDisplayLayer(element);
      // Recorded after adding, when the element has its `zOrder` and layer entry.
      this.recordOperationLog([element], { type: OPERATION_TYPE.ADD });
    }
    this.emit(CANVAS_EVENT.DRAW_DISPLAY_DONE);
  }

  /** Without a place in the middle of the view. */
  startNewText(this: QCanvas, globalPoint: PointLike = this.viewport.toGlobal(this.viewport.center)): void {
    this.updateEditMode(EDIT_MODE.SELECT);
    this.updateSubEditMode(SUB_EDIT_MODE.TEXT_EDIT, {
      target: null,
      globalPoint,
      type: 'create',
      willRecord: true,
      selection: 'all',
    });
  }
}
