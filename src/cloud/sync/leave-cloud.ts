/*
 * Turns the open cloud project into one that is saved nowhere. It first clears the store and
 * changes the file type and the tab, then drops what is remembered of earlier sending, and last
 * updates the project's record. The order runs from what the user sees to what is kept on the
 * computer.
 */
import { noteOnlyHere } from '@/project/document/opened-document';
import { setProjectFileType, updateCurrentProjectTabInfo } from '@/project/project-glue';
import { updateProjectStatus } from '@/project/project-status';
import { FileType } from '@/protocol/view-events';
import { projectSource } from '@/recovery/project-source';
import { useProjectStorage } from '@/recovery/project-storage';
import { SyncStatus } from '@/recovery/sync-names';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { forgetSentFiles } from './send-resources';
import { forget } from './sync-memory';

/** The project isn't in the cloud any more: here it goes on as one that is saved nowhere. */
export async function resetProjectStatus(): Promise<void> {
  // Read once at the start, so that the status and the record below concern the same project even
  // if another one is opened during the waiting.
  const { projectId: id } = projectSource();
  useCloudSyncQueueStore().$patch({
    syncStatus: SyncStatus.NOT_SYNC,
    cloudProjectId: null,
    cloudSyncTime: null,
    cloudUserId: null,
  });
  useCloudSyncQueueStore().setSyncErrorInfo();
  setProjectFileType(FileType.NEW);
  // Not awaited: the change goes on without the tab's answer.
  void updateCurrentProjectTabInfo('');
  noteOnlyHere();
  updateProjectStatus(id, true);
  // Otherwise the next upload could name pictures by addresses that belonged to the project in the
  // cloud.
  forgetSentFiles();
  await forget();
  // Recovery after a crash goes by the record's cloudProjectId. One left here would make this a
  // cloud project again.
  await useProjectStorage().handleUpdateProject({ id, cloudProjectId: '', cloudSyncTime: null });
}
