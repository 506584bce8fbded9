import { defineStore } from 'pinia';
import { CacheProjectManager } from '@/recovery/copy-folders';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { announceChange } from '../announce-change';
import { useProjectState } from './project-state';

/** For packages of machines: one call for each kind of change that makes the project an unsaved one. */
export const useCacheStore = defineStore('cacheStore', () => {
  const mark = (): void => announceChange();

  return {
    cacheRefreshOfRedoUndo: mark,
    cacheRefreshOfDisplayAdd({ data }: { id?: string; data: readonly unknown[] }): void {
      if (data.length) mark();
    },
    cacheRefreshOfDisplayRemove: (_change?: unknown): void => mark(),
    cacheRefreshOfDisplayUpdate: (_change?: unknown): void => mark(),
    cacheRefreshOfCanvasAdd: (_change?: unknown): void => mark(),
    cacheRefreshOfCanvasRemove: (_change?: unknown): void => mark(),
    cacheRefreshOfDeviceDataUpdate: (_change?: unknown): void => mark(),

    /** Removes the recovery folder of this project or, when told so, those of all. */
    async clearProjectCache(all = false): Promise<void> {
      // A canvas that is still being written would make the folder anew.
      await useCloudStorageActionStore().stop();
      if (all) await CacheProjectManager.clearAll();
      else await CacheProjectManager.clearCacheDir(useProjectState().projectID);
    },
  };
});
