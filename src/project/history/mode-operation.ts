import { cloneDeep, isPlainObject, pick } from 'lodash-es';
import { getCurrentInstance, onMounted, onUnmounted } from 'vue';
import type { ElementRecord } from '@/canvas/model/record';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { ActionType, HistoryEventEmitterType, operationName } from '@/project/history/names';
import { DATA_SOURCE_EVENTS, ROTATE_MODE } from '@/protocol/processing';
import { OperationEventType, OperationSourceType } from '@/recovery/sync-names';
import { QCanvasManager } from '../canvases/registry';
import { neighbours } from '../neighbours';
import type { CanvasParameters } from '../processing-data-source';
import { useEditorState } from '../stores/editor-state';
import type { OperationCanvas, OperationRecord } from './history-manager';
import { ParametersAfter } from './parameters-after';
import { pushUnlessRepeated, useOperationStore } from './operation-store';
import type { ApplyValue, FormChange } from './parameter-operation';

const { MODE } = OperationSourceType;

export interface ModeChange {
  opeName: OperationEventType;
  keyName: string;
  preValue: any;
  curValue: any;
  canvasInfo: OperationCanvas & { oldDataSource?: CanvasParameters };
  callback: ApplyValue;
  effectValues?: Record<string, any>;
}

const MEASURED = ['curve', 'cylCurve'];

const measuredOn = (id: string) => pick(neighbours.device.dataSource?.data?.[id]?.data, MEASURED);

/** What undo brings back of a canvas. But the workpiece lies as it was measured last, whatever is undone. */
export function withMeasured(id: string, before: CanvasParameters): CanvasParameters {
  const copy = cloneDeep(before);
  return { ...copy, data: { ...copy.data, ...measuredOn(id) } };
}

/** A change of the values that hold for a whole canvas. */
class AddModeCommand implements OperationRecord {
  id?: string;
  readonly opeName: string;
  readonly sourceType = MODE;
  readonly actionType = ActionType.DATA_CHANGE;
  readonly objectInfoList: ElementRecord[] = [];
  readonly canvasInfo: ModeChange['canvasInfo'];
  readonly keyName: string;
  preValue: any;
  curValue: any;
  readonly #looks: ReturnType<QCanvas['getMultiDisplayConfig']>;
  readonly #after: ParametersAfter;
  /** In this mode, after the step. */
  #measured: Record<string, unknown> = {};

  constructor(
    private readonly change: ModeChange,
    private readonly handleRefresh: () => void,
  ) {
    this.opeName = operationName(MODE, change.opeName);
    this.canvasInfo = change.canvasInfo;
    this.keyName = change.keyName;
    this.preValue = change.preValue;
    this.curValue = change.curValue;
    this.#looks = QCanvasManager.getCanvas(change.canvasInfo.id)?.getMultiDisplayConfig() ?? [];
    this.#after = new ParametersAfter(change.canvasInfo.id);
  }

  async undo(): Promise<void> {
    this.#after.keep();
    this.#measured = cloneDeep(measuredOn(this.canvasInfo.id));
    const { oldDataSource } = this.canvasInfo;
    const { preValue } = this;
    const rotaryAttachmentType = oldDataSource?.data?.rotaryAttachmentType ?? ROTATE_MODE.ROLLER;
    const isWrapped = isPlainObject(preValue) && 'data' in preValue;
    const value: unknown = isWrapped ? preValue.data : preValue;
    await this.change.callback(this.keyName, value, { rotaryAttachmentType, ...preValue?.effectValues });
    this.#restoreParameters();
  }

  async redo(): Promise<void> {
    await this.change.callback(this.keyName, this.curValue, this.change.effectValues);
    // A mode that is chosen begins with nothing measured. Whether that still lies there is asked before each job.
    if (this.keyName === 'mode')
      Object.assign(neighbours.device.dataSource?.data?.[this.canvasInfo.id]?.data ?? {}, cloneDeep(this.#measured));
    this.#after.restore();
  }

  /** One value moves others, and the ranges of all elements: what was there before comes back whole. */
  #restoreParameters(): void {
    const { ext, dataSource } = neighbours.device;
    const { id, oldDataSource } = this.canvasInfo;
    if (this.keyName === 'mode') {
      ext?.delLocalPic?.();
      QCanvasManager.getCanvas(useEditorState().currentId)?.setLocalBackdrop(null);
    }
    if (!oldDataSource) return;
    dataSource?.setCanvasData?.(
      id,
      this.keyName === 'mode' ? cloneDeep(oldDataSource) : withMeasured(id, oldDataSource),
    );
    QCanvasManager.getCanvas(id)?.updateMultiDisplayConfig(this.#looks);
    dataSource?.emit?.(DATA_SOURCE_EVENTS.UPDATE_PARAMETER_DATA);
    this.handleRefresh();
  }
}

/** Values that follow the material on the machine and belong to no step. */
const FILTER_DEVICE_KEYS = ['focalLen', 'focalLength', 'thickness', ...MEASURED];

/** Records changes of the mode form; called before they are applied. Every undo refreshes the form. */
export const useModeOperation = (refresh: () => void = () => {}) => {
  if (getCurrentInstance()) {
    onMounted(() => useOperationStore().subscribeEvent(HistoryEventEmitterType.UNDO, refresh));
    onUnmounted(() => useOperationStore().unsubscribeEvent(HistoryEventEmitterType.UNDO, refresh));
  }

  function recordHistory(change: ModeChange): void {
    const { opeName, keyName, curValue, effectValues } = change;
    pushUnlessRepeated(new AddModeCommand(change, refresh), { opeName, keyName, curValue, effectValues });
  }

  async function formatRecordHistory(change: FormChange): Promise<void> {
    const { dataSource, values, key, value, effectValues, apply } = change;
    if (FILTER_DEVICE_KEYS.includes(key)) return;
    const id = dataSource.canvasId ?? useEditorState().currentId;
    const oldDataSource = cloneDeep(dataSource.data?.[id]);
    const stored = (oldDataSource?.data ?? {}) as Record<string, unknown>;
    const isMode = key === 'mode';
    const before: unknown = isMode
      ? { value: cloneDeep(values.mode), processingTypeList: cloneDeep(neighbours.device.ext?.processingTypes) }
      : cloneDeep(values[key] || (stored[key] ?? values[key]));
    const effects = effectValues && Object.fromEntries(Object.keys(effectValues).map(name => [name, stored[name]]));
    recordHistory({
      opeName: isMode ? OperationEventType.SWITCH : OperationEventType.MODIFY,
      keyName: key,
      preValue: effects ? { data: before, effectValues: effects } : before,
      curValue: value,
      callback: apply,
      effectValues,
      canvasInfo: { id, title: useEditorState().canvasName ?? '', oldDataSource },
    });
  }

  return { formatRecordHistory, recordHistory, FILTER_DEVICE_KEYS };
};
