import type { PointLike } from '@/geometry/point';
import type { ElementRecord, GroupMap, SceneElement } from '../contracts';
import { BUILD_IN_PLUGIN_EVENT, CANVAS_EVENT, OPERATION_TYPE } from '../enums';
import { ascending } from '../grouping';
import { copyOfRecord } from '../model/record';
import type { QCanvas } from './q-canvas';
import { bringIntoView } from './uncover';
import { moveUnit } from './unit-geometry';

export interface PasteOptions {
  createNewGroupTag?: boolean;
  needRecord?: boolean;
  autoSelected?: boolean;
  /** The groups that were selected when the records were copied, and their entries. */
  groupTags?: readonly string[];
  pasteGroupMap?: GroupMap;
  ignoreUpdateZOrder?: boolean;
  /** Point of the page at which the copies go; without one they lie on their originals. */
  byScreenPosition?: PointLike | null;
  /** What plug-ins added when the records were copied. */
  effectData?: unknown;
  /** They were cut out here: what comes back is the same element, also for whoever knows it by its id. */
  comesBack?: boolean;
}

export class PasteMixin {
  importCopyPasteData(
    this: QCanvas,
    records: readonly ElementRecord[] | null | undefined,
    options: PasteOptions = {},
  ): ElementRecord[] {
    if (!records?.length) return [];
    const groupsBefore = new Set(Object.keys(this.groupMap));
    const added = this.addDisplayToContainerByCopyPasteData(records, options);
    const elements = added.filter(element => element.isVaild?.() !== false);
    for (const element of added) if (!elements.includes(element)) this.removeDisplay(element);
    if (options.byScreenPosition && elements.length)
      moveUnit(this.viewport, elements, this.clientPointToViewportPoint(options.byScreenPosition));

    const actionTag = this.generatorRecordId();
    this.emit(BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_PLUGIN, {
      eventName: CANVAS_EVENT.DISPLAY_PARSE,
      data: {
        addEles: elements.map(({ id, sourceId }) => ({ id, sourceId })),
        actionTag,
        effectData: options.effectData,
      },
    });
    if (options.autoSelected ?? true) {
      this.executeSelect(
        elements,
        Object.keys(this.groupMap).filter(tag => !groupsBefore.has(tag)),
      );
      // Whoever works on a detail stays there.
      bringIntoView(this, elements, 0);
    }
    this.recordOperationLog(elements, {
      type: OPERATION_TYPE.DISPLAY_PARSE,
      needRecord: options.needRecord,
      actionTag,
    });
    return this.recordsOf(elements);
  }

  addDisplayToContainerByCopyPasteData(
    this: QCanvas,
    records: readonly ElementRecord[],
    { createNewGroupTag = true, pasteGroupMap = {}, groupTags = [], ignoreUpdateZOrder, comesBack }: PasteOptions,
  ): SceneElement[] {
    // As for other new elements.
    this.transformer.endDrag();
    const elements = this.createDisplayByCopyPasteData(records, comesBack);
    if (createNewGroupTag) this.regroupCopies(elements, groupTags, pasteGroupMap);
    const hooksLater = { autoSelected: false, ignoreUpdateZOrder: true, ignoreAfterHook: true };
    for (const element of elements) this.addToDisplayLayer(element, hooksLater);
    if (!ignoreUpdateZOrder) {
      this.placeNewElements(elements);
      this.refreshDisplaysAttr(elements);
      // Whole numbers again: the next paste in the same place needs the room between them.
      this.renumber(this.getInteractiveElements().sort(ascending));
    }
    this.afterAddToDisplayLayer(elements);
    return elements;
  }

  createDisplayByCopyPasteData(this: QCanvas, records: readonly ElementRecord[], comesBack = false): SceneElement[] {
    // The second time, and after undo, it is there already.
    const isBack = ({ id }: ElementRecord) => comesBack && id && !this.getElementById(id);
    return records.flatMap(
      record => this.buildElement(isBack(record) ? { ...record, sourceId: record.id } : copyOfRecord(record)) ?? [],
    );
  }
}
