import { getLocalUToken } from '@/platform/services/environment';
import { useNetwork } from '@/platform/use-network';
import { isProjectOpen } from '@/project/document/live-document';
import { setToastMessage } from '@/project/project-glue';
import { FileType } from '@/protocol/view-events';
import { projectSource, type Account } from '@/recovery/project-source';
import { SyncCheckStatus } from '@/recovery/sync-names';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { handleSyncBeforeErrorTips } from './sync-errors';

// Steps in which a project and the cloud come together: one at a time.

let running: Promise<unknown> | undefined;
/** One step at a time. All of it is done for the account that it begins with, whoever signs in meanwhile. */
export async function inTurn<Result>(step: (account: Account) => Promise<Result>): Promise<Result> {
  const mine = step(projectSource().account);
  running = mine;
  try {
    return await mine;
  } finally {
    if (running === mine) running = undefined;
  }
}
export const isStepRunning = (): boolean => Boolean(running);
/** Settles when a step that has begun has ended. */
export const stepEnds = async (): Promise<void> => void (await running?.catch(() => undefined));

/** The project in the cloud belongs to another account than the one that is signed in. */
export function isSomebodyElses(): boolean {
  const { cloudUserId } = useCloudSyncQueueStore();
  return Boolean(cloudUserId) && projectSource().account.uid !== cloudUserId;
}

/** Whether a step may run. Tells the user why not. */
export function handleSyncBeforeCheck(isManual = false): boolean {
  const refuse = (status: SyncCheckStatus) => {
    handleSyncBeforeErrorTips(status, isManual);
    return false;
  };
  // What could not be opened, or isn't all there yet, would take the place of the whole project.
  if (!isProjectOpen()) return false;
  if (!useNetwork().isOnline.value) return refuse(SyncCheckStatus.OFFLINE);
  if (!getLocalUToken()) return refuse(SyncCheckStatus.NOT_LOGIN);
  if (running) {
    if (isManual) setToastMessage('editor.v1_0.be_saving');
    return false;
  }
  const { fileType, account } = projectSource();
  if (!account.uid) return refuse(SyncCheckStatus.NOT_LOGIN);
  if (fileType === FileType.CLOUD && isSomebodyElses()) return refuse(SyncCheckStatus.USER_INFO_ERROR);
  return true;
}
