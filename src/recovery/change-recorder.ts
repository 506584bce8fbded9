import { defineStore } from 'pinia';
import { ref, shallowReactive } from 'vue';
import type { ElementRecord } from '@/canvas/model/record';
import { WorkerManager } from '@/canvas/q-canvas/worker-manager';
import { useAssetsStorage } from './assets-storage';
import { CanvasChanges } from './canvas-changes';
import { useCanvasStorage } from './canvas-storage';
import { logStorage } from './copy-database';
import { noteCopyTry } from './copy-health';
import { CopyMark } from './copy-mark';
import { CloudFileParser } from './copy-records';
import type { MergedChanges } from './merge-changes';
import { ActionSyncCloudHelper, ProjectCacheHelper } from './pending-tasks';
import { projectSource } from './project-source';
import { useDeviceStorage } from './project-storage';
import { SerialQueue } from './serial-queue';

export const CloudSyncActionType = {
  CANVAS_DISPLAY_CHANGED: 'CANVAS_DISPLAY_CHANGED',
  CANVAS_CHANGED: 'CANVAS_CHANGED',
  LAYER_CHANGED: 'LAYER_CHANGED',
  GROUP_CHANGED: 'GROUP_CHANGED',
  BATCH_TEMP_CHANGED: 'BATCH_TEMP_CHANGED',
  GUIDE_RULE_CHANGED: 'GUIDE_RULE_CHANGED',
  TANGENT_LINE_CHANGED: 'TANGENT_LINE_CHANGED',
} as const;
export type CloudSyncActionType = (typeof CloudSyncActionType)[keyof typeof CloudSyncActionType];

interface ChangeOptions {
  fromProjectInit?: boolean;
  formHistory?: boolean;
}

/** How long changes may wait to be written, in milliseconds. */
const LONGEST_WAIT = 2000;
/** Writing takes at most a sixth of the time. */
const REST = 5;
/** What couldn't be written is tried again then, without another change. */
const NEXT_TRY = 3000;

const hasLargeResource = ({ base64, dPath }: ElementRecord) =>
  CloudFileParser.isResourceOversize(base64) || CloudFileParser.isResourceOversize(dPath);

WorkerManager.provide({
  actionSyncCloud: () =>
    new ActionSyncCloudHelper(() => new Worker(new URL('./merge-worker.ts', import.meta.url), { type: 'module' })),
  projectCache: () =>
    new ProjectCacheHelper(() => new Worker(new URL('./merge-copy-worker.ts', import.meta.url), { type: 'module' })),
});

/**
 * Follows what happens on the canvases and keeps the project's copy up to date: bursts of changes are merged, and each
 * changed canvas is written once. After a crash the copy is all that is left of unsaved work.
 */
export const useCloudStorageActionStore = defineStore('cloudStorageAction', () => {
  const replaceToDefaultFont = ref(false);
  const resUploadPendingQueue = shallowReactive(new Map<string, number>());
  const writes = new SerialQueue();

  const changes = new CanvasChanges();
  const mark = new CopyMark();

  // ---- recording

  function record(eventName: CloudSyncActionType, data: unknown): void {
    WorkerManager.actionSyncCloudWorker.appendTask({ eventName, data });
    syncAction();
  }

  /** Only what tells the changes apart travels to the worker: rows are read from the canvases afterwards. */
  function recordDisplays(canvasId: string, action: string, data: readonly ElementRecord[], options?: ChangeOptions) {
    if (!data.length) return;
    for (const { id } of data.filter(hasLargeResource))
      if (id) resUploadPendingQueue.set(id, (resUploadPendingQueue.get(id) ?? 0) + 1);
    const elements = data.map(element => ({
      action,
      data: { id: element.id, isLarge: hasLargeResource(element) },
      options,
    }));
    record(CloudSyncActionType.CANVAS_DISPLAY_CHANGED, { canvasId, data: elements });
  }

  // ---- writing

  async function mergeChanges(): Promise<void> {
    const merged: MergedChanges = await WorkerManager.actionSyncCloudWorker.fetchCloudSyncUpdateInfo();
    changes.add(merged);
    if (merged.get('TANGENT_LINE_CHANGED')?.length) await useDeviceStorage().handleUpdateDevice();
  }

  const allCanvases = (): string[] =>
    projectSource()
      .canvasList.filter(({ hidden }) => !hidden)
      .map(({ id }) => id);

  /** Settle when the photos of batch tables that canvases name already are on the disk. */
  const photos = new Set<Promise<void>>();

  /** Changes don't wait until hundreds of photos are written. */
  async function writeRows(canvasIds: readonly string[], isRecorded = true): Promise<void> {
    const canvases = canvasIds.map(id => ({ id }));
    const onTheirWay: Promise<boolean>[] = [];
    await useCanvasStorage().handleUpdateDisplays(canvases, isRecorded, { onTheirWay });
    if (!onTheirWay.length) return;
    const written = Promise.all(onTheirWay)
      .then(async lieThere => {
        // A photo that can't have a file of its own stands in the canvas's row.
        if (lieThere.includes(false)) await writes.push(() => useCanvasStorage().handleUpdateDisplays(canvases, false));
      })
      .catch((error: unknown) => logStorage('error', 'Failed to write photos', error))
      .finally(() => photos.delete(written));
    photos.add(written);
  }

  async function updateDisplaysToDB(): Promise<void> {
    const taken = changes.take();
    const removed = [...taken.removed].map(([canvasId, ids]) => ({ canvasId, displays: [...ids] }));
    try {
      await writeRows(taken.changed);
      await writeRows(taken.opened, false);
      if (removed.length) await useAssetsStorage().handleDeleteCanvasAssets(removed);
      for (const { displays } of removed) CloudFileParser.forgetResources(displays);
    } catch (error) {
      changes.putBack(taken);
      throw error;
    } finally {
      // Also when writing failed: nothing is on its way any more.
      for (const id of taken.large) {
        const count = (resUploadPendingQueue.get(id) ?? 0) - 1;
        if (count > 0) resUploadPendingQueue.set(id, count);
        else resUploadPendingQueue.delete(id);
      }
    }
  }

  let waiting: ReturnType<typeof setTimeout> | undefined;
  /** The next writing may begin then. */
  let restsUntil = 0;

  function cancelWaiting(): void {
    clearTimeout(waiting);
    waiting = undefined;
  }

  async function writeNow(everything: boolean): Promise<void> {
    const start = performance.now();
    try {
      await mergeChanges();
    } catch (error) {
      logStorage('error', 'Failed to merge changes', error);
      // Nobody knows now which canvases have changed.
      changes.addChanged(allCanvases());
    }
    if (everything) changes.addOpened(allCanvases());
    try {
      // The mark comes last: a copy that is offered after a crash has what it promises.
      await updateDisplaysToDB().finally(() => mark.write());
      noteCopyTry('canvases');
    } catch (error) {
      noteCopyTry('canvases', error);
      restsUntil = performance.now() + NEXT_TRY;
      syncAction();
      throw error;
    }
    const end = performance.now();
    restsUntil = end + Math.min((end - start) * REST, LONGEST_WAIT);
  }

  /** Writes at once what still waits, and with `everything` also what the canvases have not reported yet. */
  async function flush({ everything = false } = {}): Promise<void> {
    cancelWaiting();
    await writes.push(() => writeNow(everything));
    await Promise.all(photos);
  }

  /** Writes at once what is to be written soon. */
  async function hurry(): Promise<void> {
    if (waiting) await flush();
  }

  /** What comes after a pause is safe at once; a large drawing doesn't hold up the hand that works on it. */
  function syncAction(): void {
    // A project that opens is drawn first: all of it stands somewhere already.
    const pause = projectSource().isLoading ? LONGEST_WAIT : restsUntil - performance.now();
    waiting ??= setTimeout(
      () => void flush().catch((error: unknown) => logStorage('error', 'Failed to write canvases', error)),
      pause,
    );
  }

  /** The project has changes that no file has. */
  function noteUnsaved(): void {
    mark.isUnsaved = true;
    if (!mark.isWritten) syncAction();
  }

  /** A file has everything: the copy isn't offered any more. */
  async function noteSaved(): Promise<void> {
    mark.isUnsaved = false;
    await writes.push(() => mark.write());
  }

  /** The project is closed: settles when nothing of it will be written any more. */
  async function stop(): Promise<void> {
    cancelWaiting();
    // A write that has failed meanwhile waits for another try.
    await writes.push(cancelWaiting);
    await Promise.all(photos);
  }

  return {
    replaceToDefaultFont,
    resUploadPendingQueue,
    flush,
    hurry,
    stop,
    noteUnsaved,
    noteSaved,

    recordDisplayAddAction(added: { id: string; data: readonly ElementRecord[] } & ChangeOptions): void {
      const { id, data, fromProjectInit = false, formHistory = false } = added;
      recordDisplays(id, 'add', data, { fromProjectInit, formHistory });
    },
    recordDisplayUpdateAction({ id, data }: { id: string; data: readonly ElementRecord[] }): void {
      recordDisplays(id, 'update', data);
    },
    recordDisplayRemoveAction({ id, displayIds }: { id: string; displayIds: readonly string[] }): void {
      recordDisplays(
        id,
        'remove',
        displayIds.map(displayId => ({ id: displayId }) as ElementRecord),
      );
    },
    recordCanvasAddAction: ({ data }: { data: { id: string } }): void =>
      record(CloudSyncActionType.CANVAS_CHANGED, { action: 'add', data: { id: data.id } }),
    recordCanvasRemoveAction: ({ id }: { id: string }): void =>
      record(CloudSyncActionType.CANVAS_CHANGED, { action: 'remove', data: { id } }),
    recordLayerUpdateAction: ({ id }: { id: string }): void =>
      record(CloudSyncActionType.LAYER_CHANGED, { action: 'update', data: { id } }),
    recordGroupUpdateAction: ({ id }: { id: string }): void =>
      record(CloudSyncActionType.GROUP_CHANGED, { action: 'update', data: { id } }),
    recordTangentLineUpdateAction(id: string, data?: unknown): void {
      if (id) record(CloudSyncActionType.TANGENT_LINE_CHANGED, { action: 'update', data: { id, data } });
    },
    recordGuideRuleUpdateAction(id: string, data?: unknown): void {
      if (id) record(CloudSyncActionType.GUIDE_RULE_CHANGED, { action: 'update', data: { id, data } });
    },
    recordBatchUpdateAction: (id: string): void =>
      record(CloudSyncActionType.BATCH_TEMP_CHANGED, { action: 'update', data: { id, batchData: {} } }),

    /** False while a picture or path of a canvas is still being written. */
    isAllCanvasResourceUpdReady: (): boolean => resUploadPendingQueue.size === 0,
  };
});
