import { cloneDeep } from 'lodash-es';
import type { ElementRecord } from '@/canvas/model/record';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { ActionType, ClearPartType, operationName } from '@/project/history/names';
import { DATA_SOURCE_EVENTS } from '@/protocol/processing';
import { OperationEventType, OperationSourceType, TaskModuleType } from '@/recovery/sync-names';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { QCanvasManager } from '../canvases/registry';
import { neighbours } from '../neighbours';
import type { CanvasParameters } from '../processing-data-source';
import { useMaterialStorage } from '../project-mirror';
import { useEditorState } from '../stores/editor-state';
import type { OperationCanvas, OperationRecord } from './history-manager';
import { withMeasured } from './mode-operation';
import { useOperationStore } from './operation-store';
import { ParametersAfter } from './parameters-after';

const { MATERIAL, DEVICE_EXTEND } = OperationSourceType;

export interface ChosenMaterial {
  id: unknown;
}

class AddMaterialCommand implements OperationRecord {
  id?: string;
  readonly opeName = operationName(MATERIAL, OperationEventType.SWITCH);
  readonly sourceType = MATERIAL;
  readonly actionType = ActionType.MOTION_SWITCHING;
  readonly objectInfoList: ElementRecord[] = [];
  readonly #looks: ReturnType<QCanvas['getMultiDisplayConfig']>;
  readonly #after: ParametersAfter;

  constructor(
    readonly canvasInfo: OperationCanvas & { oldDataSource?: CanvasParameters },
    readonly preValue: ChosenMaterial,
    readonly curValue: ChosenMaterial,
  ) {
    this.#looks = QCanvasManager.getCanvas(canvasInfo.id)?.getMultiDisplayConfig() ?? [];
    this.#after = new ParametersAfter(canvasInfo.id);
  }

  async undo(): Promise<void> {
    this.#after.keep();
    const { id, oldDataSource } = this.canvasInfo;
    const { dataSource } = neighbours.device;
    neighbours.materials.setMaterialData?.(this.preValue.id);
    if (oldDataSource) {
      dataSource?.setCanvasData?.(id, withMeasured(id, oldDataSource));
      QCanvasManager.getCanvas(id)?.updateMultiDisplayConfig(this.#looks);
    }
    dataSource?.emit?.(DATA_SOURCE_EVENTS.UPDATE_PARAMETER_DATA);
    await useMaterialStorage().handleUpdateMaterialInfo();
  }

  async redo(): Promise<void> {
    neighbours.materials.setMaterialData?.(this.curValue.id);
    this.#after.restore();
    await useMaterialStorage().handleUpdateMaterialInfo();
  }
}

export const useMaterialOperation = () => ({
  recordHistory(preValue: ChosenMaterial, curValue: ChosenMaterial): void {
    const { currentId: id, canvasName: title = '' } = useEditorState();
    const oldDataSource = cloneDeep(neighbours.device.dataSource?.data?.[id]);
    useOperationStore().push(new AddMaterialCommand({ id, title, oldDataSource }, preValue, curValue));
  },
});

export const useDeviceOperation = () => ({
  /** Steps that only the former machine could take back are forgotten. */
  clearDeviceHistory(): void {
    useOperationStore().clearCustomHistory(ClearPartType.SWITCH_DEVICE);
    useCloudSyncQueueStore().add({
      description: '切换设备',
      actionType: TaskModuleType.PROJECT,
      sourceType: DEVICE_EXTEND,
      eventType: OperationEventType.SWITCH,
      data: {},
    });
  },
});
