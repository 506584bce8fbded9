import { getLocalUToken } from '@/platform/services/environment';
import { useNetwork } from '@/platform/use-network';
import { postMessageToAllView } from '@/platform/view-messages';
import { setToastMessage } from '@/project/project-glue';
import { projectRevision, updateProjectStatus } from '@/project/project-status';
import { FileType } from '@/protocol/view-events';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { projectSource } from '@/recovery/project-source';
import { useProjectStorage } from '@/recovery/project-storage';
import { OperationEventType, OperationSourceType, SyncCheckStatus, SyncStatus } from '@/recovery/sync-names';
import { provideSync, useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import type { CloudFailure } from './cloud-sync-service';
import { handleUpdateProjectCoverImage } from './cover';
import { CloudSyncQueueExecutor } from './executor';
import { updateCloud, type StepResult } from './project-sender';
import { forgetOutage, handleSyncBeforeErrorTips, handleSyncFail, isPassing } from './sync-errors';

/** Covers are taken anew so often while the user works. */
const COVER_AGE = 60_000;

const sync = () => useCloudSyncQueueStore();
let coveredAt = 0;
/** The revision that the cloud has. */
let sentRevision = -1;
export const isSent = (): boolean => projectRevision() === sentRevision;

let running: Promise<unknown> | undefined;
/** One step at a time. */
export async function inTurn<Result>(step: () => Promise<Result>): Promise<Result> {
  const mine = step();
  running = mine;
  try {
    return await mine;
  } finally {
    if (running === mine) running = undefined;
  }
}
/** Settles when a step that has begun has ended. */
export const stepEnds = async (): Promise<void> => void (await running?.catch(() => undefined));

/** Whether a step may run. Tells the user why not. */
export function handleSyncBeforeCheck(isManual = false): boolean {
  const refuse = (status: SyncCheckStatus) => {
    handleSyncBeforeErrorTips(status, isManual);
    return false;
  };
  if (!useNetwork().isOnline.value) return refuse(SyncCheckStatus.OFFLINE);
  if (!getLocalUToken()) return refuse(SyncCheckStatus.NOT_LOGIN);
  if (running) {
    if (isManual) setToastMessage('editor.v1_0.be_saving');
    return false;
  }
  const { fileType, account } = projectSource();
  if (!account.uid) return refuse(SyncCheckStatus.NOT_LOGIN);
  if (fileType !== FileType.CLOUD) return true;
  const { cloudUserId } = sync();
  if (cloudUserId && account.uid !== cloudUserId) return refuse(SyncCheckStatus.USER_INFO_ERROR);
  return true;
}

export const toFailure = (error: unknown): CloudFailure => {
  const { code = 'ERR_UNKNOWN', message } = Object(error) as { code?: string; message?: string };
  return { code, msg: message };
};

/** While a project is being opened from the cloud, nothing of it is a change. */
let isOpening = false;
export function setOpening(value: boolean): void {
  isOpening = value;
}

/** The project has come back from its copy: nobody knows what of it the cloud has. */
let isUnknown = false;
export function compareWithCloud(): void {
  isUnknown = true;
  executor.start();
  void processQueue();
}
const hasWork = () => isUnknown || sync().syncQueue.length > 0;

export type StepEnd = 'done' | 'failing' | 'stopped';

/** Sends what has changed. `isManual`: the user has asked for it, and hears how it ends. */
export async function processQueue(isManual = false): Promise<StepEnd> {
  if (isOpening && !isManual) return 'done';
  setOpening(false);
  if (running && !isManual) return 'done';
  if (!isManual && !hasWork()) return 'done';
  // The page may not know yet whose login it is: a moment later it does.
  if (!isManual && getLocalUToken() && !projectSource().account.uid) return 'done';
  if (!handleSyncBeforeCheck(isManual)) return 'stopped';
  return inTurn(() => sendChanges(isManual));
}

async function sendChanges(isManual: boolean): Promise<StepEnd> {
  const store = sync();
  Object.assign(store, { syncStatus: SyncStatus.SYNCING, syncDynamicIconStatus: true });
  let result: StepResult;
  try {
    if (isManual || Date.now() - coveredAt > COVER_AGE) await renewCover();
    const isSwitched = store.syncQueue.some(
      ({ sourceType, eventType }) =>
        sourceType === OperationSourceType.DEVICE_EXTEND && eventType === OperationEventType.SWITCH,
    );
    result = await updateCloud({ everything: isManual || isUnknown, isWhole: isSwitched });
  } catch (error) {
    result = { failure: toFailure(error), size: 0 };
  } finally {
    store.syncDynamicIconStatus = false;
  }
  if (result.failure) {
    store.syncPointer = 0;
    handleSyncFail(result.failure, result.size, isManual);
    return isPassing(result.failure) ? 'failing' : 'stopped';
  }
  isUnknown = false;
  await handleSyncUpdateSuccess(result);
  if (isManual && result.isSame && !store.isCloseProjectTab) setToastMessage('editor.v1_0.file_latest');
  return 'done';
}

export async function renewCover(): Promise<void> {
  coveredAt = Date.now();
  await handleUpdateProjectCoverImage();
}

/** The cloud has what the project was when the step began; later changes wait for the next one. */
export async function handleSyncUpdateSuccess(result: {
  revision: number;
  cloudSyncTime: number | null;
  isSame?: boolean;
}): Promise<void> {
  const store = sync();
  const { projectId: id } = projectSource();
  const { cloudSyncTime, revision, isSame } = result;
  store.$patch({ syncStatus: SyncStatus.SYNC_SUCCESS, cloudSyncTime });
  store.setSyncErrorInfo();
  store.clear();
  forgetOutage();
  sentRevision = revision;
  const { cloudProjectId } = store;
  await useProjectStorage().handleUpdateProject({ id, cloudProjectId, cloudSyncTime }, false);
  if (isSent()) {
    await useCloudStorageActionStore().noteSaved();
    updateProjectStatus(id, false);
  }
  if (!isSame) void postMessageToAllView({ type: 'updateCloudProjectList', from: 'project' });
}

const executor = new CloudSyncQueueExecutor(() => processQueue(), hasWork);

/** The network or the user is back, or there is room again. */
export function reUploadCloudProject(): void {
  if (projectSource().fileType === FileType.CLOUD && sync().cloudProjectId) executor.wake();
}

/** Changes of a project in the cloud go there by themselves from now on. */
export function startSynchronisation(): void {
  provideSync(() => executor.start());
}
