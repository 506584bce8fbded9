import { TableIdMapType } from '@/recovery/sync-names';
import type { Row } from './copy-database';
import { useCloudStorageStore } from './copy-tables';
import { projectSource } from './project-source';
import { tableIdMapManager } from './table-id-map';

export const LISTS = {
  [TableIdMapType.CANVAS]: 'canvasIds',
  [TableIdMapType.PROCESS_PARAMS]: 'processingParamIds',
  [TableIdMapType.ASSETS]: 'assetIds',
} as const;

/** The list by which a restarted view finds all rows of its project. */
export const useCacheProjectKeyStorage = () => {
  const store = useCloudStorageStore();

  async function handleCreateProjectKey(projectId: string): Promise<void> {
    const lists = { canvasIds: [], processingParamIds: [], assetIds: [] };
    await store.createCacheProjectKey([
      { projectId, ...lists, isUnsaved: false, createTime: Date.now(), updateTime: null },
    ]);
  }

  async function handleGetProjectKey(projectId: string): Promise<Row | null> {
    return (await store.getCacheProjectKey([projectId])).data?.[0] ?? null;
  }

  async function handleUpdateProjectKey(changes: { projectId?: string; [list: string]: unknown }): Promise<void> {
    if (!changes.projectId) {
      console.warn('[云存储]: 更新主键信息的项目 ID 不能为空');
      return;
    }
    await store.changeCacheProjectKey(changes.projectId, stored => {
      if (!stored) console.warn('[云存储]: 更新的项目主键信息不存在');
      return stored && { ...stored, ...changes, updateTime: Date.now() };
    });
  }

  async function handleFormatUpdateProjectKey(type: TableIdMapType): Promise<void> {
    const list = [...tableIdMapManager.getMap(type)].map(([canvasId, keyId]) => ({ keyId, canvasId }));
    await handleUpdateProjectKey({ projectId: projectSource().projectId, [LISTS[type]]: list });
  }

  return {
    handleCreateProjectKey,
    handleGetProjectKey,
    handleUpdateProjectKey,
    handleFormatUpdateProjectKey,
    handleDeleteProjectKey: (projectId: string) => store.deleteCacheProjectKeyNoQueue([projectId]),
  };
};
