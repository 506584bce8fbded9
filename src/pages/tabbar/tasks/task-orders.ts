import { GTM_SOURCE } from '@/platform/analytics/sources';
import { delay } from '@/platform/async';
import { fileHelper } from '@/platform/bridge';
import { fileToOpenFile } from '@/platform/files/read-file';
import { logger } from '@/platform/logger';
import { postMessageToMain } from '@/platform/view-messages';
import { PROCESSING_EVENT } from '@/protocol/processing';
import { type TaskRecord } from '@/protocol/tasks';
import { ALL_PROJECT_VIEW_EVENT, COMMON_VIEW_EVENT, FileType, PROJECT_VIEW_EVENT } from '@/protocol/view-events';
import { type CancelAnswer, cancelAfterAsking } from '@/processing/job/headers/stop-job';
import { useHeaderStore } from '../stores/header-store';

const SHOWN_BY_THEN = 300;

const addressOf = ({ projectId, extInstanceId, id: taskId }: TaskRecord) => ({ projectId, extInstanceId, taskId });

const showTab = ({ projectId }: TaskRecord, refresh = false) => useHeaderStore().ChangeView(String(projectId), refresh);

/** Opens the job's own screens. */
export async function showJob(task: TaskRecord): Promise<void> {
  await showTab(task);
  await postMessageToMain(PROJECT_VIEW_EVENT.UpdateCurrentInstanceId, addressOf(task));
}

/** Another machine of the project is at work: its screens must not be left. */
export const isOtherMachineBusy = async ({ projectId, extInstanceId }: TaskRecord): Promise<boolean> =>
  (await postMessageToMain(PROJECT_VIEW_EVENT.isCurrentExtProcessing, { projectId, instanceId: extInstanceId })) ===
  true;

export const pauseJob = (task: TaskRecord) => postMessageToMain(PROJECT_VIEW_EVENT.PauseProcess, addressOf(task));
export const continueJob = (task: TaskRecord) => postMessageToMain(PROJECT_VIEW_EVENT.StartProcess, addressOf(task));

/** The orders go straight to the machine; its tab follows for whoever wants to look. */
export const cancelJob = (task: TaskRecord, ask: () => Promise<CancelAnswer>): Promise<void> =>
  cancelAfterAsking(
    {
      pause: () => pauseJob(task),
      cancel: () => postMessageToMain(PROJECT_VIEW_EVENT.CancelProcess, addressOf(task)),
      goOn: () => continueJob(task),
    },
    { isRunning: task.currentStatus === PROCESSING_EVENT.START_PROCESS, ask },
  );

// ---- the garment printer, whose jobs any tab can steer

const orderPrint = (event: keyof typeof ALL_PROJECT_VIEW_EVENT, task: TaskRecord) => {
  const { extInstanceId, id: taskId, currentStatus: status } = task;
  return postMessageToMain(event, { extInstanceId, taskId, status });
};
export const cancelPrint = (task: TaskRecord) => orderPrint(ALL_PROJECT_VIEW_EVENT.CancelDTTask, task);
export async function pausePrint(task: TaskRecord): Promise<void> {
  await orderPrint(ALL_PROJECT_VIEW_EVENT.PauseDTTask, task);
  await showTab(task);
}
export async function startPrint(task: TaskRecord): Promise<void> {
  await showTab(task);
  await orderPrint(ALL_PROJECT_VIEW_EVENT.StartDTTask, task);
}
export async function showPrint(task: TaskRecord): Promise<void> {
  await showTab(task);
  await delay(SHOWN_BY_THEN);
  await orderPrint(ALL_PROJECT_VIEW_EVENT.CallDTProcessing, task);
}

// ---- history

/** Brings the job's project back. False when there is no such file any more. */
export async function viewFiles(task: TaskRecord): Promise<boolean> {
  const tabs = useHeaderStore();
  if (tabs.tabsData.some(({ id }) => id === task.projectId)) {
    await showTab(task, true);
    return true;
  }
  const { filePath } = task;
  if (!filePath || !fileHelper.exists(filePath)) return false;
  const serializedUrl = JSON.stringify(fileToOpenFile(filePath));
  const request = { serializedUrl, source: GTM_SOURCE.HOME_RECENT, type: FileType.LOCAL };
  await postMessageToMain(COMMON_VIEW_EVENT.PrepareAddNewTab, request);
  return true;
}

export const logFailure = (error: unknown) => logger.error('=> task list', error);
