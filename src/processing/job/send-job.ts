import { gtmProcessAreaAxis, gtmUploadGCode } from '@/platform/analytics/device-events';
import { ga4UploadGCode } from '@/platform/analytics/measurement';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { validate } from '@/platform/uuid';
import { ERROR_MESSAGE, PROCESSING_EVENT, PROCESSING_STEP_NAMES } from '@/protocol/processing';
import { diskFull } from '@/project/document/why-not-saved';
import { useProjectStore } from '@/project/stores/project-store';
import type { DeviceExtension } from '@/project/device-extension';
import { hasOwnJob, machine, processStatusOf, untilDisconnected } from '../machine';
import { DataSourceManage } from '../parameters/data-source-manage';
import { lastBuild } from './build-job';
import { hasLeftPreview } from './job-record';
import type { JobSteps } from './processing-store';

const RESTS: unknown[] = [PROCESSING_EVENT.IDLE, PROCESSING_EVENT.SLEEP];

const isCancel = (error: unknown) =>
  error === ERROR_MESSAGE.CANCEL || (error as Error | undefined)?.message === ERROR_MESSAGE.CANCEL;

/** How many elements use a saved scheme, and how many a material's own row. */
function countSources() {
  const elements = [...(DataSourceManage.dataSource?.currentDeviceData.displays.values() ?? [])];
  const sources = elements
    .filter(({ processIgnore }) => !processIgnore)
    .map(({ data, processingType }) => data[processingType]?.materialType);
  return {
    parameterSchemeNum: sources.filter(source => typeof source === 'string' && validate(source)).length,
    cloudParameterNum: sources.filter(source => typeof source === 'number').length,
  };
}

function report(ext: DeviceExtension, taskId: string, error?: unknown): void {
  const { processingModeData, processingParams, boundingRect } = ext.dataParser ?? {};
  if (processingModeData && processingParams) {
    const properties = {
      ...processingModeData,
      processingParams,
      taskId,
      gcodeSize: lastBuild.gcodeSize,
      ...countSources(),
      status: error ? 'fail' : 'success',
      message: error instanceof Error ? error.message : '',
      batchProcessingNum: (ext.batchProcess?.batchProcessNum ?? 0) + 1,
      batchNum: ext.batchTemplateStatus?.processing.length ?? 0,
    };
    gtmUploadGCode(properties);
    ga4UploadGCode(properties);
  }
  if (!boundingRect) return;
  const { left: x, top: y, width, height } = boundingRect;
  gtmProcessAreaAxis({ x, y, width, height });
}

/** Sends the built job to the machine. However this ends, the screens are ready for what comes next. */
export async function sendJob(steps: JobSteps, { autoStart }: { autoStart?: boolean } = {}): Promise<void> {
  const { ext } = machine;
  if (!ext) return;
  const { update, enterProcessing, recordOf } = steps;
  const setReactive = (name: string, value: unknown) => ext.updateReactiveData(`processing.${name}`, value);
  let taskId = '';
  let hasBegun = false;
  // After a lost connection, the transfer may still come to an end that nobody waits for.
  let isOver = false;
  const insist = () => {
    if (isOver) throw new Error('This upload has been given up.');
  };

  const onStart = async (write: () => Promise<void>): Promise<void> => {
    insist();
    hasBegun = true;
    update({ stepName: PROCESSING_STEP_NAMES.UPLOAD }, ext);
    setReactive('uploadPercentage', 0);
    taskId = await ext.genTaskId();
    insist();
    // The machine's reports name it, perhaps before the last byte has left.
    update({ taskId, isCountingDown: null }, ext);
    await write();
    insist();
    const manifest = await ext.taskManager
      .getTask(ext.deviceInfo.snCode)
      .getManifestData<{ processingData?: unknown }>();
    insist();
    ext.hasUploadGcode = true;
    ext.taskDeviceInfo = { processingData: manifest?.processingData ?? ext.currentModeData };
    // The screens now follow the machine's job, not the project, unless they show what comes next.
    if (ext.reactiveData.processing.visible && hasLeftPreview(recordOf(ext))) ext.processing.enableDataSource = false;
  };
  const onCheckFail = (reason: unknown): void => {
    logger.error('=> upload check', reason);
    throw new Error('uploadGcode CheckFail');
  };

  setReactive('isUploadingGCode', true);
  let failure: unknown;
  try {
    const onProgress = (fraction: number) => {
      if (!isOver) setReactive('uploadPercentage', fraction * 100);
    };
    // A view and its tab have one id.
    const options = { tabId: useProjectStore().projectID, onProgress, autoStart };
    await untilDisconnected(ext, ext.uploadGCode(onStart, onCheckFail, options));
    // Whatever is sent next was prepared anew, also while this one is being made.
    ext.againProcess = false;
  } catch (error) {
    failure = error ?? new Error('upload');
    if (hasBegun) {
      ext.hasUploadGcode = false;
      logger.error('=> upload', error);
      if (!isCancel(error))
        useMessageStore().pushMessage({
          type: 'error',
          contentI18nKey: diskFull(error) ?? 'device.process.gcode_upload_fail',
        });
    }
    throw error;
  } finally {
    isOver = true;
    setReactive('isUploadingGCode', false);
    if (hasBegun) {
      ext.afterWriteFile?.(true, Boolean(failure));
      report(ext, taskId, failure);
    }
    // The machine may have begun while the file was still on its way, or have refused to begin with it.
    const isWaiting = recordOf(ext)?.stepName === PROCESSING_STEP_NAMES.UPLOAD;
    const isRefused =
      hasBegun && (!hasOwnJob(ext) || RESTS.includes(processStatusOf(ext, ext.deviceInfo.currentStatus)));
    if (failure && (isWaiting || isRefused)) update({ stepName: '' }, ext);
    else if (isWaiting) enterProcessing(ext);
  }
}
