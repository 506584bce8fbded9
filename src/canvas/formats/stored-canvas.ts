import { isMatch, uniqBy } from 'lodash-es';
import { nanoid } from 'nanoid';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { GroupMap, SceneElement } from '../contracts';
import { descending } from '../grouping';
import { isTrustedPicture } from '../model/bitmap';
import { checkElementRecords } from '../model/check-record';
import { isPlainRecord } from '../model/deep-copy';
import type { ElementRecord } from '../model/record';
import type { LayerEntry } from '../q-canvas/config-manager';
import type { AddByJSONOptions } from '../q-canvas/elements';
import type { QCanvas } from '../q-canvas/q-canvas';
import { warnOfRepeatedCall } from './call-interval';
import { CanvasJsonConverter, readBitmapFilters } from './filter-lists';

/** A canvas as project files, the crash-recovery cache and the cloud keep it. */
export interface CanvasRecord {
  id: string;
  title: string;
  /** By layer tag, which is the layer's colour. */
  layerData: Record<string, LayerEntry>;
  groupData: GroupMap;
  /** Front-most first. */
  displays: ElementRecord[];
  extendInfo?: { version?: string; rulerPluginData?: unknown; gridOptions?: unknown; [key: string]: unknown };
  [key: string]: unknown;
}

export interface ImportDisplayOptions extends AddByJSONOptions {
  needRecord?: boolean;
  autoSelected?: boolean;
  returnType?: string;
}

/** Canvas event: (records) that were read but could not be turned into elements. They are kept and written back. */
export const RECORDS_UNREADABLE = 'RECORDS_UNREADABLE';

/** Canvas event: (`{id, formerId}` …) of elements whose id another one had, too; their settings need a copy. */
export const IDS_RENEWED = 'IDS_RENEWED';

/** It is there only while it is being written. */
const isEmptyText = (element: SceneElement & { text?: string }): boolean =>
  element.type === DISPLAY_TYPE.TEXT && !element.text?.trim();

/** Its picture or path lies where nobody could fetch it from. Without that, the element would lose its sizes. */
const isOutOfReach = (record: ElementRecord | null): boolean =>
  [record?.base64, record?.dPath].some(
    text => typeof text === 'string' && /^(https?:|\/~\/)/i.test(text) && !isTrustedPicture(text),
  );

/** Nodes, single contours, and a picture whose mask is moved are no elements until their edit ends. */
function withEdited(records: ElementRecord[], edited: ElementRecord | undefined): ElementRecord[] {
  if (!edited) return records;
  const others = records.filter(({ id }) => id !== edited.id);
  // A new one lies above all others.
  const zOrder = edited.zOrder || 1 + ((others[0]?.zOrder as number | undefined) ?? 0);
  const above = others.findIndex(other => (other.zOrder ?? 0) < zOrder);
  return others.toSpliced(above < 0 ? others.length : above, 0, { ...edited, zOrder });
}

export class StoredCanvasMixin {
  exportCanvasJSON(this: QCanvas, options = { texture: true }): ElementRecord[] {
    warnOfRepeatedCall('exportCanvasJSON', 1000);
    return this.recordsOf(this.getInteractiveElements().sort(descending), options);
  }

  /** What is being edited may be no element until that ends. */
  editedElements(this: QCanvas): { id?: string }[] {
    if (this.bitmapMaskEditing) return this.bitmapMaskEditing.selectionTargets;
    const id = this.modeManager.curSubEditMode?.getCurModeEditDisplayId();
    return id ? [{ id }] : [];
  }

  /**
   * Whose records `exportCanvasProjectJSON` gives, without making those, which takes its time with thousands. Whatever is
   * kept beside the record is kept for these, also for the mask of a picture while it is edited. A text is among them before there is something to read.
   */
  storedElements(this: QCanvas): { id?: string }[] {
    const others = this.unreadableRecords.filter(isPlainRecord);
    return uniqBy([...this.getInteractiveElements(), ...this.editedElements(), ...others], 'id');
  }

  /** What is being edited is in it as if the edit ended now. */
  exportCanvasProjectJSON(this: QCanvas, options = { texture: true }): CanvasRecord {
    warnOfRepeatedCall('exportCanvasProjectJSON', 1000);
    const lasting = this.getInteractiveElements().filter(element => !isEmptyText(element));
    const elements = this.recordsOf(lasting.sort(descending), options);
    const own = withEdited(elements, this.recordOfMaskEditing() ?? this.modeManager.curSubEditMode?.draft?.());
    const displays = [...CanvasJsonConverter.getInstance().convertCanvasJSON(own), ...this.unreadableRecords];
    const ruler = this.getPluginByName('ruler');
    return {
      id: this.id,
      title: this.name,
      layerData: this.layerMap,
      groupData: this.groupMap,
      displays: this.unreadableRecords.length
        ? displays.sort((one, other) => (other?.zOrder ?? 0) - (one?.zOrder ?? 0))
        : displays,
      extendInfo: { version: this.version, ...(ruler && { rulerPluginData: ruler.exportPluginData?.() }) },
    };
  }

  /** Adds what a stored canvas holds; the caller starts from an empty one. */
  importCanvasProjectJSON(this: QCanvas, record: CanvasRecord, { needEmit = true, formHistory = false } = {}): void {
    this.id = record.id;
    this.name = record.title;
    this.updateDisplayConfig({
      originLayerData: structuredClone(record.layerData ?? {}),
      groupData: structuredClone(record.groupData ?? {}),
      updateCanvasDisplay: false,
    });
    this.addStored(record.displays ?? [], { needEmit, formHistory });
    const rulerData = record.extendInfo?.rulerPluginData;
    if (rulerData) this.getPluginByName('ruler')?.importPluginData?.(rulerData);
  }

  /** One that could not be shown can be now: it is there as if it had been from the beginning. */
  replaceUnreadable(this: QCanvas, record: ElementRecord, readable: ElementRecord): void {
    if (!this.unreadableRecords.includes(record) || this.getElementById(record.id!)) return;
    this.unreadableRecords = this.unreadableRecords.filter(other => other !== record);
    this.addStored([readable]);
  }

  /** The element gets what it should have had from the beginning, in each state that undo can reach. */
  completeElement(this: QCanvas, id: string, attributes: ElementRecord, inPlaceOf: ElementRecord): void {
    const { initOperation, undoStack, redoStack } = this.operationStack;
    for (const step of [initOperation, ...undoStack, ...redoStack]) {
      const snapshot = step?.curAttributes?.get(id);
      if (snapshot && isMatch(snapshot, inPlaceOf)) Object.assign(snapshot, attributes);
    }
    const element = this.getElementById(id);
    if (element && isMatch(element, inPlaceOf))
      this.updateDisplayObjectsAttributes(attributes, { displayObjectsQuery: [id], needRecordOperationLog: false });
  }

  addStored(this: QCanvas, all: ElementRecord[], { needEmit = true, formHistory = false } = {}): void {
    const away = all.filter(isOutOfReach);
    const near = away.length ? all.filter(display => !away.includes(display)) : all;
    const { records, unreadable, renewedIds } = checkElementRecords(near);
    for (const display of records) display.id ??= nanoid();
    const ids = new Set(
      this.importDisplayJSON(records, {
        createNewID: false,
        createNewGroupTag: false,
        needRecord: false,
        autoSelected: false,
        ignoreUpdateZOrder: true,
        needEmit,
        fromProjectInit: true,
        formHistory,
        returnType: 'id',
      }),
    );
    const sources = near.filter(display => !unreadable.includes(display));
    this.keepUnreadable([
      ...away,
      ...(unreadable as ElementRecord[]),
      ...sources.filter((_, i) => !ids.has(records[i].id!)),
    ]);
    if (renewedIds.length) this.emit(IDS_RENEWED, renewedIds);
  }

  /** What this version can't show belongs to the user all the same. */
  keepUnreadable(this: QCanvas, records: readonly ElementRecord[]): void {
    if (!records.length) return;
    this.unreadableRecords = [...this.unreadableRecords, ...records];
    this.emit(RECORDS_UNREADABLE, records);
  }

  /** Answers the new elements' records, or their ids. */
  importDisplayJSON(
    this: QCanvas,
    records: readonly ElementRecord[] | null | undefined,
    options: ImportDisplayOptions & { returnType: 'id' },
  ): string[];
  importDisplayJSON(
    this: QCanvas,
    records: readonly ElementRecord[] | null | undefined,
    options?: ImportDisplayOptions,
  ): ElementRecord[];
  importDisplayJSON(
    this: QCanvas,
    records: readonly ElementRecord[] | null | undefined,
    options: ImportDisplayOptions = {},
  ): (string | ElementRecord)[] {
    const { needRecord = true, autoSelected = true, returnType = 'json', ...addOptions } = options;
    if (!Array.isArray(records) || !records.length) return [];
    const groupsBefore = new Set(Object.keys(this.groupMap));
    const added = this.addDisplayToContainerByJSON(records.map(readBitmapFilters), addOptions);
    const elements = added.filter(element => element.isVaild?.() !== false);
    for (const element of added) if (!elements.includes(element)) this.removeDisplay(element);
    if (elements.length !== added.length) this.updateLayerMapByInteractiveElements();
    if (autoSelected)
      this.executeSelect(
        elements,
        Object.keys(this.groupMap).filter(tag => !groupsBefore.has(tag)),
      );
    this.recordOperationLog(elements, { needRecord });
    return this.describeAdded(elements, returnType);
  }

  describeAdded(this: QCanvas, elements: SceneElement[], returnType: string): (string | ElementRecord)[] {
    if (returnType === 'json') return this.recordsOf(elements);
    return returnType === 'id' ? elements.map(({ id }) => id) : [];
  }
}
