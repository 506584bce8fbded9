/*
 * Tries out arrays of copies on a temporary layer and then accepts or drops them.
 * `batchCreateOnTemp` can be called repeatedly: the first call notes and hides the sources, later
 * calls build new copies from those same sources. `finishBatchCreate` ends the trial, either
 * showing the sources as before or putting the copies in their place as one undo step. The state
 * of a trial is kept per canvas and discarded at the end.
 */
import type { ElementRecord, SceneElement } from '../contracts';
import { DISPLAY_CONTAINER, OPERATION_TYPE } from '../enums';
import type { ArrayOptions } from '../tools/arrays';
import { idsOf } from './display-layer';
import type { QCanvas } from './q-canvas';

/** State of the array that is being tried out. */
class ArrayPreview {
  /**
   * True from the first trial until the finish; it keeps the sources from being noted twice.
   */
  editing = false;
  sourceDisplays: SceneElement[] = [];
  /** How visible each source was before the preview hid it. */
  sourceDisplaysVisibleState: Record<string, boolean> = {};
}

/**
 * Each canvas has its own trial, and the weak key lets the state go together with its canvas.
 */
const previews = new WeakMap<QCanvas, ArrayPreview>();
const previewOf = (canvas: QCanvas) => {
  if (!previews.has(canvas)) previews.set(canvas, new ArrayPreview());
  return previews.get(canvas)!;
};

/** Arrays: many elements from a few, in rows or around a point. */
export class BatchCreateMixin {
  /**
   * Accessors can't declare a `this` parameter in TypeScript, hence the cast.
   */
  get editing(): boolean {
    return previewOf(this as unknown as QCanvas).editing;
  }
  get sourceDisplays(): SceneElement[] {
    return previewOf(this as unknown as QCanvas).sourceDisplays;
  }
  get sourceDisplaysVisibleState(): Record<string, boolean> {
    return previewOf(this as unknown as QCanvas).sourceDisplaysVisibleState;
  }

  /** Shows the array in place of the selection, which is hidden until the user has decided. */
  batchCreateOnTemp(this: QCanvas, type: string, params: unknown): void {
    const { batchCreate, selected } = this;
    const preview = previewOf(this);
    batchCreate.reset();
    // Only the first call notes the sources. By the second they are hidden, so noting them again
    // would store false and leave them hidden after cancelling.
    if (!preview.editing) {
      preview.sourceDisplays = [...selected];
      preview.sourceDisplaysVisibleState = Object.fromEntries(selected.map(({ id, visible }) => [id, visible]));
      for (const element of selected) element.visible = false;
      this.setEnableTransformer(false);
      preview.editing = true;
    }
    // A source may have been destroyed since the trial began, and such elements are left out.
    const records = this.recordsOf(
      preview.sourceDisplays.filter(({ destroyed }) => !destroyed),
      { texture: true },
    );
    const bounds = this.getDisplaysBounds(preview.sourceDisplays);
    for (const copy of batchCreate.create(type, records, bounds, params as ArrayOptions)) {
      const elements = this.addDisplayToContainerByJSON(copy, {
        createNewID: false,
        createNewGroupTag: true,
        container: DISPLAY_CONTAINER.TEMP_LAYER,
      });
      batchCreate.appendToTemp(elements);
    }
  }

  finishBatchCreate(
    this: QCanvas,
    { cancel = true, groupTogether = false } = {},
  ): { res: ElementRecord[]; matrixResult: string[][]; descriptionResult: string[] } {
    const { batchCreate } = this;
    const preview = previewOf(this);
    const { sourceDisplays, sourceDisplaysVisibleState } = preview;
    // Copied, because the list is cleared before this method ends.
    const added = [...batchCreate.temp];
    // Accepting an empty array counts as cancelling; otherwise the sources would vanish with
    // nothing in their place.
    const accepts = !cancel && added.length > 0;
    if (!accepts) for (const source of sourceDisplays) source.visible = sourceDisplaysVisibleState[source.id] ?? true;
    const res = accepts ? this.acceptArray(added, sourceDisplays, groupTogether) : [];
    previews.delete(this);
    if (!accepts) for (const element of added) element.removeFromParent();
    // Switched back on only if a trial had switched it off.
    if (preview.editing) this.setEnableTransformer(true);
    batchCreate.clearTemp(!accepts);
    const { matrixResult, descriptionResult } = batchCreate;
    // The lists are copied before the reset that follows.
    const result = { res, matrixResult: [...matrixResult], descriptionResult: [...descriptionResult] };
    batchCreate.reset();
    return result;
  }

  acceptArray(
    this: QCanvas,
    added: SceneElement[],
    sources: readonly SceneElement[],
    groupTogether: boolean,
  ): ElementRecord[] {
    // Order and selection are left alone for each copy and settled once for all of them below.
    for (const element of added) this.addToDisplayLayer(element, { autoSelected: false, ignoreUpdateZOrder: true });
    const tag = groupTogether ? this.createGroupByZOrder(added) : '';
    this.refreshDisplayListZOrder();
    // Every copy came with the number of its original; undo needs one for each.
    this.renumber(this.getInteractiveElements());
    // Read before `executeSelect` changes the selection, as undo needs the earlier tags.
    const prevSelectedGroupTags = [...this.selectedGroupTags];
    this.refreshDisplaysAttr(added);
    // Taken after renumbering, so the returned records describe the copies in their final order.
    const res = this.recordsOf(added);
    this.executeSelect(added, [tag]);

    const type = OPERATION_TYPE.BATCH_CREATE;
    const actionTag = this.generatorRecordId();
    const addIDs = idsOf(added);
    const removeIDs = idsOf(sources);
    this.sendOperationMessage(type, { addIDs, removeIDs }, 'before', actionTag);
    // The sources go only now, between two messages with the same tag, so listeners can match both
    // ends of the exchange.
    if (removeIDs.length) this.removeElements(removeIDs);
    this.sendOperationMessage(type, { addIDs, removeIDs }, 'after', actionTag);
    // Copies and removed sources share one record, which lets a single undo reverse the whole
    // exchange.
    this.recordOperationLogWithProps(
      added,
      {
        prevSelectedIDs: removeIDs,
        nextSelectedIDs: addIDs,
        prevSelectedGroupTags,
        nextSelectedGroupTags: [tag],
      },
      { type, actionTag, effectData: { removeIDs } },
    );
    return res;
  }
}
