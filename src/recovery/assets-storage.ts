import { TableIdMapType } from '@/recovery/sync-names';
import type { Row } from './copy-database';
import type { AssetEntry, CanvasAssets } from './copy-records';
import { useCloudStorageStore } from './copy-tables';
import { useCacheProjectKeyStorage } from './project-key-storage';
import { tableIdMapManager } from './table-id-map';

const TYPE = TableIdMapType.ASSETS;

/** Rows that say where the large pictures and paths of a canvas lie. */
export const useAssetsStorage = () => {
  const store = useCloudStorageStore();

  async function handleUpdateAssets(entries: readonly CanvasAssets[]): Promise<void> {
    for (const { canvasId, displays } of entries) {
      if (!canvasId) {
        console.warn('[云存储]: 获取的画布 ID 不能为空');
        continue;
      }
      const known = tableIdMapManager.getItem(TYPE, canvasId);
      const keyId = known ?? tableIdMapManager.setItem(TYPE, canvasId);
      await store.changeAssets(keyId, stored => {
        const byId = new Map<string, AssetEntry>(
          (stored?.displays ?? []).map((entry: AssetEntry) => [entry.id, entry]),
        );
        for (const entry of displays) byId.set(entry.id, entry);
        const times = { createTime: stored?.createTime ?? Date.now(), updateTime: Date.now() };
        return { keyId, canvasId, displays: [...byId.values()], ...times };
      });
      if (!known) await useCacheProjectKeyStorage().handleFormatUpdateProjectKey(TYPE);
    }
  }

  return {
    handleUpdateAssets,
    async handleGetAssetsData(canvasIds: readonly string[]): Promise<Row[] | null> {
      const keys = tableIdMapManager.keysOf(TYPE, canvasIds);
      if (!keys.length) return null;
      return ((await store.getAssets(keys)).data ?? []).filter(row => row !== undefined);
    },
    async handleDeleteCanvasAllAssets(canvasIds: readonly string[]): Promise<void> {
      const keys = tableIdMapManager.keysOf(TYPE, canvasIds);
      if (!keys.length) return;
      for (const id of canvasIds) tableIdMapManager.deleteItem(TYPE, id);
      await store.deleteAssets(keys);
      await useCacheProjectKeyStorage().handleFormatUpdateProjectKey(TYPE);
    },
    async handleDeleteCanvasAssets(
      entries: readonly { canvasId: string; displays: readonly string[] }[],
    ): Promise<void> {
      for (const { canvasId, displays } of entries) {
        const keyId = tableIdMapManager.getItem(TYPE, canvasId);
        if (keyId)
          await store.changeAssets(
            keyId,
            stored =>
              stored && {
                ...stored,
                displays: stored.displays.filter(({ id }: AssetEntry) => !displays.includes(id)),
                updateTime: Date.now(),
              },
          );
      }
    },
    handleDeleteAssetsKeyId: (keys: string[]) => store.deleteAssetsNoQueue(keys),
  };
};
