/*
 * Builds a path one press at a time. A press puts a node beside the selected free end, or starts a
 * contour when there is none; dragging before the release pulls a mirrored pair of handles out of
 * that node, and the release records both as one undo step. The node of the current press is held
 * from press to release or cancel, so either can finish it or take it back. The preview point
 * decides where the anchor lands and whether the press closes the contour instead, which hands the
 * path to the node editor.
 */
import { mirrorPoint } from '@/geometry/bezier';
import type { PointLike } from '@/geometry/point';
import type { SceneElement } from '../../contracts';
import { SUB_EDIT_MODE, VECTOR_CURSOR, VectorModel } from '../../enums';
import { isRightButton, type ScenePointerEvent } from '../../scene';
import { MERGE_DISTANCE } from './edited-path';
import { createPathNode, moveHandle, OUTGOING, setHandles, type PathNodeEntry } from './path-node';
import { VectorEditorBase, type GuideElements } from './vector-editor-base';

/** A press pulls handles out of its anchor only when it is dragged as far as this; screen pixels. */
const HANDLE_DRAG_DISTANCE = 10;

/** The pen: each press adds an anchor at the free end that is selected, or begins a contour. */
export class VectorDrawOperator extends VectorEditorBase {
  readonly mode = VectorModel.ADD;
  /**
   * Where the current press put its anchor, which may be the preview point instead of the pointer.
   * Null between presses; handle pulling is measured from here.
   */
  mouseDownPosition: PointLike | null = null;
  /** Made by the press that is going on. */
  #added: { node: PathNodeEntry; extended: string[] } | null = null;

  /**
   * Ids that selectedFreeEnd() does not accept are dropped again, so the first press begins a
   * contour instead of extending one.
   */
  enter({ selectedIds = [], willRecord }: { selectedIds?: readonly string[]; willRecord?: boolean }): void {
    this.view.sync();
    this.select(selectedIds);
    // Only a free end can be drawn on from.
    if (selectedIds.length && !this.selectedFreeEnd()) this.select([]);
    if (willRecord) this.#recordStart();
    this.changeCursor(VECTOR_CURSOR.anchorAddOfDraw);
  }

  leave(): void {
    this.#added = null;
    this.select([]);
    this.view.hidePreview();
  }

  /**
   * Redo enters the pen with willRecord false, because replaying the step must not push another
   * one.
   */
  #recordStart(): void {
    const { canvas } = this.plugin;
    canvas.recordStep({
      onUndo: () => canvas.backToSelecting({ saveChanged: false, willRecord: false, autoSelected: true }),
      onRedo: () => canvas.updateEdit(SUB_EDIT_MODE.VECTOR_EDITOR, { mode: VectorModel.ADD, willRecord: false }),
    });
  }

  // ---- preview

  /** The end that is being extended. */
  get #extended(): PathNodeEntry | undefined {
    return this.selectedFreeEnd();
  }

  drawAuxiliaryGraphics(point: PointLike | null | undefined): void {
    if (point) this.view.showPreview(point, this.#extended);
  }

  #screenDistance(a: PointLike, b: PointLike): number {
    // Path units times the scale: 4 units at a scale of 2.5 are 10 pixels, which is just enough to
    // pull handles.
    return Math.hypot(a.x - b.x, a.y - b.y) * this.viewport.scaled;
  }

  /** The contour's end that is not being extended, when a press now would join it. */
  #closingEnd(): PathNodeEntry | null {
    const extended = this.#extended;
    const list = extended?.list;
    const at = this.view.previewAt;
    // A single anchor is both head and end, so a contour needs two before it can be closed.
    if (!list || list.length < 2 || !at) return null;
    // The pen may extend from the head as well as from the end, so the target is whichever of the
    // two is not selected.
    const other = extended === list.head ? list.end! : list.head!;
    return this.#screenDistance(at, other.value.position) <= MERGE_DISTANCE ? other : null;
  }
  isClosed(): boolean {
    return !!this.#closingEnd();
  }

  // ---- pointer

  onViewportPointerDown(event: ScenePointerEvent): void {
    if (isRightButton(event)) return;
    const { position } = this.takePosition(event);
    // A finger does not hover before it presses, so its preview could still be at an older place
    // and is moved first.
    if (event.pointerType === 'touch' || !this.view.previewAt) this.drawAuxiliaryGraphics(position);
    // Checked before a node is made: the closing press adds no anchor and leaves #added null.
    if (this.isClosed()) {
      this.closure(true);
      return;
    }
    const at = this.view.previewAt ?? position;
    const extended = this.#extended;
    // The second press of a double click adds nothing.
    if (extended && this.#screenDistance(at, extended.value.position) < MERGE_DISTANCE) return;
    this.mouseDownPosition = at;
    // A node with a successor is the head of its contour, so the new one goes in front of it;
    // otherwise it goes behind. Pressing at (50,150) with the head (100,100) selected gives 50,150
    // then 100,100.
    const beside = extended && (extended.next ? { before: extended } : { after: extended });
    const node = this.path.add(createPathNode(at), beside);
    // The extended end is kept by id because select() below replaces the selection; the undo step
    // and a cancel both need it.
    this.#added = { node, extended: extended ? [extended.value.id] : [] };
    this.view.sync();
    this.select([node.value.id]);
  }

  onViewportPointerMove(event: ScenePointerEvent): void {
    const { position } = this.takePosition(event);
    const added = this.#added;
    if (added && this.mouseDownPosition) {
      const { node } = added;
      const { position: anchor, controlPoints } = node.value;
      const isStill = this.#screenDistance(position, this.mouseDownPosition) < HANDLE_DRAG_DISTANCE;
      // The distance counts only until handles exist. After that they follow the pointer even back
      // close to the anchor.
      if (isStill && !controlPoints[OUTGOING]) return;
      this.view.hidePreview();
      if (controlPoints[OUTGOING]) moveHandle(node, OUTGOING, position);
      else {
        // With the anchor at (150,150) and the pointer at (170,150), the incoming handle lands on
        // (130,150).
        setHandles(node, [mirrorPoint(position, anchor), position], 'MIRROR_ANGLE_AND_LENGTH');
        this.view.showSelection(this.selectedTags);
      }
      this.view.redraw(node);
      this.emitDataToGuideLine();
    } else this.drawAuxiliaryGraphics(position);
    if (!this.viewport.isDragMode)
      this.changeCursor(this.isClosed() ? VECTOR_CURSOR.drawClosed : VECTOR_CURSOR.anchorAddOfDraw);
  }

  onViewportPointerUp(): void {
    this.mouseDownPosition = null;
    const added = this.#added;
    this.#added = null;
    if (!added?.node.list) return;
    const { id } = added.node.value;
    // Recorded at the release, not at the press, so that one step holds the anchor together with
    // the handles pulled from it.
    this.record('ADD', {
      activeNodeTags: [id],
      updateNodes: this.path.logs([added.node]),
      selectedBefore: added.extended,
    });
    this.drawAuxiliaryGraphics(this.view.previewAt);
    this.reportSelection();
  }

  /** The finger was one of two that move the view. */
  override onViewportPointerCancel(): void {
    const added = this.#added;
    this.#added = this.mouseDownPosition = null;
    this.view.hidePreview();
    if (!added?.node.list) return;
    // Nothing was recorded yet, so removing the node and selecting the former end again takes the
    // press back completely.
    this.path.remove(added.node);
    this.view.sync();
    this.select(added.extended);
  }

  // ---- closing and ending

  /** Joins both ends of the contour and hands it over to the node editor. */
  closure(willRecord: boolean): void {
    // Both ends are read before close(), since a closed contour has no free end to find them by.
    const extended = this.#extended;
    const other = this.#closingEnd();
    if (!extended?.list || !other) return;
    extended.list.close();
    const activeNodeTags = [extended.value.id, other.value.id];
    this.view.hidePreview();
    this.view.sync();
    const before = this.plugin.committed;
    this.toModel(VectorModel.EDITOR, false, { activeNodeTags });
    if (!willRecord) return;
    // The switch of model comes before the record, so the committed state from before it is put
    // back for the step to start from. The step goes through plugin.vectorOperator, which is the
    // node editor by now.
    this.plugin.committed = before;
    const selectedBefore = [extended.value.id];
    this.plugin.vectorOperator.record('CLOSE', { activeNodeTags, selectedBefore });
  }

  onEsc({ willRecord = true }: { willRecord?: boolean } = {}): void {
    // With anchors present, Escape only passes on to the node editor with the same selection; a
    // second one there ends the edit.
    if (this.path.isEmpty) this.updateSubEditMode(null, { saveChanged: false, willRecord: true });
    else this.toModel(VectorModel.EDITOR, willRecord, { activeNodeTags: [...this.selectedTags] });
  }

  override removeSelectedGraphics(): void {
    super.removeSelectedGraphics();
    this.afterRestore();
    this.send('CLEAR_LINE');
  }

  override afterRestore(): void {
    this.drawAuxiliaryGraphics(this.view.previewAt);
  }

  elementsToGuidelinePlugin(): GuideElements {
    const added = this.#added?.node.value;
    // Once a handle is pulled it is what moves, so guide lines follow it instead of the preview
    // point.
    const pulled = added?.controlPoints[OUTGOING] ? this.view.graphic(added.cpIds[OUTGOING]!) : undefined;
    const moving = pulled ?? this.view.previewPoint;
    return {
      selected: (moving ? [moving] : []) as SceneElement[],
      unSelected: this.otherAnchors(this.selectedDisplays),
      extraElements: this.otherElements(),
    };
  }
}
