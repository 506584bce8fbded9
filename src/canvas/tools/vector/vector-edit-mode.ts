/*
 * Ties the vector plugin to the canvas. Starting the mode builds and registers a plugin, hides the
 * frame and sets the edited display aside; ending it reverses this after the plugin has finished
 * its own work. In between, calls of the canvas are passed on to the plugin or to whichever
 * operator it currently uses, while the canvas mode is kept in step with the operator's model.
 * Loading the module enters the mode in the shared mode table.
 */
import type { PathControlPointType } from '@/geometry/path-edit-data';
import type { ElementRecord, SceneElement } from '../../contracts';
import { EDIT_MODE, SUB_EDIT_MODE, VECTOR_TOOL, VectorModel } from '../../enums';
import { EditMode } from '../modes/edit-mode';
import { SUB_EDIT_MODE_TABLE } from '../modes/mode-table';
import { AnchorPointGraphic } from './anchor-point-graphic';
import { VectorPlugin, type VectorEditOptions } from './vector-plugin';

/** Drawing with the pen and editing the nodes of a path. */
export class VectorEditMode extends EditMode {
  override selectScope: EditMode['selectScope'] = 'tempLayer';
  declare curPlugin: VectorPlugin;

  get curPluginMode(): VectorModel {
    return this.curPlugin.vectorOperatorModel;
  }

  override startMode(options: VectorEditOptions = {}): void {
    this.curPlugin = new VectorPlugin({ ...options });
    this.setupPluginToManagerEvents();
    this.switchToEditMode(options.mode ?? VectorModel.EDITOR);
    this.canvas.showFrame(false);
    this.canvas.register(this.curPlugin);
    this.canvas.refreshGuides();
    this.canvas.setAside(true, this.curPlugin.getEditorOriginDisplay());
    // Neither a path to edit nor a pen to draw one.
    if (this.curPluginMode === VectorModel.EDITOR && this.curPlugin.path.isEmpty && !options.isByHistory)
      this.canvas.backToSelecting({ saveChanged: false, willRecord: false });
  }

  override updateMode(options: VectorEditOptions = {}): void {
    // Asking for the current model, or for none, changes nothing, so the running operator keeps
    // its state.
    if (!options.mode || options.mode === this.curPluginMode) return;
    this.curPlugin.exchangeModel(options);
    this.switchToEditMode(options.mode);
    this.canvas.refreshGuides();
  }

  override endMode(options?: VectorEditOptions): void {
    // Comes first, while the plugin is still registered and can finish its work on the canvas.
    this.curPlugin.beforeExit(options);
    this.canvas.showFrame(true);
    this.canvas.unregister(this.curPlugin);
    this.canvas.backToSelecting({ willRecord: false, autoSelected: true });
    this.canvas.refreshGuides();
    this.canvas.setAside(false);
    this.curPlugin.viewport.updateCursor('default');
  }

  switchToEditMode(model: VectorModel): void {
    // The pen is the one model with its own canvas mode; any other model counts as selecting.
    this.onUpdateNormalMode(model === VectorModel.ADD ? EDIT_MODE.PEN : EDIT_MODE.SELECT);
  }

  /** While one contour holds the selection, a selection rectangle picks only from it. */
  override setSelected(elements: SceneElement[]): void {
    const operator = this.curPlugin.vectorOperator;
    // The cutting tool works without a selection, so one made by the canvas is ignored meanwhile.
    if (operator.isCutting) return;
    const active = operator.findCurActiveLinkList();
    // Handles are dropped, as are anchors of other contours when some contour is active. With no
    // active contour, anchors of any contour pass.
    const anchors = (elements as unknown[]).filter(
      element =>
        element instanceof AnchorPointGraphic &&
        element.isAnchor &&
        (!active.length || active.includes(element.effectData!.node.list!)),
    ) as AnchorPointGraphic[];
    // The mode and the operator each hold the selection, so both are given the same anchors.
    this.selected = anchors;
    operator.selectedDisplays = anchors;
  }

  override removeSelected(): void {
    this.curPlugin.removeSelectedGraphics();
  }

  override updateAnchorType(type: string): void {
    this.curPlugin.vectorOperator.changeSelectedPointType(type as PathControlPointType);
  }

  override toggleTools({ name, args }: { name?: string; args?: { available?: boolean } }): void {
    if (name === VECTOR_TOOL.Cutting) this.toggleCutting(!!args?.available);
  }

  /**
   * Cutting belongs to the node editor. From the pen, the model is exchanged first and the
   * selection carried over.
   */
  toggleCutting(on: boolean): void {
    const { vectorOperator } = this.curPlugin;
    if (on && vectorOperator.mode === VectorModel.ADD) {
      const tools = VECTOR_TOOL.Cutting;
      const options = { mode: VectorModel.EDITOR, willRecord: true, tools };
      const activeNodeTags = [...vectorOperator.selectedTags];
      vectorOperator.updateSubEditMode(SUB_EDIT_MODE.VECTOR_EDITOR, options, { activeNodeTags, tools });
    }
    // Read from curPlugin again, because the operator taken above may have been replaced by the
    // switch.
    this.curPlugin.toggleCutting(on);
  }

  override draft(): ElementRecord | undefined {
    return this.curPlugin.draft();
  }

  override getCurEditorPathInfo() {
    const { path } = this.curPlugin;
    return {
      ...this.curPlugin.getCurEditPaths(),
      curPointCount: path.nodeCount,
      curNodes: path.logs(),
      points: path.snapshot(),
    };
  }
  override recordSimplifyPathLog(nodes: unknown): void {
    this.curPlugin.recordSimplifyPathLog(nodes);
  }
  override updateCurEditorPath(data: { path?: string; points?: unknown[] }): number {
    return this.curPlugin.updateCurEditorPath(data);
  }

  override getCurModeEditDisplayId(): string | null {
    // The canvas may ask before startMode() has created the plugin; null then stands for no edited
    // display.
    return this.curPlugin?.getEditorOriginDisplay()?.id ?? null;
  }
}

// The set names the same two modes that switchToEditMode() chooses between.
SUB_EDIT_MODE_TABLE.VECTOR_EDITOR = {
  mode: VectorEditMode,
  modeConfig: { enableDisplayLayerInteractive: false },
  noAutoFinishModes: new Set([EDIT_MODE.SELECT, EDIT_MODE.PEN]),
};
