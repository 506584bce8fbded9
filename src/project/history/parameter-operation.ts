import { cloneDeep, isPlainObject } from 'lodash-es';
import { nextTick } from 'vue';
import { deepCopy } from '@/canvas/model/deep-copy';
import type { ElementRecord } from '@/canvas/model/record';
import { validate } from '@/platform/uuid';
import { ActionType, operationName } from '@/project/history/names';
import { DATA_SOURCE_EVENTS } from '@/protocol/processing';
import { OperationEventType, OperationSourceType } from '@/recovery/sync-names';
import { QCanvasManager } from '../canvases/registry';
import { neighbours } from '../neighbours';
import { useEditorState } from '../stores/editor-state';
import { handleValidateMaterialType } from '../stores/processing-param-store';
import type { OperationCanvas, OperationRecord } from './history-manager';
import { pushUnlessRepeated } from './operation-store';
import { valueOfOne, valuesOfEach, type ChangingValue } from './values-before';

export type ApplyValue = (key: string, value: any, effectValues?: Record<string, any>) => unknown;

/** A value that a form is about to change. */
export interface FormChange extends ChangingValue {
  value: unknown;
  /** For undo and redo. */
  apply: ApplyValue;
}

export interface ParameterChange {
  selectedObjIds: string[];
  keyName: string;
  preValue: any;
  curValue: any;
  canvasInfo: OperationCanvas;
  objectInfoList: ElementRecord[];
  callback: ApplyValue;
  effectValues?: Record<string, any>;
}

const { PROCESS_DATA } = OperationSourceType;

/** The records of elements, and how these look. */
function recordsOf(ids: readonly string[]) {
  const data = neighbours.device.dataSource?.getProcessingData?.();
  if (!data) return undefined;
  const entries = ids.flatMap(id =>
    data[id] ? [{ displayId: id, key: '', value: deepCopy(data[id]) as unknown }] : [],
  );
  return { entries, looks: QCanvasManager.canvas?.getMultiDisplayConfig(ids) ?? [] };
}

/** A change of the processing parameters of elements. */
class AddParameterPanelCommand implements OperationRecord {
  id?: string;
  readonly opeName = operationName(PROCESS_DATA, OperationEventType.MODIFY);
  readonly sourceType = PROCESS_DATA;
  readonly actionType = ActionType.DATA_CHANGE;
  readonly canvasInfo: OperationCanvas;
  readonly objectInfoList: ElementRecord[];
  readonly keyName: string;
  preValue: any;
  curValue: any;
  /** Whole records: what several values have done together can't be undone one by one. */
  #before = recordsOf((neighbours.device.dataSource?.elements ?? []).map(({ id }) => id));
  #after: ReturnType<typeof recordsOf>;

  constructor(private readonly change: ParameterChange) {
    this.canvasInfo = change.canvasInfo;
    this.objectInfoList = change.objectInfoList;
    this.keyName = change.keyName;
    this.preValue = change.preValue;
    this.curValue = change.curValue;
  }

  /** The machine has changed: from now on only the way of processing goes back and forth. */
  forgetRecords(): void {
    this.#before = undefined;
    this.#after = undefined;
  }

  undo(): unknown {
    const { preValue } = this;
    this.#after = this.#before && recordsOf(this.#before.entries.map(({ displayId }) => displayId));
    if (this.#before) return this.#restore(this.#before);
    if (this.keyName === 'processingType') return this.#restoreTypes(preValue);
    if (Array.isArray(preValue) && this.change.selectedObjIds.length > 1) return this.#restoreEach(preValue);
    const { key, effectValues, ...rest } = isPlainObject(preValue) ? preValue : ({} as Record<string, any>);
    // The value may be 0 or false.
    return this.#apply(key || this.keyName, 'value' in rest ? rest.value : preValue, effectValues);
  }

  redo(): unknown {
    // The panel may not have followed the selection yet, and would change other elements.
    if (this.#after?.entries.length) return this.#restore(this.#after);
    if (this.keyName === 'processingType') return this.#restoreTypes(this.curValue);
    return this.#apply(this.keyName, this.curValue, this.change.effectValues);
  }

  #restore({ entries, looks }: NonNullable<ReturnType<typeof recordsOf>>): void {
    this.#restoreEach(entries);
    const { canvas } = QCanvasManager;
    canvas?.updateMultiDisplayConfig(looks);
    const selectedJSON = canvas?.getMultiDisplayJSON(looks.map(({ id }) => id));
    canvas?.reportChange('isFill', { selectedJSON });
  }

  /** One for all elements, or a list. */
  #restoreTypes(types: any): void {
    const { selectedObjIds } = this.change;
    const value: unknown = types?.value ?? types;
    this.#restoreEach(
      Array.isArray(types) ? types : selectedObjIds.map(displayId => ({ displayId, key: this.keyName, value })),
    );
  }

  #restoreEach(entries: { displayId: string; key: string; value: unknown }[]): void {
    const { dataSource } = neighbours.device;
    const { canvas } = QCanvasManager;
    canvas?.updateSelectedByIds(entries.map(({ displayId }) => displayId));
    for (const { displayId, key, value } of entries)
      if (key === 'processingType') dataSource?.setProcessingType?.(displayId, value);
      else dataSource?.resetObjProcessingData?.(displayId, cloneDeep(value));
    // Another machine may not have this way of processing.
    dataSource?.checkProcessingType?.();
    dataSource?.showProcessing?.(entries.map(({ displayId }) => displayId));
    for (const event of Object.values(DATA_SOURCE_EVENTS))
      if (event !== DATA_SOURCE_EVENTS.KNIFE_COMBINE_MATERIAL_TOAST) dataSource?.emit?.(event);
  }

  async #apply(key: string, value: any, effectValues?: Record<string, any>): Promise<void> {
    QCanvasManager.canvas?.updateSelectedByIds(this.change.selectedObjIds);
    // The panel works on what it has selected.
    await nextTick();
    const applied = key === 'materialType' && validate(value?.type) ? handleValidateMaterialType(value) : value;
    await this.change.callback(key, applied, effectValues);
  }
}

/** Records changes of the parameter panel; called before they are applied. */
export const useParameterPanelOperation = () => {
  function recordHistory(change: ParameterChange): void {
    const { selectedObjIds, keyName, curValue, canvasInfo, objectInfoList, effectValues } = change;
    pushUnlessRepeated(new AddParameterPanelCommand(change), {
      selectedObjIds,
      keyName,
      curValue,
      canvasInfo,
      objectInfoList,
      effectValues,
    });
  }

  async function formatRecordHistory(change: FormChange): Promise<void> {
    const { dataSource, key, value, effectValues, apply } = change;
    if (neighbours.device.ext?.excludeParamOperation?.(key)) return;
    const elements = dataSource.elements ?? [];
    const isSingle = elements.length === 1;
    if (isSingle && key === 'saveParam') return;
    const editor = useEditorState();
    recordHistory({
      selectedObjIds: elements.map(({ id }) => id),
      keyName: key,
      preValue: isSingle ? valueOfOne(change) : valuesOfEach(dataSource, key),
      curValue: value,
      callback: apply,
      effectValues,
      canvasInfo: { id: dataSource.canvasId ?? editor.currentId, title: editor.canvasName ?? '' },
      objectInfoList: cloneDeep(editor.selected.data),
    });
  }

  return { formatRecordHistory, recordHistory, handleValidateMaterialType };
};
