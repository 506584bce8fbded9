import EventEmitter from 'eventemitter3';
import { getPathDomBBox } from '@/geometry/path-bounds';
import { PathData } from '@/geometry/path-data';
import type { PathEditData } from '@/geometry/path-edit-data';
import type { PointLike } from '@/geometry/point';
import type {
  CanvasPlugin,
  ElementRecord,
  ModeOptions,
  OperationRecord,
  PluginMessage,
  SceneElement,
  ToolCanvas,
} from '../../contracts';
import {
  BUILD_IN_PLUGIN_EVENT,
  CANVAS_EVENT,
  GESTURE_EVENT,
  MODE_EVENT,
  OPERATION_TYPE,
  SUB_EDIT_MODE,
  VECTOR_DRAW_TRACKING_EVENT,
  VECTOR_PLUGIN_NAME,
  VECTOR_TRACKING_EVENT,
  VectorModel,
  type VECTOR_RECORD_TYPE,
} from '../../enums';
import { getMatrixWithin } from '../../model/element-transform';
import type { SceneNode, ScenePointerEvent } from '../../scene';
import { GUIDE_LINE_MESSAGE, GUIDE_LINE_MODEL, GuidelineTrigger } from '../settings';
import type { SelectionTransformer } from '../transformer/selection-transformer';
import type { CanvasViewport } from '../view/canvas-viewport';
import { EditedElement, type EditedElementMemory } from './edited-element';
import { EditedPath, MERGE_DISTANCE, type ContourSnapshot } from './edited-path';
import { PathView } from './path-view';
import { VectorDrawOperator } from './vector-draw-operator';
import { VectorEditOperator } from './vector-edit-operator';
import type { VectorEditorBase, VectorState } from './vector-editor-base';

const { MESSAGE_TO_MAIN, MESSAGE_TO_MANAGER, MESSAGE_TO_PLUGIN } = BUILD_IN_PLUGIN_EVENT;

export interface VectorEditOptions extends ModeOptions, EditedElementMemory {
  mode?: VectorModel;
  /** The element to edit, or its id. */
  display?: SceneElement | string;
  /** Its path, when it is at hand; in the element's coordinates unless `needTransform` is false. */
  pathPoints?: PathEditData;
  needTransform?: boolean;
  /** Its nodes, when they are known: from an earlier edit, or because a long path has been read beforehand. */
  contours?: ContourSnapshot;
  selectedIds?: readonly string[];
  activeNodeTags?: readonly string[];
  willRecord?: boolean;
  isByHistory?: boolean;
  saveChanged?: boolean;
  tools?: string;
  layerColor?: string;
}

/** Holds the path that is being drawn or edited, and lets the pen or the node editor work on it. */
export class VectorPlugin extends EventEmitter implements CanvasPlugin {
  readonly name = VECTOR_PLUGIN_NAME;
  readonly type = 'build-in';
  readonly path = new EditedPath();
  viewport!: CanvasViewport;
  canvas!: ToolCanvas;
  view!: PathView;
  vectorOperator!: VectorEditorBase;
  selectedTags: readonly string[] = [];
  /** The state after the last step. */
  committed!: VectorState;
  #edited!: EditedElement;
  /** The press that opened the edit reaches it, too. */
  #openedAt = -1;

  constructor(public options: VectorEditOptions = {}) {
    super();
  }

  get model(): VectorModel {
    return this.vectorOperatorModel;
  }
  get vectorOperatorModel(): VectorModel {
    return this.vectorOperator?.mode ?? this.options.mode ?? VectorModel.EDITOR;
  }

  // ---- beginning

  init(viewport: CanvasViewport, _transformer: SelectionTransformer, canvas: ToolCanvas): void {
    this.viewport = viewport;
    this.canvas = canvas;
    const { options } = this;
    options.layerColor = this.getCurLayerColor();
    this.#edited = new EditedElement(canvas, viewport, options.display, options);
    if (options.contours) this.path.restore(options.contours);
    else this.#readPath();
    this.view = new PathView(
      this.path,
      options.layerColor ? Number(options.layerColor) : undefined,
      () => viewport.scaled,
      anchor => anchor.on(GESTURE_EVENT.DOUBLE_CLICK, () => this.vectorOperator.onPointDoubleClick(anchor)),
      () => viewport.getViewBounds(),
    );
    this.#takeOperator(options.mode ?? VectorModel.EDITOR);
    this.committed = this.#state();
    this.#edited.begin(this.committed.contours);
    if (this.model === VectorModel.EDITOR && !options.isByHistory)
      this.vectorOperator.reportEventTracking(VECTOR_TRACKING_EVENT.parseNode, { pointCount: this.path.nodeCount });
  }

  getCurLayerColor(): string | undefined {
    return this.canvas.currentLayer()?.layerColor?.replace('#', '0x');
  }

  getEditorOriginDisplay(): SceneElement | undefined {
    return this.#edited.element;
  }

  #readPath(): void {
    const display = this.getEditorOriginDisplay();
    const { pathPoints = display?.toPathData().toPathEditData(), needTransform = true } = this.options;
    if (!pathPoints) return;
    const matrix = needTransform && display ? getMatrixWithin(display, this.viewport) : null;
    this.path.read(pathPoints.contours, point => (matrix ? matrix.apply(point) : point));
  }

  initViewportDisplay(): { display: SceneNode; targetContainer: string } {
    const display = this.getEditorOriginDisplay();
    if (display) {
      display.alpha = 0;
      this.#openedAt = performance.now();
    }
    const { selectedIds, activeNodeTags, willRecord = !!this.options.display } = this.options;
    this.vectorOperator.enter({ selectedIds: selectedIds ?? activeNodeTags, willRecord });
    return { display: this.view.container, targetContainer: 'tempLayer' };
  }

  // ---- the pen and the node editor

  #takeOperator(mode: VectorModel): void {
    const Operator = mode === VectorModel.ADD ? VectorDrawOperator : VectorEditOperator;
    this.vectorOperator = new Operator(this, this.options);
    this.vectorOperator.on(MESSAGE_TO_MANAGER, message => this.emit(MESSAGE_TO_MANAGER, message));
  }

  /** Hands the path from the one to the other. */
  exchangeModel({ mode, selectedIds }: VectorEditOptions = {}): void {
    const next = mode ?? (this.model === VectorModel.ADD ? VectorModel.EDITOR : VectorModel.ADD);
    if (next === this.model) return;
    this.vectorOperator.leave();
    this.#takeOperator(next);
    this.vectorOperator.enter({ selectedIds });
    this.committed = { ...this.committed, mode: next };
  }

  // ---- steps

  #state(tools?: string): VectorState {
    const { mode } = this.vectorOperator;
    return { mode, contours: this.path.snapshot(), selected: [...this.selectedTags], tools };
  }

  record(
    action: VECTOR_RECORD_TYPE,
    { tools, ...fields }: Record<string, unknown> & { tools?: string },
    selectedBefore: readonly string[],
  ): void {
    const before: VectorState = { ...this.committed, selected: selectedBefore };
    const after = (this.committed = this.#state(tools));
    this.#edited.followNotes(() => this.#outline(this.path));
    // Each entry into the mode has a plug-in of its own: the step works on the one that is there when it is undone.
    const restore = (state: VectorState) => () =>
      (this.canvas.editingPlugin() as VectorPlugin | undefined)?.restore?.(state);
    this.canvas.recordStep({ action, ...fields, tools, onUndo: restore(before), onRedo: restore(after) });
  }

  /** Undoing the next step leads back to the path as it is now. */
  commitContours(): void {
    this.committed = { ...this.committed, contours: this.path.snapshot() };
  }

  restore(state: VectorState): void {
    const { mode, contours, selected, tools } = state;
    if (mode !== this.model) {
      this.canvas.updateEdit(SUB_EDIT_MODE.VECTOR_EDITOR, { mode, willRecord: false, tools });
    }
    this.path.restore(contours);
    this.view.sync();
    this.vectorOperator.select(selected);
    this.vectorOperator.afterRestore();
    this.committed = state;
    this.#edited.followNotes(() => this.#outline(this.path));
  }

  // ---- from the canvas

  onViewportScale(): void {
    this.view.updateScale();
    this.view.follow(this.selectedTags);
  }
  onViewportMove(): void {
    this.view.follow(this.selectedTags);
  }
  onViewportPointerDown(event: ScenePointerEvent): void {
    if (event.originalEvent.timeStamp > this.#openedAt) this.vectorOperator.onViewportPointerDown(event);
  }
  onViewportPointerMove(event: ScenePointerEvent): void {
    this.vectorOperator.onViewportPointerMove(event);
  }
  onViewportPointerUp(event: ScenePointerEvent): void {
    this.vectorOperator.onViewportPointerUp(event);
  }
  onViewportPointerupoutside(event: ScenePointerEvent): void {
    this.onViewportPointerUp(event);
  }
  onViewportPointerCancel(event: ScenePointerEvent): void {
    this.vectorOperator.onViewportPointerCancel(event);
  }
  /** Brings the path back to the last step while an anchor is being moved. */
  cancelGesture(): boolean {
    if (!this.vectorOperator.forgetPress()) return false;
    this.restore(this.committed);
    return true;
  }
  onViewportDoubleClick(): void {
    this.vectorOperator.onViewportDoubleClick();
  }

  onMessage({ eventName, data }: PluginMessage): void {
    if (eventName === MODE_EVENT.SELECT_ATTR_CHANGED) this.setAdsorptionPosition(data.attrs);
    else if (eventName === 'UPDATE_INTERNAL_DATA') {
      const { HOVER, DOWN } = GuidelineTrigger;
      this.emit(MESSAGE_TO_PLUGIN, {
        eventName: GUIDE_LINE_MESSAGE.TOGGLE_MODEL,
        data: {
          model: GUIDE_LINE_MODEL.VECTOR_EDITOR,
          guideLineTriggerModel: this.model === VectorModel.ADD ? HOVER : DOWN,
          ...this.vectorOperator.elementsToGuidelinePlugin(),
        },
      });
    }
  }

  setAdsorptionPosition({ x, y }: PointLike): void {
    this.vectorOperator.adsorptionPosition = { x, y };
  }
  align(type: string): void {
    this.vectorOperator.align(type);
  }
  translateSelected(delta: { x?: number; y?: number; deltaX?: number; deltaY?: number }): void {
    this.vectorOperator.translateDisplays({ deltaX: delta.deltaX ?? delta.x, deltaY: delta.deltaY ?? delta.y });
  }
  updateDisplayObjectsAttributes(attributes: ElementRecord, { needRecord }: { needRecord?: boolean } = {}): void {
    this.vectorOperator.updateDisplayObjectsAttributes(attributes, { willRecord: needRecord });
  }
  removeSelectedGraphics(): void {
    this.vectorOperator.removeSelectedGraphics();
  }
  selectingElements(flag: boolean): void {
    this.vectorOperator.isSelecting = flag;
  }
  toggleCutting(on: boolean): void {
    this.vectorOperator.toggleCutting(on);
  }
  onEsc(options?: { isHotKey?: boolean }): void {
    this.vectorOperator.onEsc(options);
  }

  // ---- simplifying

  getCurEditPaths(): { path: string; diagonal: number } {
    const path = this.path.toPathString();
    const { width, height } = path ? getPathDomBBox(path) : { width: 50, height: 50 };
    return { path, diagonal: Math.hypot(width, height) };
  }

  /** Puts another path in the place of the edited one, without a step. */
  updateCurEditorPath({ path, points }: { path?: string; points?: unknown[] }): number {
    if (path) {
      const { contours } = new PathData().addString(path).toPathEditData();
      this.path.read(contours.filter(nodes => nodes.length > 1));
    } else this.path.restore((points ?? []) as ContourSnapshot);
    this.view.sync();
    this.vectorOperator.select([]);
    return this.path.nodeCount;
  }

  recordSimplifyPathLog(simplifiedNodes: unknown): void {
    const change = { activeNodeTags: [], updateNodes: this.path.logs(), simplifiedNodes };
    this.vectorOperator.record('SIMPLIFY_POINT', change);
  }

  // ---- ending

  beforeExit({ isByHistory = false, willRecord = !isByHistory, saveChanged = true }: VectorEditOptions = {}): void {
    const { vectorOperator, model } = this;
    const state = this.#state();
    vectorOperator.leave();
    const isPen = model === VectorModel.ADD;
    const update = [{ id: this.#edited.memory.origin?.id }];
    const operation = { name: isPen ? 'vectorAdd' : 'vectorEditor', stage: 'beforeEnd', data: { update } };
    this.emit(MESSAGE_TO_MAIN, { eventName: CANVAS_EVENT.OPERATION_EXEC, data: operation });
    // Its points are no elements of the canvas.
    this.view.container.removeFromParent();
    const saved = this.saveEditObject({ saveChanged });
    if (willRecord) this.#recordExit(state, saved);
    if (willRecord && isPen) vectorOperator.reportEventTracking(VECTOR_DRAW_TRACKING_EVENT.exitVectorDraw);
  }

  /** A stray click of the pen leaves nothing behind; short lines that were there stay, however far away they are seen. */
  #outline(path: EditedPath): string {
    return path.toPathString(this.model === VectorModel.ADD ? MERGE_DISTANCE / this.viewport.scaled : 0);
  }

  draft(): ElementRecord | undefined {
    // Since the last step, a panel may have been trying another path.
    const { contours } = this.committed;
    if (this.#edited.isAsFound(contours)) return undefined;
    const path = new EditedPath();
    path.restore(contours);
    const dPath = this.#outline(path);
    if (!this.#edited.hasSuccessor(contours, dPath)) return undefined;
    const element = this.#edited.createSuccessor(contours, dPath);
    const record = element?.toJSON();
    element?.destroy();
    return record;
  }

  /** Puts the path in the place of the edited element, which is there until its successor is ready. */
  saveEditObject({ saveChanged }: { saveChanged: boolean }): SceneElement | undefined {
    const edited = this.getEditorOriginDisplay();
    const contours = this.path.snapshot();
    if (saveChanged && this.#edited.isAsFound(contours)) {
      this.canvas.pick(edited, false);
      return edited;
    }
    const dPath = this.#outline(this.path);
    const hasSuccessor = saveChanged && this.#edited.hasSuccessor(contours, dPath);
    const saved = hasSuccessor ? this.#edited.createSuccessor(contours, dPath) : undefined;
    // Rather the old path than none.
    if (hasSuccessor && !saved) return undefined;
    this.#edited.remove();
    if (!saved) return undefined;
    const hasPlace = !!(edited ?? this.#edited.memory.origin);
    this.canvas.add(saved, { autoSelected: true, ignoreUpdateZOrder: hasPlace });
    handOverGradientLine(edited, saved);
    return saved;
  }

  #recordExit({ mode, contours, selected }: VectorState, saved: SceneElement | undefined): void {
    const reenter: VectorEditOptions = {
      mode,
      contours,
      display: saved?.id ?? this.#edited.memory.origin?.id,
      ...this.#edited.memory,
      activeNodeTags: selected,
      willRecord: false,
      isByHistory: true,
    };
    const step: OperationRecord = {
      action: 'EXIT_VECTOR_EDIT',
      activeNodeTags: selected,
      contours,
      subEditModeName: mode,
      onUndo: () => {
        this.canvas.updateEdit(SUB_EDIT_MODE.VECTOR_EDITOR, { ...reenter });
        return { skipRedraw: true };
      },
      onRedo: () => this.canvas.updateEdit(null, { saveChanged: false, isByHistory: true }),
    };
    const options = { type: OPERATION_TYPE.VECTOR_EDITOR_EXIT, actionTag: this.canvas.recordId() };
    this.canvas.record(saved ? [saved] : [], step, options);
  }

  destroy(): void {
    const display = this.getEditorOriginDisplay();
    if (display) display.alpha = 1;
    this.view.destroy();
  }
}

interface GradientLine {
  replaceAttachedDisplay?(next: SceneElement, previous: SceneElement): void;
  updateEndPoints(rotation: number): void;
}

function handOverGradientLine(from: SceneElement | undefined, to: SceneElement): void {
  const line = from?.scaleLine as GradientLine | null | undefined;
  if (!line) return;
  line.replaceAttachedDisplay?.(to, from!);
  to.scaleLine = line;
  line.updateEndPoints(0);
}
