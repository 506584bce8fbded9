import { trackProcessingResult } from '@/platform/analytics/device-events';
import { ga4ProcessingResult } from '@/platform/analytics/measurement';
import { logger } from '@/platform/logger';
import { PROCESSING_EVENT } from '@/protocol/processing';
import type { DeviceExtension } from '@/project/device-extension';
import { neighbours } from '@/project/neighbours';

const jobs = () => neighbours.job.useProcessingStore?.();

/** The machine knows best how long it has been at work. */
export async function correctTime(ext: DeviceExtension): Promise<void> {
  const { time } = (await ext.correctionProcessingTime?.()) ?? { time: 0 };
  const record = jobs()?.data[ext.instanceId];
  if (time) record?.timer?.setStart(record.hasGenerateTotalTime, time);
}

/** Reports how a job has ended, once. */
function trackResult(ext: DeviceExtension, result: 'cancel' | 'finish'): void {
  const record = jobs()?.data[ext.instanceId];
  if (!record || record.trackedResult === result) return;
  record.trackedResult = result;
  const { taskId, snCode } = ext.deviceInfo;
  const report = { result, timeUse: jobs()?.getRealTimeUse(ext), estimatedTime: record.totalTime, taskId, snCode };
  trackProcessingResult(result, ext.deviceInfo as never, report);
  ga4ProcessingResult(report as never);
}

/** Lets a job's clock run, stand still and end with its machine. */
export function toggleTimer(status: PROCESSING_EVENT | undefined, ext: DeviceExtension): void {
  const store = jobs();
  if (!store || !status) return;
  const { snCode, taskId } = ext.deviceInfo;
  const isOthers = ext.supportTaskId && taskId !== ext.taskManager.getTask(snCode).id;
  if (isOthers) return;
  const record = store.data[ext.instanceId];
  if (status === PROCESSING_EVENT.START_PROCESS) {
    if (record) record.trackedResult = undefined;
    store.setStartTimer(ext);
  } else if (status === PROCESSING_EVENT.PAUSE_PROCESS) {
    // The page may have begun only now.
    if (record && !record.timer) {
      store.setStartTimer(ext);
      correctTime(ext).catch(error => logger.error('=> time of the job', error));
    }
    store.pauseTimer(ext);
  } else if (status === PROCESSING_EVENT.CANCEL_PROCESS) {
    store.pauseTimer(ext);
    trackResult(ext, 'cancel');
  } else if (status === PROCESSING_EVENT.FINISH_PROCESS) {
    store.pauseTimer(ext);
    store.handleFinish(ext);
    trackResult(ext, 'finish');
  }
}
