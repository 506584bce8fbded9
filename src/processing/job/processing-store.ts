import { sumBy } from 'lodash-es';
import { defineStore } from 'pinia';
import { computed, reactive } from 'vue';
import { delay } from '@/platform/async';
import { logger } from '@/platform/logger';
import { taskManager } from '@/platform/tasks/task-manager';
import { postMessageToMain } from '@/platform/view-messages';
import { PROCESSING_EVENT, PROCESSING_STEP_NAMES } from '@/protocol/processing';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { useEditorStore } from '@/project/stores/editor-store';
import type { DeviceExtension } from '@/project/device-extension';
import { machine, processStatusOf } from '../machine';
import { DataSourceManage } from '../parameters/data-source-manage';
import { abandonBuild, buildJob, exportJob } from './build-job';
import { frame } from './framing';
import { createJobRecord, hasLeftPreview, type JobRecord, type JobSteps } from './job-record';
import { useTimer, type JobTimer } from './job-timer';
import { sendJob } from './send-job';

const REPORT_INTERVAL = 1000;
/** States of a machine that has a job of its own to show. */
const SHOWABLE: unknown[] = [
  PROCESSING_EVENT.PAUSE_PROCESS,
  PROCESSING_EVENT.BEFORE_START,
  PROCESSING_EVENT.START_PROCESS,
  PROCESSING_EVENT.FINISH_PROCESS,
  PROCESSING_EVENT.IDLE,
];

/** The run of one job on each machine: its step, its task and its time. The extension does the work. */
export const useProcessingStore = defineStore('processing', () => {
  const data = reactive<Record<string, JobRecord>>({});
  const recordOf = (ext?: DeviceExtension): JobRecord | undefined => data[ext?.instanceId ?? machine.instanceId];
  const currentState = computed<Partial<JobRecord>>(() => recordOf() ?? {});

  /** One of several tasks on the machine, or one of several layers: its time isn't the whole. */
  const isCombinedProcessing = computed(
    () => Boolean(machine.ext?.isScreenPrintLayerProcess) || (machine.info.taskList?.length ?? 0) > 1,
  );

  // ---- what the machine says about times

  /** Where a machine names the modes whose times it can tell, these decide; else what it says of all. */
  function isTimeKnown(ext: DeviceExtension | undefined, ofAllModes: unknown): boolean {
    const { countTimeModes = [] } = ext?.config ?? {};
    return countTimeModes.length > 0 ? countTimeModes.includes(ext?.processingMode ?? '') : Boolean(ofAllModes);
  }
  function getCountTime(ext = machine.ext): boolean {
    if (!ext) return false;
    return recordOf(ext)?.isCountingDown ?? isTimeKnown(ext, ext.config.countTime);
  }
  const isShowCountTime = computed(() => getCountTime());
  const isShowEstimateTime = computed(() => isTimeKnown(machine.ext, machine.ext?.config.showEstimateTime ?? true));
  const processStatus = (ext: DeviceExtension) => processStatusOf(ext, ext.deviceInfo.currentStatus);

  // ---- records

  function addState(instanceId: string): void {
    data[instanceId] ??= createJobRecord();
  }

  /** Back to the beginning but for the named fields. The job screens close unless they are among them. */
  function reset(kept: string[] = []): void {
    logger.info('=> processing reset', kept);
    const record = recordOf();
    if (record) {
      if (!kept.includes('timer')) record.timer?.stop();
      const fresh = createJobRecord();
      for (const key of kept) Object.assign(fresh, { [key]: record[key as keyof JobRecord] });
      Object.assign(record, fresh);
    }
    const { ext } = machine;
    if (!ext || kept.includes('visible')) return;
    // Whatever is prepared next isn't the last job once more, also when that couldn't be sent.
    ext.againProcess = false;
    void ext.processing.setProcessingVisible({ visible: false, enableDataSource: true });
  }

  function update(changes: Partial<JobRecord>, ext?: DeviceExtension): void {
    Object.assign(recordOf(ext) ?? {}, changes);
  }

  function updateTaskId(instanceId: string, taskId?: string): void {
    const ext = machine.find(instanceId);
    const record = data[instanceId];
    if (record && ext) record.taskId = taskId ?? taskManager.getTask(ext.deviceInfo.snCode).id;
  }

  // ---- the timer

  /** Also tells the list of jobs, once a second. */
  function createTimer(ext: DeviceExtension): JobTimer {
    const { instanceId } = ext;
    let reportedAt = -Infinity;
    return useTimer(value => {
      const record = data[instanceId];
      if (!record || performance.now() - reportedAt < REPORT_INTERVAL) return;
      reportedAt = performance.now();
      record.timeUse = value;
      const { taskId: id, hasGenerateTotalTime: totalTime } = record;
      const report = { id, timeUse: value, totalTime, countTime: getCountTime(ext) };
      postMessageToMain(COMMON_VIEW_EVENT.GetProcessTaskInfo, report).catch(logger.warn);
    });
  }

  function setStartTimer(ext = machine.ext): void {
    const record = recordOf(ext);
    if (!ext || !record) return;
    record.timer ??= createTimer(ext);
    if (!getCountTime(ext)) {
      record.isCountingDown = false;
      record.timer.start();
      return;
    }
    const duration = record.hasGenerateTotalTime === -1 ? record.totalTime : record.hasGenerateTotalTime;
    // The estimate starts the countdown when it comes.
    if (duration <= 0) return;
    Object.assign(record, { isCountingDown: true, hasCountTotalTime: true, hasGenerateTotalTime: duration });
    record.timer.startCountdown(duration);
  }

  function resetTimeUse(ext = machine.ext): void {
    recordOf(ext)?.timer?.stop();
    update({ hasCountTotalTime: false, timer: null, timeUse: 0 }, ext);
  }

  function getRealTimeUse(ext: DeviceExtension): number {
    const record = recordOf(ext);
    const value = record?.timer?.value;
    if (!value) return 0;
    return getCountTime(ext) ? record.hasGenerateTotalTime - value / 1000 : value / 1000;
  }

  /**
   * A job that ends while its screens are closed takes the last estimate as its duration. One that was counted down has
   * its own, and the last estimate may be the next job's.
   */
  function handleFinish(ext?: DeviceExtension): void {
    const record = recordOf(ext);
    if (record && !record.stepName && !record.hasCountTotalTime && !isCombinedProcessing.value)
      record.hasGenerateTotalTime = record.totalTime;
  }

  function updateTotalTime(seconds: number, isCalculating = false): void {
    const record = recordOf();
    const { ext } = machine;
    if (!record || !ext) return;
    record.calculatingTotalTime = isCalculating;
    if (isCalculating) return;
    record.totalTime = seconds;
    const isWaiting = processStatus(ext) === PROCESSING_EVENT.BEFORE_START;
    // The job of another page has its clock there.
    if (!ext.isInProcessing || !ext.hasUploadGcode || isWaiting) {
      record.hasGenerateTotalTime = seconds;
      ext.changeTotalTime?.();
    } else if (isShowCountTime.value && !record.hasCountTotalTime) {
      ext.changeTotalTime?.();
      setStartTimer();
    }
  }

  // ---- the steps

  const updateStepName = (stepName: string) => update({ stepName });

  /** The job is on the machine: from here on its own reports count. */
  function enterProcessing(ext = machine.ext): void {
    const record = recordOf(ext);
    if (!record || !ext) return;
    resetTimeUse(ext);
    record.stepName = PROCESSING_STEP_NAMES.PROCESSING;
    if (processStatus(ext) === PROCESSING_EVENT.START_PROCESS) setStartTimer(ext);
  }

  /** Shows a job that the machine runs, whoever started it. */
  async function callProcessing(instanceId: string, taskId: string): Promise<boolean> {
    const { ext } = machine;
    if (!ext || !data[instanceId]) return false;
    if (!SHOWABLE.includes(processStatus(ext)) && !ext.isInProcessing) return false;
    // They may show what comes next.
    if (isPreviewShown()) minimizePreview().catch(logger.warn);
    if (currentState.value.taskId !== taskId) {
      reset(['timeUse']);
      updateTaskId(instanceId);
    }
    updateStepName(PROCESSING_STEP_NAMES.PROCESSING);
    // What has just been closed opens again.
    await delay(0);
    await ext.processing.setProcessingVisible({ visible: true, enableDataSource: false });
    return true;
  }

  /** Of all tasks, or all layers; nothing where the machine tells neither. */
  function combinedDuration(ext: DeviceExtension): number | undefined {
    const layers = (ext.reactiveData.processing.layer[1]?.order ?? []) as { time: number }[];
    if (layers.length > 0 && layers.every(({ time }) => Number.isFinite(time))) return sumBy(layers, 'time');
    const { processList = [] } = machine.info;
    return processList.length > 0 ? sumBy(processList, 'totalTime') : undefined;
  }

  function repeatProcess(): void {
    const record = recordOf();
    const { ext } = machine;
    if (!record || !ext) return;
    const { totalTime, hasGenerateTotalTime } = record;
    const duration = (isCombinedProcessing.value ? combinedDuration(ext) : undefined) ?? hasGenerateTotalTime;
    reset(['taskId', 'visible', 'hasGenerateTotalTime']);
    update({ totalTime: duration === -1 ? totalTime : duration, isCalculatedGCode: true });
    ext.againProcess = true;
    ext.resetLayerOrder();
  }

  async function minimizePreview(): Promise<void> {
    const { ext } = machine;
    abandonBuild();
    if (ext) ext.againProcess = false;
    reset([
      'hasCountTotalTime',
      'timer',
      'timeUse',
      'taskId',
      'hasGenerateTotalTime',
      ...(ext?.isScreenPrintLayerProcess || (machine.info.taskList?.length ?? 0) <= 1 ? ['totalTime'] : []),
      ...(ext?.isInProcessing ? ['isCountingDown'] : []),
    ]);
    logger.info('=> killGcodeWorker', await ext?.killGcodeWorker());
  }

  function minimizeProcessing(): void {
    postMessageToMain(COMMON_VIEW_EVENT.FirstMinimize).catch(logger.warn);
    reset(['timeUse', 'timer', 'taskId', 'totalTime', 'hasCountTotalTime', 'hasGenerateTotalTime', 'isCountingDown']);
  }

  const isPreviewShown = () =>
    Boolean(machine.ext?.reactiveData.processing.visible) && !hasLeftPreview(currentState.value);

  /** Something else takes the place of the job's screens, whatever they show. */
  function leaveScreens(): void {
    if (isPreviewShown()) minimizePreview().catch(logger.warn);
    else if (machine.ext?.reactiveData.processing.visible) minimizeProcessing();
  }

  function getProcessingParameterSchemeCount(): number {
    const { allDisplays, currentId } = useEditorStore();
    const ids = allDisplays.flatMap(({ id }) => id ?? []);
    return DataSourceManage.dataSource?.getProcessDataList(currentId, ids).length ?? 0;
  }

  const steps: JobSteps = { recordOf, update, updateStepName, enterProcessing };
  return {
    data,
    currentState,
    isCombinedProcessing,
    isShowCountTime,
    isShowEstimateTime,
    currentTimeUse: computed(() => recordOf()?.timer?.value ?? null),
    addState,
    reset,
    updateStepName,
    updateTaskId,
    processStatus,
    getCountTime,
    enterProcessing,
    setStartTimer,
    resetTimeUse,
    getRealTimeUse,
    handleFinish,
    updateTotalTime,
    callProcessing,
    repeatProcess,
    minimizePreview,
    minimizeProcessing,
    leaveScreens,
    getProcessingParameterSchemeCount,
    updateCalculatedGcodeStatus: (isCalculatedGCode: boolean) => update({ isCalculatedGCode }),
    resetHasGenerateTotalTime: () => update({ hasGenerateTotalTime: -1 }),
    resetTimer: (instanceId = machine.instanceId) => data[instanceId]?.timer?.reset(),
    pauseTimer: (ext?: DeviceExtension) => recordOf(ext)?.timer?.pause(),
    finishProcess: () => reset(),
    calculateGcode: ({ isExportGcode = false } = {}) => (isExportGcode ? exportJob(steps) : buildJob(steps)),
    uploadGcode: (options?: { autoStart?: boolean }) => sendJob(steps, options),
    walkBorder: frame,
  };
});
