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
import { hasLeftPreview, type JobSteps } from './job-record';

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

/** A job's way to the machine. After a lost connection it may still come to an end that nobody waits for. */
class Transfer {
  stage: 'asked for' | 'begun' | 'over' = 'asked for';
  taskId = '';

  constructor(
    private readonly ext: DeviceExtension,
    private readonly steps: JobSteps,
  ) {}

  private insist(): void {
    if (this.stage === 'over') throw new Error('This upload has been given up.');
  }

  /** The extension calls it when nothing stands in the way. */
  readonly begin = async (write: () => Promise<void>): Promise<void> => {
    const { ext, steps } = this;
    this.insist();
    this.stage = 'begun';
    steps.update({ stepName: PROCESSING_STEP_NAMES.UPLOAD }, ext);
    ext.updateReactiveData('processing.uploadPercentage', 0);
    this.taskId = await ext.genTaskId();
    this.insist();
    // The machine's reports name it, perhaps before the last byte has left.
    steps.update({ taskId: this.taskId, isCountingDown: null }, ext);
    await write();
    this.insist();
    const task = ext.taskManager.getTask(ext.deviceInfo.snCode);
    const manifest = await task.getManifestData<{ processingData?: unknown }>();
    this.insist();
    ext.hasUploadGcode = true;
    ext.taskDeviceInfo = { processingData: manifest?.processingData ?? ext.currentModeData };
    // The screens now follow the machine's job, not the project, unless they show what comes next.
    const areOfThisJob = ext.reactiveData.processing.visible && hasLeftPreview(steps.recordOf(ext));
    if (areOfThisJob) ext.processing.enableDataSource = false;
  };

  readonly tellProgress = (fraction: number): void => {
    if (this.stage !== 'over') this.ext.updateReactiveData('processing.uploadPercentage', fraction * 100);
  };
}

function refuse(reason: unknown): never {
  logger.error('=> upload check', reason);
  throw new Error('uploadGcode CheckFail');
}

function tellFailure(error: unknown): void {
  logger.error('=> upload', error);
  if (isCancel(error)) return;
  const contentI18nKey = diskFull(error) ?? 'device.process.gcode_upload_fail';
  useMessageStore().pushMessage({ type: 'error', contentI18nKey });
}

/** Told to begin with the job, the machine may do so: once it is back, it says what has become of that. */
const wasLostAtBeginning = (ext: DeviceExtension, { recordOf }: JobSteps): boolean =>
  !ext.connected && recordOf(ext)?.stepName === PROCESSING_STEP_NAMES.PROCESSING && hasOwnJob(ext);

/** The machine may have begun while the file was still on its way, or have refused to begin with it. */
function leaveUpload(
  ext: DeviceExtension,
  { recordOf, update, enterProcessing }: JobSteps,
  { hasBegun, hasFailed }: { hasBegun: boolean; hasFailed: boolean },
): void {
  const isWaiting = recordOf(ext)?.stepName === PROCESSING_STEP_NAMES.UPLOAD;
  const isAtWork = hasOwnJob(ext) && !RESTS.includes(processStatusOf(ext, ext.deviceInfo.currentStatus));
  if (hasFailed && (isWaiting || (hasBegun && !isAtWork))) update({ stepName: '' }, ext);
  else if (isWaiting) enterProcessing(ext);
}

/** Sends the built job to the machine. However this ends, the screens are ready for what comes next. */
export async function sendJob(steps: JobSteps, { autoStart }: { autoStart?: boolean } = {}): Promise<void> {
  const { ext } = machine;
  if (!ext) return;
  const transfer = new Transfer(ext, steps);
  ext.updateReactiveData('processing.isUploadingGCode', true);
  let failure: unknown;
  try {
    // A view and its tab have one id.
    const options = { tabId: useProjectStore().projectID, onProgress: transfer.tellProgress, autoStart };
    await untilDisconnected(ext, ext.uploadGCode(transfer.begin, refuse, options));
    // Whatever is sent next was prepared anew, also while this one is being made.
    ext.againProcess = false;
  } catch (error) {
    failure = error ?? new Error('upload');
    throw error;
  } finally {
    const hasBegun = transfer.stage === 'begun';
    const hasFailed = Boolean(failure);
    transfer.stage = 'over';
    if (hasBegun && hasFailed) {
      ext.hasUploadGcode &&= wasLostAtBeginning(ext, steps);
      tellFailure(failure);
    }
    ext.updateReactiveData('processing.isUploadingGCode', false);
    if (hasBegun) {
      ext.afterWriteFile?.(true, hasFailed);
      report(ext, transfer.taskId, failure);
    }
    leaveUpload(ext, steps, { hasBegun, hasFailed });
  }
}
