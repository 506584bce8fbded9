import { delay } from '@/platform/async';
import { getLocalUToken } from '@/platform/services/environment';
import { useNetwork } from '@/platform/use-network';
import { postMessageToAllView } from '@/platform/view-messages';
import { setToastMessage } from '@/project/project-glue';
import { updateProjectStatus } from '@/project/project-status';
import { FileType } from '@/protocol/view-events';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { logStorage } from '@/recovery/copy-database';
import { projectSource, type Account } from '@/recovery/project-source';
import { useProjectStorage } from '@/recovery/project-storage';
import { HTTP_ERROR_CODE, OperationEventType, OperationSourceType, SyncStatus } from '@/recovery/sync-names';
import { provideSync, useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { CloudSyncService, type CloudFailure } from './cloud-sync-service';
import { handleUpdateProjectCoverImage, isCoverOld, isCoverWelcome, noteOldCover } from './cover';
import { CloudSyncQueueExecutor } from './executor';
import { findNewerVersion, updateProjectInfo, type FailedStep, type StepResult } from './project-sender';
import { isSent, sent } from './sent-revision';
import { handleSyncBeforeCheck, inTurn, isSomebodyElses, isStepRunning, stepEnds } from './steps';
import { forgetOutage, handleSyncFail, isPassing } from './sync-errors';

/** A tab that is to close waits so long for its last cover. */
const LONGEST_COVER = 3000;

const sync = () => useCloudSyncQueueStore();

export const toFailure = (error: unknown): CloudFailure => {
  const { code = 'ERR_UNKNOWN', message } = Object(error) as { code?: string; message?: string };
  return { code, msg: message };
};

/** While a project is being opened from the cloud, nothing of it is a change. */
let isOpening = false;
export function setOpening(value: boolean): void {
  isOpening = value;
}

/** The project has come back from its copy. */
export function compareWithCloud(): void {
  sent.isUnknown = true;
  executor.startListener();
  void executor.tick();
}
const hasChanges = () => sent.isUnknown || sync().syncQueue.length > 0;

export type StepEnd = 'done' | 'failing' | 'stopped';

/** Sends what has changed. `isManual`: the user has asked for it, and hears how it ends. */
export async function processQueue(isManual = false): Promise<StepEnd> {
  if (!isManual) {
    // One that comes back after a crash doesn't know yet which version is its own.
    if (isOpening || projectSource().fileType === FileType.CACHE) return 'done';
    // It was deleted in My Space meanwhile.
    if (!sync().cloudProjectId) return 'stopped';
    if (isStepRunning()) return 'done';
    if (!hasChanges()) return isCoverOld() && isCoverWelcome() ? inTurn(sendCover) : 'done';
    // The page may not know yet whose login it is: a moment later it does.
    if (getLocalUToken() && !projectSource().account.uid) return 'done';
  }
  setOpening(false);
  if (!handleSyncBeforeCheck(isManual)) return 'stopped';
  return inTurn(account => sendChanges(account, isManual));
}

async function sendChanges(account: Account, isManual: boolean): Promise<StepEnd> {
  const store = sync();
  Object.assign(store, { syncStatus: SyncStatus.SYNCING, syncDynamicIconStatus: true });
  const takesCover = isManual || isCoverWelcome();
  const result = await bringUpToDate(account, { isManual, takesCover })
    .catch((error: unknown) => ({ failure: toFailure(error), size: 0 }))
    .finally(() => (store.syncDynamicIconStatus = false));
  if (result.failure) return endFailed(result, account, isManual);
  sent.isUnknown = false;
  if (!takesCover && !result.isSame) noteOldCover();
  await handleSyncUpdateSuccess(result);
  if (isManual && result.isSame && !store.isCloseProjectTab) setToastMessage('editor.v1_0.file_latest');
  return 'done';
}

async function bringUpToDate(
  account: Account,
  { isManual, takesCover }: { isManual: boolean; takesCover: boolean },
): Promise<StepResult> {
  const hasNewCover = takesCover && isCoverOld();
  if (takesCover) await handleUpdateProjectCoverImage(account);
  const isSwitched = sync().syncQueue.some(
    ({ sourceType, eventType }) =>
      sourceType === OperationSourceType.DEVICE_EXTEND && eventType === OperationEventType.SWITCH,
  );
  return updateProjectInfo({
    account,
    everything: isManual || sent.isUnknown,
    isWhole: isSwitched,
    hasNewCover,
  });
}

/** The same user has signed in anew while a step ran. */
const hasNewLogin = ({ uid, token }: Account) => {
  const { account } = projectSource();
  return account.uid === uid && account.token !== token;
};

function endFailed({ failure, size }: FailedStep, account: Account, isManual: boolean): StepEnd {
  const store = sync();
  store.syncPointer = 0;
  if (!isManual && failure.code === HTTP_ERROR_CODE.UTOKEN_INVALID && hasNewLogin(account)) {
    store.syncStatus = SyncStatus.NOT_SYNC;
    return 'failing';
  }
  handleSyncFail(failure, size, isManual);
  return isPassing(failure) ? 'failing' : 'stopped';
}

/** Nobody who waits for that is kept longer by a silent line, in milliseconds. */
const LONGEST_SHARING = 5000;

export async function share(): Promise<void> {
  if (projectSource().fileType !== FileType.CLOUD) return;
  const send = async () => {
    await useCloudStorageActionStore().flush();
    await stepEnds();
    await processQueue();
  };
  const sending = send().catch((error: unknown) => logStorage('warn', 'Changes could not be shared', error));
  await Promise.race([sending, delay(LONGEST_SHARING)]);
}

/** Whoever makes the project now would make an old version. What comes of a step that runs, that one tells. */
export async function tellNewerVersion(): Promise<void> {
  const { cloudProjectId } = sync();
  if (isStepRunning() || isOpening || !cloudProjectId || !useNetwork().isOnline.value || !getLocalUToken()) return;
  if (isSomebodyElses()) return;
  const failure = await inTurn(account => findNewerVersion(new CloudSyncService(account), cloudProjectId));
  if (failure?.code === HTTP_ERROR_CODE.VERSION_OUT_OF_DATE) handleSyncFail(failure, 0, true);
}

/** The cover follows the changes once the user rests. Nobody hears of it when it can't. */
async function sendCover(account: Account): Promise<StepEnd> {
  if (!useNetwork().isOnline.value || !getLocalUToken() || isSomebodyElses()) return 'stopped';
  await handleUpdateProjectCoverImage(account);
  const result = await updateProjectInfo({ account, hasNewCover: true });
  if (!result.failure) await handleSyncUpdateSuccess({ ...result, isSame: false });
  else {
    sync().syncPointer = 0;
    logStorage('warn', 'The cover could not be sent', result.failure);
  }
  return 'done';
}

/** For a tab that is about to close with everything saved. */
export async function sendLastCover(): Promise<void> {
  if (projectSource().fileType !== FileType.CLOUD || !isCoverOld() || isStepRunning()) return;
  const sending = inTurn(sendCover).catch((error: unknown) => logStorage('warn', 'The cover could not be sent', error));
  await Promise.race([sending, delay(LONGEST_COVER)]);
}

/** The cloud has what the project was when the step began; later changes wait for the next one. */
export async function handleSyncUpdateSuccess(result: {
  revision: number;
  cloudSyncTime: number | null;
  isSame?: boolean;
}): Promise<void> {
  const store = sync();
  // It was deleted in My Space while its last changes were on their way: now it lies only here.
  if (!store.cloudProjectId) return;
  const { projectId: id } = projectSource();
  const { cloudSyncTime, revision, isSame } = result;
  store.$patch({ syncStatus: SyncStatus.SYNC_SUCCESS, cloudSyncTime });
  store.setSyncErrorInfo();
  store.clear();
  forgetOutage();
  sent.revision = revision;
  const { cloudProjectId, cloudUserId: userId } = store;
  await useProjectStorage().handleUpdateProject({ id, cloudProjectId, cloudSyncTime, ...(userId && { userId }) });
  if (isSent()) {
    updateProjectStatus(id, false);
    await useCloudStorageActionStore().noteSaved();
  }
  if (!isSame) void postMessageToAllView({ type: 'updateCloudProjectList', from: 'project' });
}

const executor = new CloudSyncQueueExecutor(
  () => processQueue(),
  () => hasChanges() || isCoverOld(),
);

/** The network or the user is back, or there is room again. */
export function reUploadCloudProject(): void {
  if (projectSource().fileType === FileType.CLOUD && sync().cloudProjectId) executor.wake();
}

/** Changes of a project in the cloud go there by themselves from now on. */
export function startSynchronisation(): void {
  provideSync(() => executor.startListener());
}
