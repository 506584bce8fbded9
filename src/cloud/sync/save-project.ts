import { useNetwork } from '@/platform/use-network';
import { hasOnlineServices } from '@/platform/services/service-settings';
import { useEditorStore } from '@/project/stores/editor-store';
import { useProjectStore } from '@/project/stores/project-store';
import { FileType } from '@/protocol/view-events';
import { logStorage } from '@/recovery/copy-database';
import { projectSource } from '@/recovery/project-source';
import { CloudProjectActionType, HTTP_ERROR_CODE, SyncStatus } from '@/recovery/sync-names';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { firstUploadProject } from './first-upload';
import { resetProjectStatus } from './leave-cloud';
import { isSent } from './sent-revision';
import { stepEnds } from './steps';
import { handleSetToastMessage } from './sync-errors';
import { processQueue, reUploadCloudProject } from './synchronise';

const sync = () => useCloudSyncQueueStore();
const isInCloud = () => projectSource().fileType === FileType.CLOUD;

/** The save command: into the file or the cloud project that there is, or where the user wants it. */
export async function handleSaveProject(): Promise<void> {
  const { fileType } = projectSource();
  const isOffline = !useNetwork().isOnline.value && !isInCloud();
  if (!hasOnlineServices() || isOffline || fileType === FileType.LOCAL) {
    await useProjectStore().projectSave();
    return;
  }
  if (isInCloud()) await sendNow();
  // It lies with the older service, and moves.
  else if (fileType === FileType.OLD_CLOUD) await syncProject();
  else sync().saveNewProjectDialogVisible = true;
}

const asksUser = () => sync().syncStatus === SyncStatus.SYNC_FAIL && handleSetToastMessage();

async function sendNow(check = true): Promise<void> {
  // An automatic step may have begun before the latest edits, and may yet fail in a way that the user decides about.
  await stepEnds();
  if (check && asksUser()) return;
  useEditorStore().storeEdits();
  await processQueue(true);
}

/** The header's button. `check`: a failure that the user has to decide about comes first. */
export async function syncProject(check = true): Promise<void> {
  if (sync().cloudProjectId !== null) return sendNow(check);
  if (check && asksUser()) return;
  const { UPLOAD, CREATE } = CloudProjectActionType;
  await firstUploadProject(projectSource().fileType === FileType.LOCAL ? UPLOAD : CREATE);
}

/** Saves into the cloud, and closes the tab once everything is there. Otherwise the tab stays. */
export async function closeProjectUploadToCloud(): Promise<void> {
  const store = sync();
  store.isCloseProjectTab = true;
  logStorage('info', 'Upload to cloud before closing project tab', undefined, 0);
  try {
    await stepEnds();
    if (isInCloud() ? (await processQueue(true)) !== 'done' : !(await firstUploadProject())) return;
    // Edits that were made while the project was on its way.
    if (!isSent() && (await processQueue(true)) !== 'done') return;
    const project = useProjectStore();
    await project.discardRecovery();
    await project.closeWinSaveConfirmClose(true);
  } finally {
    store.isCloseProjectTab = false;
  }
}

/** A cloud project was deleted in My Space: maybe this one, and maybe there is room for this one now. */
export async function mySpaceDeleteCloudProject(deleted: {
  projectId?: string;
  cloudProjectId?: string;
}): Promise<void> {
  const store = sync();
  if (deleted.cloudProjectId && deleted.cloudProjectId === store.cloudProjectId) {
    await resetProjectStatus();
    store.showProjectDeleteDialog = true;
    return;
  }
  if (store.syncError.code !== HTTP_ERROR_CODE.SPACE_FULL) return;
  store.showSpaceFullDialog = false;
  if (isInCloud()) reUploadCloudProject();
  else {
    store.syncStatus = SyncStatus.NOT_SYNC;
    store.setSyncErrorInfo();
  }
}

/** After a login a failed project gets another chance. */
export function handleUserLoginCloudIconStatus(): void {
  const store = sync();
  if (store.syncStatus !== SyncStatus.SYNC_FAIL) return;
  store.syncStatus = SyncStatus.NOT_SYNC;
  store.setSyncErrorInfo();
}
