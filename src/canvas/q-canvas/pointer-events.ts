/*
 * Turns the viewport's pointer events into selecting, hovering and drawing, and tells the plug-ins
 * and the canvas's listeners about them. A press, move or release first goes to its handler, whose
 * result decides whether plug-ins hear of it. Between press and release the state lies in fields
 * of the canvas: `pressingPointer` says which pointer is at work, and `hitBlankWhenPointerDown`
 * whether it met nothing. Events forwarded from the selection frame pass through the same handlers
 * but start and end no tool here. Each way of ending a press must reset `pressingPointer`, or
 * moves of other pointers stay ignored.
 */
import type { PointLike } from '@/geometry/point';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { CanvasPlugin, SceneElement } from '../contracts';
import {
  ASSISTANT_EVENT,
  CANVAS_EVENT,
  EDIT_MODE,
  EDIT_MODE_DISPLAY_TYPE,
  GESTURE_EVENT,
  SUB_EDIT_MODE,
} from '../enums';
import { isGrouped } from '../grouping';
import { isRightButton, type ScenePointerEvent } from '../scene';
import type { QCanvas } from './q-canvas';

const CLICK_BLANK_CONFIG = {
  clearSelectedWhenClickBlank: true,
  /** Screen pixels. */
  clickBlankClearMaxMovement: 4,
};

/** A pointer event, or a place in the viewport's coordinates. */
export type PointInput = ScenePointerEvent | { point: PointLike; rightClick?: boolean };

/**
 * Only names that begin with `on` can be called through `callPlugins`.
 */
type PluginHook = keyof CanvasPlugin & `on${string}`;

/** Presses, moves and releases on the canvas: selecting, hovering and drawing. */
export class PointerEventsMixin {
  /** Calls a hook of every plug-in that has it. */
  callPlugins(this: QCanvas, hook: PluginHook, ...args: unknown[]): void {
    // Loops over a copy, since a hook may register a plug-in, which pushes into the same list.
    for (const plugin of [...this.plugins]) plugin[hook]?.(...args);
  }

  setupViewportEvent(this: QCanvas): void {
    const { viewport } = this;
    viewport.on('moved', () => {
      this.callPlugins('onViewportMove', viewport);
      this.emit(CANVAS_EVENT.MOVED);
    });
    viewport.on('moved-end', () => this.emit(CANVAS_EVENT.MOVED_END));
    viewport.on('zoomed', () => {
      const { scaled, minScale, maxScale } = viewport;
      // Scales beyond the limits are not reported, the limits themselves are: with a maximum of 4,
      // a scale of 4 passes and 4.1 doesn't.
      if (scaled < minScale || scaled > maxScale) return;
      this.callPlugins('onViewportScale', viewport);
      this.emit(CANVAS_EVENT.ZOOMED, scaled);
    });
    viewport.on('zoomed-end', () => {
      this.callPlugins('onViewportScaleEnd', viewport);
      this.emit(CANVAS_EVENT.ZOOMED_END);
    });
    viewport.on(ASSISTANT_EVENT.GET_POSITION, position => this.emit(ASSISTANT_EVENT.GET_POSITION, position));
    viewport.on(GESTURE_EVENT.DOUBLE_CLICK, event => this.callPlugins('onViewportDoubleClick', event, viewport));
    this.initEventForMask();

    // `forwarded`: the event belongs to the selection frame, which passes it on.
    viewport.on('pointerdown', (event: ScenePointerEvent, forwarded = false) => {
      if (this.handlePress(event, forwarded)) this.callPlugins('onViewportPointerDown', event, viewport);
    });
    viewport.on('pointermove', (event: ScenePointerEvent, forwarded = false) => {
      if (this.handleMove(event, forwarded)) this.callPlugins('onViewportPointerMove', event, viewport);
    });
    viewport.on('pointerup', (event: ScenePointerEvent, forwarded = false) => {
      if (!this.handleRelease(event, forwarded)) return;
      this.callPlugins('onViewportPointerUp', event, viewport);
      // Comes after the release has been handled, so the press is already over when the new text
      // starts. The point is cloned to be independent of the event.
      if (!this.isDragMode && this.editMode === EDIT_MODE.TEXT && event.button === 0)
        this.startNewText(event.global.clone());
    });
    viewport.on('pointerupoutside', (event: ScenePointerEvent, forwarded = false) => {
      if (this.handleRelease(event, forwarded)) this.callPlugins('onViewportPointerupoutside', event, viewport);
    });
    viewport.on('pointercancel', (event: ScenePointerEvent, forwarded = false) => {
      if (forwarded) return;
      // `false` keeps the active tool's `end` from being called: a cancelled press completes
      // nothing.
      this.endPress(event, false);
      this.callPlugins('onViewportPointerCancel', event, viewport);
    });
  }

  // ---- press

  /** False when the press is not the canvas's business; plug-ins don't hear of it then. */
  handlePress(this: QCanvas, event: ScenePointerEvent, forwarded: boolean): boolean {
    const selecting = this.editMode === EDIT_MODE.SELECT && this.selectsElements();
    // Called for its effect alone; the result is not used.
    if (forwarded && selecting && isRightButton(event)) this.getCurrentPenetrableTargets(event);
    // Takes the focus from a field in the page. The check on `document` lets this run where there
    // is no DOM.
    if (typeof document !== 'undefined') (document.activeElement as HTMLElement | null)?.blur?.();
    // `handleRelease` measures from here how far the pointer has moved.
    this.pointerDownGlobalPos = event.global.clone();
    this.hitBlankWhenPointerDown = false;
    if (event.fingers > 1) {
      this.endPressForPinch(event);
      return false;
    }
    if (forwarded) {
      // A press that has just changed the selection is over with that.
      const element = event.button === 0 && !this.manualSelect ? this.getPenetrableElement(event) : undefined;
      // Remembers an unselected element below the frame, as the frame itself has received the
      // press.
      if (element && !this.selected.includes(element)) this.recordPenetrationEle = element;
      return false;
    }
    // Set only for presses that aren't forwarded; `handleRelease` ignores releases of other
    // pointers.
    this.pressingPointer = event.pointerId;
    // In drag mode no tool starts, yet the plug-ins still hear of the press.
    if (!this.isDragMode) {
      if (this.usesSelectionFrame()) this.handleSelectModePointerDown(event);
      if (event.button === 0 && Object.hasOwn(EDIT_MODE_DISPLAY_TYPE, this.editMode ?? ''))
        this.handleEditModePointerDown(event);
    }
    return true;
  }

  /** Takes back what the pressed pointer has begun, without a step; false when there is nothing to take back. */
  cancelGesture(this: QCanvas): boolean {
    // The frame's drag is tried first, then the sub-edit plug-in; as soon as one of them has
    // cancelled something, the rest stays untouched.
    if (this.transformer.cancelDrag() || this.modeManager.curSubEditMode?.curPlugin?.cancelGesture?.()) return true;
    const { selector, curDisplayObject: drawn } = this;
    // A display object alone isn't enough: without a pressed pointer, or in select mode, it is not
    // a drawing in progress and must not be destroyed.
    const isDrawing = !!drawn && this.pressingPointer !== null && this.editMode !== EDIT_MODE.SELECT;
    if (!isDrawing && !selector.visible) return false;
    if (isDrawing) {
      drawn.destroy({ children: true });
      this.curDisplayObject = undefined;
    }
    selector.done();
    // The release that still follows no longer matches, so `handleRelease` returns before any
    // tool's `end`.
    this.pressingPointer = null;
    return true;
  }

  /** A second finger means the view: what the first one has begun must not go on, nor leave anything behind. */
  endPressForPinch(this: QCanvas, event: ScenePointerEvent): void {
    this.manualSelect = false;
    // With no pressing pointer, lifting the fingers completes nothing.
    this.pressingPointer = this.recordPenetrationEle = null;
    this.selector.done();
    this.transformer.endDrag();
    // Only in drawing modes is the current display object an unfinished drawing that has to go.
    if (Object.hasOwn(EDIT_MODE_DISPLAY_TYPE, this.editMode ?? '')) {
      this.curDisplayObject?.destroy({ children: true });
      this.curDisplayObject = undefined;
    }
    // Plug-ins may have heard the first finger's press and aren't told of the second, so this is
    // how they learn that it is over.
    this.callPlugins('onViewportPointerCancel', event, this.viewport);
  }

  /** Presses reach through to elements: no sub-edit mode, or the one that edits a compound path. */
  selectsElements(this: QCanvas): boolean {
    return !this.subEditMode || this.subEditMode === SUB_EDIT_MODE.COMPOUND_PATH_EDIT;
  }

  /** Settings of the plug-in that does the work of the current sub-edit mode. */
  curEditPluginConf(this: QCanvas): { enableHover: boolean; enableFrameSelection?: boolean } {
    // The plug-in's settings come last and win over the default; without a plug-in, hovering stays
    // enabled.
    return { enableHover: true, ...this.modeManager.curSubEditMode?.curPlugin?.globalConf };
  }

  /**
   * Decides at the press whether a frame may start, and in `activeTool` who gets the moves and the
   * end, so both agree.
   */
  usesSelectionFrame(this: QCanvas): boolean {
    return (
      this.editMode === EDIT_MODE.SELECT ||
      this.editMode === EDIT_MODE.BITMAP_MASK ||
      !!this.curEditPluginConf().enableFrameSelection
    );
  }

  handleSelectModePointerDown(this: QCanvas, event: ScenePointerEvent): void {
    if (this.subEditMode === SUB_EDIT_MODE.TEXT_EDIT) return;
    if (!this.subEditMode) this.removeInvalidSelected();
    // `pierceSelect` already selects here; finding no element is what counts as blank.
    if (event.target && this.selectsElements()) this.hitBlankWhenPointerDown = !this.pierceSelect(event);
    else {
      const { target } = event;
      const onNode = target?.type === DISPLAY_TYPE.ANCHOR_POINT || target?.type === DISPLAY_TYPE.CONTROL_POINT;
      // In the vector editor everything but anchor and control points is blank, so a frame can
      // start on top of the shape.
      this.hitBlankWhenPointerDown =
        target === this.viewport || (this.subEditMode === SUB_EDIT_MODE.VECTOR_EDITOR && !onNode);
    }
    if (!this.hitBlankWhenPointerDown) return;
    // A mouse clears at once. Touch and pen wait for `handleRelease`, so a first finger that turns
    // into a pinch leaves the selection as it was.
    if (!this.isMultiSelect(event) && event.pointerType === 'mouse') this.clearAllSelected();
    if (event.button === 0) this.selector.start(event.getLocalPosition(this.viewport));
  }

  removeInvalidSelected(this: QCanvas): void {
    // Compared with `false`, so elements without this method count as valid.
    const invalid = this.selected.filter(element => element.destroyed || element.isVaild?.() === false);
    if (!invalid.length) return;
    this.selected = this.selected.filter(element => !invalid.includes(element));
    // Destroyed elements only leave the selection; those still present are removed from the canvas
    // as well.
    const present = invalid.filter(({ destroyed }) => !destroyed);
    if (present.length) this.removeElements(present);
  }

  /** The selection of the frame, and that of the mode that works with the selection rectangle. */
  clearAllSelected(this: QCanvas): void {
    this.clearSelected();
    if (this.subEditMode === SUB_EDIT_MODE.COMPOUND_PATH_EDIT || this.curEditPluginConf().enableFrameSelection)
      this.modeManager.curSubEditMode?.setSelected([]);
  }

  /** Selects what lies under the pointer and passes the press on to the frame, so that a drag moves it at once. */
  pierceSelect(this: QCanvas, event: ScenePointerEvent): SceneElement | undefined {
    const element = this.getPenetrableElement(event);
    if (!element) return undefined;
    // Multiple selection goes before groups: with both enabled, the element alone is handed to
    // `multiSelect`.
    if (this.isMultiSelect(event)) this.multiSelect(element);
    else if (this.groupSelectEnabled) this.selectSameGroup(element);
    else this.executeSelect([element], []);
    this.resetPointerOverTarget();
    // Inverting may have deselected the last element; then there is no frame to press.
    if (this.transformer.selected.length) {
      // Set before the emit, because the frame forwards the press and `handlePress` must not
      // record an element for it.
      this.manualSelect = true;
      this.transformer.emit('pointerdown', event);
    }
    return element;
  }

  isMultiSelectKeyDown(this: QCanvas, event: ScenePointerEvent): boolean {
    const source = event.originalEvent as unknown as Record<string, boolean>;
    // Stored even when multiple selection is disabled; only the returned value takes that setting
    // into account. `multiKey` is the name of a property of the original event.
    this.isMutilSelectWithShift = !!source[this.multiKey];
    return !!this.multiSelectEnabled && this.isMutilSelectWithShift;
  }

  isMultiSelect(this: QCanvas, event: ScenePointerEvent): boolean {
    // Read before the `||`, so that the stored key state is renewed in multi-select mode too.
    const keyDown = this.isMultiSelectKeyDown(event);
    return this.isMultiSelectMode || keyDown;
  }

  multiSelect(this: QCanvas, element: SceneElement): void {
    this.isFrameSelectMode = false;
    // Works on a copy, so `this.selected` stays as it was until `executeSelect`.
    const list = this.invertSelect(element, [...this.selected]);
    this.executeSelect(list, this.selectedGroupTags);
  }

  selectSameGroup(this: QCanvas, element: SceneElement): void {
    const grouped = isGrouped(element);
    // The key is the group's tag for a grouped element, otherwise the element's own id.
    this.lastSelectedKey = grouped ? element.groupTag : element.id;
    this.executeSelect(this.getGroupElements(element), grouped ? [element.groupTag] : []);
  }

  // ---- move and release

  handleMove(this: QCanvas, event: ScenePointerEvent, forwarded: boolean): boolean {
    // A press on the frame means what is selected, not what lies below it.
    if (forwarded) this.resetPointerOverTarget();
    if (!event.isInView || forwarded || event.fingers > 1) return false;
    if (this.subEditMode === SUB_EDIT_MODE.VECTOR_EDITOR && this.transformer.selected.length) this.selector.done();
    if (this.isDragMode) return true;
    // A tool also follows the pointer before any press; during one, it follows only the pointer
    // that pressed.
    if (this.pressingPointer === null || this.pressingPointer === event.pointerId)
      this.activeTool()?.update?.(event.getLocalPosition(this.viewport), event);
    this.updateHover(event);
    return true;
  }

  activeTool(this: QCanvas): QCanvas['selector'] | SceneElement | undefined {
    return this.usesSelectionFrame() ? this.selector : this.curDisplayObject;
  }

  updateHover(this: QCanvas, event: ScenePointerEvent): void {
    const mode = this.editMode;
    // No hover while a selection frame is being drawn or the transformer is pressed.
    const hovers =
      (mode === EDIT_MODE.SELECT || mode === EDIT_MODE.BITMAP_MASK) &&
      this.selectsElements() &&
      !this.selector.visible &&
      !this.transformer.isPointDown;
    const element = hovers && this.hoverEnabled ? this.getPenetrableElement(event) : undefined;
    // Selected elements show no hover. An element that is already hovered is left alone, so that
    // the change event isn't sent again at each move; touch and pen only ever clear.
    if (!element || this.selected.includes(element)) this.resetPointerOverTarget();
    else if (event.pointerType === 'mouse' && !this.currentPointerOverTargets.includes(element))
      this.showHover(this.getGroupElements(element));
  }

  handleRelease(this: QCanvas, event: ScenePointerEvent, forwarded: boolean): boolean {
    if (forwarded) return false;
    // Without a recorded press the movement is 0.
    const from = this.pointerDownGlobalPos ?? event.global;
    const movement = Math.hypot(event.global.x - from.x, event.global.y - from.y);
    const hitBlank = this.hitBlankWhenPointerDown;
    // Reset at once, so one blank press can't clear the selection at two releases.
    this.hitBlankWhenPointerDown = false;
    const { clearSelectedWhenClickBlank, clickBlankClearMaxMovement } = CLICK_BLANK_CONFIG;
    // In multi-select mode only a near-still click clears: moving by 3 and 2 gives about 3.6 and
    // clears, 3 and 3 gives about 4.2 and doesn't.
    if (hitBlank && this.isMultiSelectMode && clearSelectedWhenClickBlank && movement <= clickBlankClearMaxMovement)
      this.clearAllSelected();
    if (event.pointerId !== this.pressingPointer) return false;
    const tapped = hitBlank && event.pointerType !== 'mouse';
    if (tapped && !this.isMultiSelectMode) this.clearAllSelected();
    this.endPress(event, true);
    return true;
  }

  endPress(this: QCanvas, event: ScenePointerEvent, completes: boolean): void {
    this.pressingPointer = null;
    if (!this.isDragMode) {
      if (completes) this.activeTool()?.end?.(event.getLocalPosition(this.viewport), event);
      // Sent for cancelled presses too, so that the transformer doesn't stay pressed.
      this.transformer.emit('pointerup', event);
    }
    this.selector.done();
  }

  // ---- hover

  showHover(this: QCanvas, elements: SceneElement[]): void {
    // Listeners get an empty list for the former hover before the new one, and its elements are
    // reset.
    this.resetPointerOverTarget();
    this.currentPointerOverTargets = elements;
    for (const element of elements) element.highlightBound?.();
    this.emit(CANVAS_EVENT.DISPLAYS_HOVER_CHANGED, this.mergeGroups(this.recordsOf(elements)));
  }

  resetPointerOverTarget(this: QCanvas): void {
    if (!this.currentPointerOverTargets.length) return;
    this.emit(CANVAS_EVENT.DISPLAYS_HOVER_CHANGED, []);
    // An element may have been destroyed while it was hovered.
    for (const element of this.currentPointerOverTargets) if (!element.destroyed) element.reset?.();
    this.currentPointerOverTargets = [];
  }

  highlightDisplays(this: QCanvas, ids: string[]): void {
    // Shares its state with the pointer's hover, so the next move over the canvas can replace or
    // clear it.
    this.showHover(this.getViewportDisplayObjects(ids));
  }

  resetHighlightDisplays(this: QCanvas): void {
    this.resetPointerOverTarget();
  }
}
