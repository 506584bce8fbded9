import { PROCESSING_STEP_NAMES } from '@/protocol/processing';
import { ALL_PROJECT_VIEW_EVENT, COMMON_VIEW_EVENT, PROJECT_VIEW_EVENT } from '@/protocol/view-events';
import type { MessageTable } from '@/platform/event-manager';
import { neighbours, useProcessingParamStore, useProjectStore } from '@/project';
import type { DeviceExtension } from '@/project/device-extension';
import { machine } from '../machine';
import { useProcessingStore } from './processing-store';

interface Order {
  extInstanceId: string;
  taskId?: string;
}

const isOwn = (data: object) => (data as { projectId?: string }).projectId === useProjectStore().projectID;

/** The machine that an order is for; the sender learns when it isn't here. */
function extOf({ extInstanceId }: Order): DeviceExtension {
  const ext = machine.find(extInstanceId);
  if (!ext) throw new Error(`No machine ${extInstanceId} in this project.`);
  return ext;
}
const printerOf = (order: Order) => {
  const ext = machine.find(order.extInstanceId);
  return ext?.config.machineType === 'PRINT' ? ext : undefined;
};

async function makeCurrent({ extInstanceId, taskId = '' }: Order): Promise<void> {
  const call = () => useProcessingStore().callProcessing(extInstanceId, taskId);
  if (extInstanceId === machine.instanceId) await call();
  else await neighbours.device.updateCurrentInstanceId?.(machine.find(extInstanceId), () => void call());
}

/** What the task list and other views want of the jobs of this project. */
export const jobMessages: MessageTable = {
  [PROJECT_VIEW_EVENT.AddNewViewProject]() {
    const store = useProcessingStore();
    if (!machine.ext?.reactiveData.processing.visible) return;
    const { PROCESSING, UPLOAD } = PROCESSING_STEP_NAMES;
    if (([PROCESSING, UPLOAD] as unknown[]).includes(store.currentState.stepName)) store.minimizeProcessing();
    else void store.minimizePreview();
  },
  [PROJECT_VIEW_EVENT.isCurrentExtProcessing]: ({ data }) =>
    isOwn(data) && data.instanceId !== machine.instanceId && Boolean(machine.ext?.isInProcessing),
  [PROJECT_VIEW_EVENT.UpdateCurrentInstanceId]: ({ data }) => makeCurrent(data),
  [PROJECT_VIEW_EVENT.CallProcessing]: ({ data }) =>
    useProcessingStore().callProcessing(data.extInstanceId, data.taskId ?? ''),
  [PROJECT_VIEW_EVENT.StartProcess]: ({ data }) => extOf(data).continueProcess(),
  [PROJECT_VIEW_EVENT.PauseProcess]: ({ data }) => extOf(data).pauseProcessing(),
  [PROJECT_VIEW_EVENT.CancelProcess]: ({ data }) => extOf(data).cancelProcessing(),
  [PROJECT_VIEW_EVENT.StopProcess]: ({ data }) => useProcessingStore().resetTimer(data.extInstanceId),
  [PROJECT_VIEW_EVENT.SetTaskToHistory]({ data }) {
    const ext = isOwn(data) ? machine.find(data.extInstanceId) : undefined;
    if (ext) ext.hasUploadGcode = false;
  },

  [ALL_PROJECT_VIEW_EVENT.CallDTProcessing]: ({ data }) => {
    const ext = printerOf(data);
    return ext?.activeView ? ext.callProcessing?.(data.taskId ?? '') : undefined;
  },
  [ALL_PROJECT_VIEW_EVENT.CancelDTTask]: ({ data }) => {
    const ext = printerOf(data);
    return (ext?.activeView ? ext : machine.ext)?.cancelTjProcessing?.(data.taskId ?? '');
  },
  [ALL_PROJECT_VIEW_EVENT.PauseDTTask]: ({ data }) => printerOf(data)?.pauseProcessing(data.taskId),
  [ALL_PROJECT_VIEW_EVENT.StartDTTask]: ({ data }) =>
    printerOf(data)?.startProcessing?.(data.taskId ?? '', (data.status ?? '') as never),

  [COMMON_VIEW_EVENT.NotifyUpdateParamSchemeList]({ value }) {
    useProcessingParamStore().updateParamSchemeList(value);
  },
  [COMMON_VIEW_EVENT.NotifySetMaterialTypeCustomize]({ value }) {
    useProcessingParamStore().setMaterialTypeCustomizeByDevice(value);
  },
};
