import { mergeWith } from 'lodash-es';
import { watch } from 'vue';
import { logger } from '@/platform/logger';
import { postMessageToMain } from '@/platform/view-messages';
import { PROCESSING_EVENT, PROCESSING_MODE } from '@/protocol/processing';
import { MAIN_PROCESS_EVENT } from '@/protocol/view-events';
import { neighbours } from '@/project/neighbours';
import { useProjectStore } from '@/project/stores/project-store';
import type { DeviceExtension } from '@/project/device-extension';
import type { ConnectorState, StatusRecord } from './connector-state';
import { correctTime, toggleTimer } from './job-clock';

const { START_PROCESS, PAUSE_PROCESS, CANCEL_PROCESS, FINISH_PROCESS, IDLE } = PROCESSING_EVENT;
const ENDED: string[] = [CANCEL_PROCESS, FINISH_PROCESS, IDLE];

const jobs = () => neighbours.job.useProcessingStore?.();

/** The machine's state in the application's words. */
const translate = ({ config }: DeviceExtension, status?: PROCESSING_EVENT): PROCESSING_EVENT | undefined =>
  (status && config.process.processingStateMap[status]) ?? status;

async function callPreviewScreen({ instanceId }: DeviceExtension): Promise<void> {
  await postMessageToMain(MAIN_PROCESS_EVENT.ChangeView, { id: useProjectStore().projectID });
  const { taskId = '' } = jobs()?.data[instanceId] ?? {};
  await jobs()?.callProcessing(instanceId, taskId);
}

async function showEndedJob(ext: DeviceExtension): Promise<void> {
  if (ext.taskDetails?.processingData?.mode === PROCESSING_MODE.SCREEN_PRINT) {
    ext.processing.enableDataSource = false;
    if (ext.reactiveData.processing.visible) ext.postOriginGcode2GcodeViewer();
    ext.updateLayerOrderData?.();
    await callPreviewScreen(ext);
  }
  if ((ext.deviceInfo.taskList?.length ?? 0) > 1) await callPreviewScreen(ext);
}

/** A machine with a job of ours has changed its state. */
async function followJob(ext: DeviceExtension, reported: PROCESSING_EVENT | undefined): Promise<void> {
  toggleTimer(reported, ext);
  if (reported === IDLE || reported === FINISH_PROCESS)
    await showEndedJob(ext).catch(error => logger.error('=> job screen', error));
  const status = (reported && ext.handleProcessingTaskStatus?.(reported)) ?? reported;
  if (!status) return;
  const written = ext.generateProcessingTask(status).catch(error => logger.error('=> task list', error));
  ext.pushProcessingStatusToMessageCenter(status);
  // The list may be slow to answer: by then the next job may have begun.
  if (ENDED.includes(status)) {
    // A preview of the last job goes on standing for that one, not for what was prepared since.
    const againProcess = ext.againProcess && ext.reactiveData.processing.visible;
    Object.assign(ext, { againProcess, hasUploadGcode: false, firstStartProcess: true });
  }
  await written;
}

/** Keeps what machines report, and lets the job's clock and screens follow. */
export const followingStatus = ({ data, getExtById, currentInstanceId }: ConnectorState) => {
  const watched = new WeakSet<DeviceExtension>();

  /** A machine may be at work before the last byte was confirmed, or before this page began: its clock begins then. */
  function watchUpload(ext: DeviceExtension): void {
    if (watched.has(ext)) return;
    watched.add(ext);
    watch(
      () => ext.hasUploadGcode,
      isSent => {
        const record = data[ext.instanceId];
        if (record) record.hasUploadGcode = isSent;
        const status = translate(ext, record?.currentStatus);
        if (isSent && (status === START_PROCESS || status === PAUSE_PROCESS)) void followJob(ext, status);
      },
      { flush: 'sync' },
    );
    watch(
      () => ext.isInProcessing,
      isInProcessing => data[ext.instanceId] && (data[ext.instanceId].isInProcessing = isInProcessing),
      { flush: 'sync' },
    );
  }

  async function updateCurrentData(report: StatusRecord): Promise<void> {
    const instanceId = report.instanceId || currentInstanceId.value;
    const ext = getExtById(instanceId);
    if (!ext) {
      logger.warn('=> status of an unknown machine', instanceId);
      return;
    }
    watchUpload(ext);
    const { isInProcessing, isInTjProcessing, hasUploadGcode } = ext;
    const now: StatusRecord = { ...report, isInProcessing, isInTjProcessing, hasUploadGcode };
    const before = data[instanceId]?.currentStatus;
    if (data[instanceId])
      mergeWith(data[instanceId], now, (_, value: unknown) => (Array.isArray(value) ? value : undefined));
    else {
      data[instanceId] = now;
      jobs()?.addState(instanceId);
    }
    if (report.currentStatus !== before && hasUploadGcode) await followJob(ext, translate(ext, report.currentStatus));
  }

  return { updateCurrentData, toggleTimer, callPreviewScreen, correctTime };
};
