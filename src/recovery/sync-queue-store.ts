import { defineStore } from 'pinia';
import { computed, ref, shallowRef } from 'vue';
import {
  SyncStatus,
  type OperationEventType,
  type OperationSourceType,
  type TaskModuleType,
} from '@/recovery/sync-names';
import type { TextKey } from '@/texts/text-keys';
import { projectSource } from './project-source';

export interface SyncItem {
  id: string;
  description: string;
  actionType: TaskModuleType;
  sourceType: OperationSourceType;
  eventType: OperationEventType;
  data: any;
}

export interface SyncError {
  code: number;
  message: string;
  type: 'warning' | 'error' | 'info';
  renderInfo?: { textI18nKey: TextKey; link: { labelI18nKey: TextKey; onClick: () => void } };
}

const noError = (): SyncError => ({ code: -1, message: '', type: 'warning' });

const subjectOf = ({ actionType, eventType, data }: Omit<SyncItem, 'id'>) => {
  const rows = [data].flat() as { id?: string; canvasId?: string }[];
  const fields = Object.keys(rows[0] ?? {});
  return JSON.stringify([actionType, eventType, rows.map(row => row?.canvasId ?? row?.id), fields]);
};

let wakeSync = () => {};
/** The online side says how its work begins; without it, changes only wait. */
export function provideSync(wake: () => void): void {
  wakeSync = wake;
}

/** Changes of the open project that its copy in the cloud doesn't have yet. */
export const useCloudSyncQueueStore = defineStore('cloudSyncQueue', () => {
  const syncQueue = shallowRef<SyncItem[]>([]);
  const syncPointer = ref(0);
  const syncError = ref(noError());
  const cloudProjectId = ref<string | null>(null);
  const oldProjectId = ref<string | number>(0);

  /** An item takes the place of an earlier one about the same thing, so that the queue stays small without a cloud. */
  function add(item: Omit<SyncItem, 'id'>): void {
    const subject = subjectOf(item);
    const covered = syncQueue.value.slice(0, syncPointer.value);
    const waiting = syncQueue.value.slice(syncPointer.value).filter(other => subjectOf(other) !== subject);
    syncQueue.value = [...covered, ...waiting, { ...item, id: crypto.randomUUID() }];
    if (cloudProjectId.value !== null) wakeSync();
  }

  function remove(id: string): void {
    syncQueue.value = syncQueue.value.filter(item => item.id !== id);
  }

  function clear(): void {
    syncQueue.value = syncQueue.value.slice(syncPointer.value);
    syncPointer.value = 0;
  }

  function clearAll(): void {
    syncQueue.value = [];
    syncPointer.value = 0;
  }

  return {
    syncQueue,
    syncPointer,
    syncError,
    cloudProjectId,
    oldProjectId,
    cloudUserId: ref<string | null>(null),
    cloudSyncTime: ref<number | null>(null),
    syncStatus: ref<SyncStatus>(SyncStatus.NOT_SYNC),
    syncDynamicIconStatus: ref(false),
    firstSyncDialogVisible: ref(false),
    firstSyncNameDialogVisible: ref(false),
    saveNewProjectDialogVisible: ref(false),
    currentUploadingSign: ref(-1),
    uploadingCancelStatusMap: ref(new Map<number, boolean>()),
    showLoginAccountError: ref(false),
    isCloseProjectTab: ref(false),
    showSpaceFullDialog: ref(false),
    showVersionUpdateDialog: ref(false),
    releaseSpaceSize: ref(0),
    isProjectSizeExceed: ref(false),
    showProjectDeleteDialog: ref(false),
    showUnknownErrorDialog: ref(false),
    fileType: computed(() => projectSource().fileType),

    add,
    remove,
    clear,
    clearAll,
    setSyncErrorInfo(error?: SyncError): void {
      syncError.value = error ?? noError();
    },
    setCloudProjectId(id: string | null): void {
      cloudProjectId.value = id;
    },
    setOldCloudProjectId(id: string | number): void {
      oldProjectId.value = id;
    },
  };
});
