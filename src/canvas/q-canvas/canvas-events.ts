/*
 * Connects the canvas to its parts by turning their events into canvas events, plug-in calls or
 * changes of the selection. `setupEvents` wires everything and expects `init` to have run, because
 * it uses the selector and the options created there.
 */
import type { PointLike } from '@/geometry/point';
import type { CanvasRequest } from '../contracts';
import { DEFAULT_POINTER_INTERACTION_CONFIG } from '../defaults';
import { BUILD_IN_PLUGIN_EVENT, MODE_EVENT, MULTI_SELECT_KEY, SELECTOR_EVENT, UNDO_HISTORY_EVENT } from '../enums';
import type { ScenePointerEvent } from '../scene';
import type { QCanvas } from './q-canvas';

const { MESSAGE_TO_MAIN, MESSAGE_TO_PLUGIN } = BUILD_IN_PLUGIN_EVENT;

/** Listens to the parts that the canvas is made of: its selection, its modes and its history. */
export class CanvasEventsMixin {
  setupEvents(this: QCanvas): void {
    this.setupViewportEvent();
    this.setupTransformEvent();
    this.setupSelectorEvent();
    this.setupModeEvent();
    this.operationStack.on(UNDO_HISTORY_EVENT.CAN_DO_CHANGE, (canUndo: boolean, canRedo: boolean) =>
      this.emit(UNDO_HISTORY_EVENT.CAN_DO_CHANGE, canUndo, canRedo),
    );
    this.setupMessages();
    // Only own keys of the table count, so a name such as "toString" can't pick up an inherited
    // member. Unknown names fall back to Shift.
    const keys: Record<string, string> = MULTI_SELECT_KEY;
    const key = this.canvasOptions.shortcutKeyConfig?.multiSelectKey ?? '';
    this.multiKey = Object.hasOwn(keys, key) ? keys[key] : MULTI_SELECT_KEY.Shift;
    // The defaults go in first, so that the options of this canvas are applied on top of them.
    this.updatePointerConfig(DEFAULT_POINTER_INTERACTION_CONFIG);
    this.updatePointerConfig(this.canvasOptions.pointerInteractionConfig ?? {});
  }

  // ---- selection rectangle

  setupSelectorEvent(this: QCanvas): void {
    this.selector.on(
      SELECTOR_EVENT.SELECT_VIEWPORT_ELEMENTS,
      (start?: PointLike, end?: PointLike, event?: ScenePointerEvent) => {
        // Set before the selection changes. It is true only for a real area with selecting
        // enabled; otherwise the selection is cleared, yet the plug-ins are still told.
        this.isFrameSelectMode = !!start && !!end && this.enableSelectElements;
        // With a pointer event the event decides whether to add to the selection; without one the
        // canvas's own multi-select mode does.
        if (start && end && this.enableSelectElements)
          this.selectAreaElements(start, end, event ? this.isMultiSelect(event) : this.isMultiSelectMode);
        else this.clearSelected();
        this.callPlugins('onSelectorEnd', start, end, { enableSelectElements: this.enableSelectElements });
      },
    );
    this.selector.on(SELECTOR_EVENT.SELECTING_VIEWPORT_ELEMENTS, flag => this.modeManager.selectingElements(flag));
  }

  // ---- modes

  setupModeEvent(this: QCanvas): void {
    const { modeManager } = this;
    modeManager.on(MODE_EVENT.CHANGE, ({ mode, subMode, otherData }) =>
      this.emit(MODE_EVENT.CHANGE, mode, subMode, otherData),
    );
    // Plug-ins get the change before the canvas's own listeners. The edit mode change below goes
    // to plug-ins only.
    modeManager.on(MODE_EVENT.SUB_EDIT_MODE_CHANGED, data => {
      this.emit(MESSAGE_TO_PLUGIN, { eventName: MODE_EVENT.SUB_EDIT_MODE_CHANGED, data });
      this.emit(MODE_EVENT.SUB_EDIT_MODE_CHANGED, data);
    });
    modeManager.on(MODE_EVENT.EDIT_MODE_CHANGED, data =>
      this.emit(MESSAGE_TO_PLUGIN, { eventName: MODE_EVENT.EDIT_MODE_CHANGED, data }),
    );
    // A message named after one of the two channels is an envelope: only its `data` is sent, on
    // that channel. Any other request goes whole to the main channel.
    modeManager.on(MESSAGE_TO_MAIN, (message: CanvasRequest) => {
      if (message.eventName === MESSAGE_TO_MAIN) this.emit(MESSAGE_TO_MAIN, message.data);
      else if (message.eventName === MESSAGE_TO_PLUGIN) this.emit(MESSAGE_TO_PLUGIN, message.data);
      else this.emit(MESSAGE_TO_MAIN, message);
    });
  }
}
