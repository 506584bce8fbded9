import { cloneDeep } from 'lodash-es';
import { computed, nextTick } from 'vue';
import { gtmSetDisplayProcess } from '@/platform/analytics/device-events';
import { useMessageStore } from '@/platform/message-store';
import { PROCESSING_MODE } from '@/protocol/processing';
import { assignValues, deviceValues, elementValues } from '@/project/device-values';
import { useModeOperation } from '@/project/history/mode-operation';
import { useParameterPanelOperation } from '@/project/history/parameter-operation';
import { neighbours } from '@/project/neighbours';
import type { Values } from '@/project/device-extension';
import { DataSourceManage } from './data-source-manage';
import type { ElementSummary } from './records';

const PROCESSING_MODE_TYPE = 'mode';

const HEAD_MODES: unknown[] = [PROCESSING_MODE.KNIFE_COMBINE, PROCESSING_MODE.FREE_COMBINATION];

const extension = () => neighbours.device.ext;

/** A canvas that comes back, or that was made from another, has brought only the id of its material. */
function fetchMaterial(id: unknown): void {
  const { materialList = [], refreshMaterial } = neighbours.materials;
  const isMissing = Number(id) > 0 && DataSourceManage.dataSource?.getOfficialMaterial()?.id !== id;
  if (isMissing && materialList.some(material => material.id === id)) refreshMaterial?.(id);
}

/** Fills the forms' device values anew. */
function readDeviceValues(): { prevData: Values; nextData: Values } {
  const prevData = cloneDeep(deviceValues);
  assignValues(deviceValues, DataSourceManage.dataSource?.getDeviceFormValues() ?? {});
  fetchMaterial(deviceValues.material);
  return { prevData, nextData: cloneDeep(deviceValues) };
}

function readElementValues(): void {
  assignValues(elementValues, DataSourceManage.dataSource?.getProcessDataValues() ?? {});
}

function updateFormData(): void {
  if (!DataSourceManage.dataSource) return;
  readDeviceValues();
  readElementValues();
}

/** Another mode needs the material's values for it. One that has none for the mode is taken away. */
async function reapplyMaterial(mode: string, before: Values): Promise<void> {
  await nextTick();
  const { material } = deviceValues;
  if (deviceValues.mode !== mode || !before.material) return;
  if (material) neighbours.materials.setMaterialData?.(material, { warns: false });
  readDeviceValues();
  if (before.material && !deviceValues.material)
    useMessageStore().pushMessage({ type: 'warning', contentI18nKey: 'v2_5.support_current_material' });
}

async function applyDeviceValue(key: string, value: unknown, effectValues: Values = {}): Promise<void> {
  const source = DataSourceManage.dataSource;
  if (!source) return;
  const before = cloneDeep(deviceValues);
  source.setDeviceFormValues(key, value);
  for (const [name, effect] of Object.entries(effectValues)) source.setDeviceFormValues(name, effect);
  const values = readDeviceValues();
  extension()?.onDeviceValueChange?.(values);
  if (key === PROCESSING_MODE_TYPE) await reapplyMaterial(deviceValues.mode, before);
}

/** Without a step of the history. */
export function applyElementValue(key: string, value: unknown, effectValues: Values = {}): void {
  const source = DataSourceManage.dataSource;
  if (!source) return;
  source.setProcessDataValues(key, cloneDeep(value));
  for (const [name, effect] of Object.entries(effectValues)) source.setProcessDataValues(name, cloneDeep(effect));
  readElementValues();
  if (key === 'processHead' && HEAD_MODES.includes(deviceValues.mode)) extension()?.handleHeaderChange?.();
}

/** How forms read and change the processing parameters. Called while a component is set up. */
export function useDataSource() {
  const dataSource = computed(() => {
    // Another machine may have brought another data source.
    void extension();
    return DataSourceManage.dataSource;
  });
  const modeHistory = useModeOperation(updateFormData);
  const parameterHistory = useParameterPanelOperation();

  function updateCanvasId(canvasId: string): void {
    const source = DataSourceManage.dataSource;
    if (!source) return;
    const prevId = source.canvasId;
    source.canvasId = canvasId;
    const values = readDeviceValues();
    extension()?.onCanvasIdUpdate?.({ ...values, prevId, nextId: canvasId });
  }

  function updateSelectedElements(elements: ElementSummary[]): void {
    const source = DataSourceManage.dataSource;
    if (!source) return;
    source.elements = elements;
    readElementValues();
  }

  /** Settles when all that follows from the value is set, too. */
  async function deviceDataHandler(key: string, given: unknown, effectValues?: Values): Promise<void> {
    const source = DataSourceManage.dataSource;
    if (!source) return;
    if (key !== PROCESSING_MODE_TYPE) {
      neighbours.materials.cancelRecognitionMaterial?.();
      neighbours.materials.showQrRecommendMaterialModal?.(false);
    }
    const value = cloneDeep(given);
    const change = { dataSource: source, values: deviceValues, key, value, effectValues, apply: applyDeviceValue };
    // Before anything changes: the step holds what was there.
    void modeHistory.formatRecordHistory(change);
    const applied = applyDeviceValue(key, value, effectValues);
    readElementValues();
    await applied;
  }

  function elementDataHandler(key: string, value: unknown, effectValues?: Values): void {
    const source = DataSourceManage.dataSource;
    if (!source) return;
    void parameterHistory.formatRecordHistory({
      dataSource: source,
      values: elementValues,
      key,
      value: cloneDeep(value),
      effectValues,
      apply: applyElementValue,
    });
    applyElementValue(key, value, effectValues);
    gtmSetDisplayProcess({ name: key });
  }

  return {
    deviceValues,
    elementValues,
    dataSource,
    updateCanvasId,
    updateSelectedElements,
    updateFormData,
    deviceDataHandler,
    elementDataHandler,
  };
}
