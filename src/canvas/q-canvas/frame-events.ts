/*
 * Links the selection frame to the rest of the canvas: pointer events on the frame go on to the
 * viewport and to plugins, and its select, change and commit events become canvas events, plugin
 * calls and history steps. While an edit goes on, changes run through reportChange; reportCommit
 * closes the edit and records it. Commands such as align call these two directly, so they serve
 * edits from outside the frame as well. A release reads and resets the press state: `isPointDown`,
 * `pointerId`, `recordPenetrationEle` and `manualSelect`.
 */
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { ElementRecord, SceneElement } from '../contracts';
import { CANVAS_EVENT, DISPLAY_EVENT, EDIT_MODE, GESTURE_EVENT, SUB_EDIT_MODE, TRANSFORMER_EVENT } from '../enums';
import { getMatrixWithin } from '../model/element-transform';
import type { ScenePointerEvent } from '../scene';
import { setMatrixWithin } from './element-placement';
import { openNodes } from './open-nodes';
import type { QCanvas } from './q-canvas';

/** Attributes after whose change the selection frame has to be measured again. */
const FRAME_KEYS = ['x', 'y', 'width', 'height', 'scale', 'pivot', 'offsetX', 'offsetY', 'textsFixupAnchor', 'text'];

/** What the canvas makes of the events of its selection frame, and how it reports changes. */
export class FrameEventsMixin {
  setupTransformEvent(this: QCanvas): void {
    const { transformer, viewport } = this;
    transformer.on(TRANSFORMER_EVENT.SELECT, () => this.reportSelection());
    transformer.on(TRANSFORMER_EVENT.TRANSFORM_CHANGE, (change, _matrix, info) => this.reportChange(change, info));
    transformer.on(TRANSFORMER_EVENT.TRANSFORM_COMMIT, commit => this.reportCommit(commit));
    transformer.on(GESTURE_EVENT.DOUBLE_CLICK, (event: ScenePointerEvent) => this.onTransformerDoubleClick(event));

    transformer.on('pointerdown', (event: ScenePointerEvent) => {
      viewport.emit('pointerdown', event, true);
      // Lets onTransformerRelease tell a release that ends a press on the frame from one whose
      // press began elsewhere.
      transformer.isPointDown = true;
      this.callPlugins('onTransformerPointerDown', event);
    });
    transformer.on('pointermove', (event: ScenePointerEvent) => {
      viewport.emit('pointermove', event, true);
      // The viewport gets the moves of every pointer, plugins just those of the pointer that the
      // frame follows.
      if (event.pointerId === transformer.pointerId) this.callPlugins('onTransformerPointerMove', event);
    });
    transformer.on('pointerMoved', (event: ScenePointerEvent) => {
      if (event.pointerId === transformer.pointerId) this.callPlugins('onTransformerPointerMoved', event);
    });
    const release = (event: ScenePointerEvent) => this.onTransformerRelease(event);
    // A press can end in three ways, and one handler takes them all. If a second of these events
    // follows, `isPointDown` is already false and the handler stops there.
    for (const name of ['pointerup', 'pointercancel', 'pointerupoutside']) transformer.on(name, release);
  }

  reportSelection(this: QCanvas): void {
    const { transformer } = this;
    // Plugins are told below even when `enableEmit` is off. The data is a function, so the summary
    // is built when a listener asks for it, from the selection of that moment.
    if (transformer.enableEmit)
      this.emit(CANVAS_EVENT.SELECT_OBJECT, {
        getData: () => ({ ...this.selectionSummary(), enableCombine: this.isSelectionClosed() }),
      });
    this.callPlugins('onTransformerSelect', transformer);
  }

  selectionSummary(this: QCanvas, options?: { texture: boolean }): ElementRecord {
    return { ...this.getSelectedData(options), enableRedo: this.canRedo, enableUndo: this.canUndo };
  }

  /**
   * `every` is true for an empty list, so the length check is what makes an empty selection count
   * as not closed.
   */
  isSelectionClosed(this: QCanvas): boolean {
    return this.selected.length > 0 && this.selected.every(({ isClosePath }) => isClosePath);
  }

  /** The selection, or what `info` names, has changed, by the frame or otherwise: tells all who follow it. */
  reportChange(
    this: QCanvas,
    change: unknown,
    info: { selectedJSON?: ElementRecord[]; fromTransformer?: boolean } = {},
  ): void {
    const { transformer } = this;
    transformer.update();
    // While it is dragged, the frame has moved along already.
    const moved =
      typeof change === 'object' && change
        ? FRAME_KEYS.some(key => key in change)
        : change === 'matrix' && !info.fromTransformer;
    // `{ x: 5 }` or a `matrix` change from align measures the frame again; `{ fill }`, `group` or
    // a `matrix` change with `fromTransformer` set does not.
    if (moved) transformer.updateGroupBounds();
    this.textCurve?.draw();
    this.bitmapMaskEditing?.preview.follow();
    // onTransformerRelease would select this element, so clearing it keeps a press that has
    // changed something from ending as a click.
    this.recordPenetrationEle = null;
    if (transformer.enableEmit)
      this.emit(
        CANVAS_EVENT.SELECT_OBJECT_TRANSFORMERED,
        { getData: () => this.selectionSummary({ texture: change === 'texture' }) },
        change,
        info,
      );
    this.callPlugins('onTransformerChange', transformer, {
      changeAttrs: change,
      selectedJSON: info.selectedJSON,
      fromTransformer: info.fromTransformer ?? false,
    });
    this.emitThumbnailChanged(info.selectedJSON ?? transformer.selected, change);
  }

  /** A step's new picture comes later: what was read of the element until then had the size and pixels of the old one. */
  reportAwaitedPicture(this: QCanvas, element: SceneElement): void {
    if (!(element as { awaitedPicture?: string }).awaitedPicture) return;
    element.once(DISPLAY_EVENT.TEXTURE_UPDATED, () => {
      // A change given as the string `texture` doesn't make reportChange measure the frame, so
      // that is done here first.
      this.transformer.updateGroupBounds();
      this.reportChange('texture', { selectedJSON: this.recordsOf([element], { texture: true }) });
    });
  }

  /** A change is complete: it becomes a step. */
  reportCommit(this: QCanvas, { displays, type }: { displays?: SceneElement[]; type?: string } = {}): void {
    this.transformer.commit({ type });
    this.textCurve?.draw();
    const elements = displays ?? this.transformer.selected;
    // The whole edit of a mask is one step.
    if (this.bitmapMaskEditing) return;
    // Stays undefined while `enableEmit` is off: no step is recorded here then, but plugins still
    // hear of the commit. Otherwise it is a promise, handed on without waiting for it.
    let id: Promise<unknown> | undefined;
    if (this.transformer.enableEmit) {
      id = this.recordOperationLog(elements, { type });
      this.emitTransformerCommit();
    }
    const selectedJSON = this.recordsOf(elements);
    this.callPlugins('onTransformerCommit', this.transformer, { log: { id }, selectedJSON, type });
  }

  emitTransformerCommit(this: QCanvas, extra: Record<string, unknown> = {}): void {
    this.emit(CANVAS_EVENT.SELECTED_TRANSFORM_COMMIT, { getData: () => this.selectionSummary() }, extra);
  }

  emitThumbnailChanged(this: QCanvas, elements: readonly { id?: string }[], changeAttrs?: unknown): void {
    this.emit(
      CANVAS_EVENT.THUMBNAIL_CHANGED,
      elements.map(({ id }) => id),
      changeAttrs,
    );
  }

  onTransformerRelease(this: QCanvas, event: ScenePointerEvent): void {
    const { transformer, viewport } = this;
    // This comes before the check, so releases of other pointers reach the viewport too, while the
    // frame's own state stays as it is.
    viewport.emit('pointerup', event, true);
    if (!transformer.isPointDown || event.pointerId !== transformer.pointerId) return;
    transformer.isPointDown = false;
    transformer.pointerId = null;
    // If this branch is taken and no element is found, nothing is selected: `recordPenetrationEle`
    // isn't tried as a second choice.
    if (!this.manualSelect && !transformer.isTranslateChange && this.isMultiSelect(event)) {
      const element = this.getPenetrableElement(event);
      if (element) this.multiSelect(element);
    } else if (this.recordPenetrationEle && !this.recordPenetrationEle.destroyed) {
      // A click on the frame, above an element that isn't selected, means that element.
      this.selectSameGroup(this.recordPenetrationEle);
      this.resetPointerOverTarget();
    }
    this.recordPenetrationEle = null;
    this.manualSelect = false;
    this.callPlugins('onTransformerPointerUp', event);
  }

  /** Opens what can be edited inside the selected element. */
  onTransformerDoubleClick(this: QCanvas, event: ScenePointerEvent): void {
    const { transformer, subEditMode } = this;
    if (event.shiftKey || !transformer.enableDBClick || this.editMode !== EDIT_MODE.SELECT) return;
    if (subEditMode === SUB_EDIT_MODE.COMPOUND_PATH_EDIT || subEditMode === SUB_EDIT_MODE.TANGENT_LINE_EDIT) return;
    const [element, ...others] = transformer.selected;
    if (!element || others.length || !element.enableTransform) return;

    if (element.type === DISPLAY_TYPE.TEXT) {
      // The point is copied before the release is emitted, so text editing gets the spot of the
      // double click. That release ends the press through onTransformerRelease before the edit
      // mode changes.
      const globalPoint = event.global.clone();
      transformer.emit('pointerup', event);
      this.moveToDisplayLayer(element);
      this.updateEditMode(EDIT_MODE.SELECT);
      this.updateSubEditMode(SUB_EDIT_MODE.TEXT_EDIT, { target: element, globalPoint, willRecord: true });
    } else if (element.type === DISPLAY_TYPE.BITMAP) {
      if (element.mask) this.onSelectedDoubleClick(element);
    } else if (this.canvasOptions.vectorEditorConfig?.enable) {
      transformer.emit('pointerup', event);
      // `onStart` waits until the nodes have really opened; the double click itself doesn't wait.
      void openNodes(this, element).then(
        isOpen => isOpen && this.canvasOptions.vectorEditorConfig?.lifeCycleConfig?.onStart?.(),
      );
    }
  }

  /** An element inside a container comes out of it and stays where it is. */
  moveToDisplayLayer(this: QCanvas, element: SceneElement): void {
    const { displayLayer } = this.viewport;
    if (element.parent === displayLayer) return;
    // The matrix must be read before the parent changes, because the same local transform would
    // mean another place under a new parent. Writing it back relative to the viewport evens that
    // out.
    const matrix = getMatrixWithin(element, this.viewport);
    displayLayer.addChild(element);
    setMatrixWithin(element, this.viewport, matrix);
  }
}
