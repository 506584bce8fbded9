import { GTM_SOURCE } from '@/platform/analytics/sources';
import { delay } from '@/platform/async';
import { deviceService } from '@/platform/bridge';
import { findFile } from '@/platform/files/find-file';
import { fileToOpenFile } from '@/platform/files/file-names';
import { logger } from '@/platform/logger';
import { postMessageToMain } from '@/platform/view-messages';
import type { OrderName } from '@/protocol/machine-orders';
import { PROCESSING_EVENT } from '@/protocol/processing';
import { type TaskRecord } from '@/protocol/tasks';
import { ALL_PROJECT_VIEW_EVENT, COMMON_VIEW_EVENT, FileType, PROJECT_VIEW_EVENT } from '@/protocol/view-events';
import { type CancelAnswer, cancelAfterAsking } from '@/processing/job/headers/stop-job';
import { useTabsStore } from '../tabs/tabs-store';

const SHOWN_BY_THEN = 300;
const ANSWER_LIMIT = 300;

const addressOf = ({ projectId, extInstanceId, id: taskId }: TaskRecord) => ({ projectId, extInstanceId, taskId });

const showTab = ({ projectId }: TaskRecord, refresh = false) => useTabsStore().ChangeView(String(projectId), refresh);

/** Its machine goes on when the project's page has crashed, or its tab is closed. */
const hasPage = ({ projectId }: TaskRecord) =>
  useTabsStore().tabsData.some(({ id, status }) => id === projectId && status !== 'noResponse');

/** Opens the job's own screens. */
export async function showJob(task: TaskRecord): Promise<void> {
  await showTab(task);
  if (hasPage(task)) await postMessageToMain(PROJECT_VIEW_EVENT.UpdateCurrentInstanceId, addressOf(task));
}

/** Another machine of the project is at work: its screens must not be left. */
export async function isOtherMachineBusy(task: TaskRecord): Promise<boolean> {
  if (!hasPage(task)) return false;
  const { projectId, extInstanceId: instanceId } = task;
  const isBusy = postMessageToMain(PROJECT_VIEW_EVENT.isCurrentExtProcessing, { projectId, instanceId }, ANSWER_LIMIT);
  // Nobody waits for a page that is busy itself.
  return (await isBusy.catch(() => false)) === true;
}

type Order = 'PauseProcess' | 'StartProcess' | 'CancelProcess';
/** Straight to the machine, unless its package has left that to the project's page. */
async function order(task: TaskRecord, name: OrderName, event: Order): Promise<void> {
  if (!(await deviceService.order({ taskId: task.id }, name))) await postMessageToMain(event, addressOf(task));
}
export const pauseJob = (task: TaskRecord) => order(task, 'pause', 'PauseProcess');
export const continueJob = (task: TaskRecord) => order(task, 'resume', 'StartProcess');

export const cancelJob = (
  task: TaskRecord,
  question: { status: () => unknown; ask: () => Promise<CancelAnswer> },
): Promise<void> =>
  cancelAfterAsking(
    {
      pause: () => pauseJob(task),
      cancel: () => order(task, 'stop', 'CancelProcess'),
      goOn: () => continueJob(task),
    },
    question,
  );

// ---- the garment printer, whose jobs any tab can steer

/** Straight to the printer. False when its package has left that to pages. */
const steerPrint = ({ id: taskId }: TaskRecord, name: OrderName) => deviceService.order({ taskId }, name);
function tellPages(event: keyof typeof ALL_PROJECT_VIEW_EVENT, task: TaskRecord): Promise<unknown> {
  const { extInstanceId, id: taskId, currentStatus: status } = task;
  return postMessageToMain(event, { extInstanceId, taskId, status });
}

export async function cancelPrint(task: TaskRecord): Promise<void> {
  if (!(await steerPrint(task, 'stop'))) await tellPages(ALL_PROJECT_VIEW_EVENT.CancelDTTask, task);
}
export async function pausePrint(task: TaskRecord): Promise<void> {
  if (!(await steerPrint(task, 'pause'))) await tellPages(ALL_PROJECT_VIEW_EVENT.PauseDTTask, task);
  await showTab(task);
}
export async function startPrint(task: TaskRecord): Promise<void> {
  const isSteered = task.currentStatus === PROCESSING_EVENT.PAUSED && (await steerPrint(task, 'resume'));
  await showTab(task);
  if (!isSteered) await tellPages(ALL_PROJECT_VIEW_EVENT.StartDTTask, task);
}
export async function showPrint(task: TaskRecord): Promise<void> {
  await showTab(task);
  // Another tab's page would show it in its place.
  if (!hasPage(task)) return;
  await delay(SHOWN_BY_THEN);
  await tellPages(ALL_PROJECT_VIEW_EVENT.CallDTProcessing, task);
}

// ---- history

/** Brings the job's project back. False when there is no such file any more; fails when its drive doesn't answer. */
export async function viewFiles(task: TaskRecord): Promise<boolean> {
  const tabs = useTabsStore();
  if (tabs.tabsData.some(({ id }) => id === task.projectId)) {
    await showTab(task, true);
    return true;
  }
  const { filePath } = task;
  if (!filePath || !(await findFile(filePath))) return false;
  const serializedUrl = JSON.stringify(fileToOpenFile(filePath));
  const request = { serializedUrl, source: GTM_SOURCE.HOME_RECENT, type: FileType.LOCAL };
  await postMessageToMain(COMMON_VIEW_EVENT.PrepareAddNewTab, request);
  return true;
}

export const logFailure = (error: unknown) => logger.error('=> task list', error);
