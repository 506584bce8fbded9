import { OperationEventType, OperationSourceType, TableIdMapType, TaskModuleType } from '@/recovery/sync-names';
import type { Row } from './copy-database';
import { CloudFileParser } from './copy-records';
import { rowsOf, useCloudStorageStore } from './copy-tables';
import { useCacheProjectKeyStorage } from './project-key-storage';
import { projectSource } from './project-source';
import { useCloudSyncQueueStore } from './sync-queue-store';
import { tableIdMapManager } from './table-id-map';

const TYPE = TableIdMapType.PROCESS_PARAMS;

/** Rows of the processing parameters, one for each canvas. */
export const useProcessParamsStorage = () => {
  const store = useCloudStorageStore();

  const read = (canvasId: string): Row | undefined => {
    const parameters = projectSource().readProcessParams(canvasId);
    return parameters && CloudFileParser.toParameterRow(canvasId, parameters);
  };

  const addItem = (description: string, eventType: OperationEventType, data: Row) =>
    useCloudSyncQueueStore().add({
      description,
      eventType,
      data,
      actionType: TaskModuleType.PROCESS_PARAMS,
      sourceType: OperationSourceType.PROCESS_DATA,
    });

  async function handleUpdateCanvasProcessParams(
    canvasId: string,
    { sentAs }: { sentAs?: string } = {},
  ): Promise<void> {
    const parameters = read(canvasId);
    if (!parameters) return;
    const known = tableIdMapManager.getItem(TYPE, canvasId);
    const keyId = known ?? tableIdMapManager.setItem(TYPE, canvasId);
    if (sentAs) addItem(known ? sentAs : '新增画布加工参数', OperationEventType[known ? 'MODIFY' : 'ADD'], parameters);
    await store.changeProcessParams(keyId, stored => ({
      ...(stored ?? { keyId, createTime: Date.now() }),
      ...parameters,
      updateTime: stored ? Date.now() : null,
    }));
    if (!known) await useCacheProjectKeyStorage().handleFormatUpdateProjectKey(TYPE);
  }

  return {
    handleUpdateCanvasProcessParams,
    async handleInitProcessParams(canvasIds: readonly string[]): Promise<void> {
      for (const id of canvasIds) await handleUpdateCanvasProcessParams(id);
    },
    async handleBatchUpdateProcessParams(canvasIds: readonly string[]): Promise<void> {
      for (const id of canvasIds) await handleUpdateCanvasProcessParams(id, { sentAs: '更新画布加工参数' });
    },
    async handleDeleteCanvasProcessParams(canvasIds: readonly string[]): Promise<void> {
      const keys = tableIdMapManager.keysOf(TYPE, canvasIds);
      if (!keys.length) return;
      for (const id of canvasIds) tableIdMapManager.deleteItem(TYPE, id);
      await store.deleteProcessParams(keys);
      await useCacheProjectKeyStorage().handleFormatUpdateProjectKey(TYPE);
    },
    /** Rejects when they can't be read: the project would come back with the machine's own values. */
    async handleGetProcessParamsData(canvasIds: readonly string[]): Promise<Row[] | null> {
      const keys = tableIdMapManager.keysOf(TYPE, canvasIds);
      if (!keys.length) return null;
      return rowsOf(await store.getProcessParams(keys)).filter(row => row !== undefined);
    },
    handleDeleteProcessParamsKeyId: (keys: string[]) => store.deleteProcessParamsNoQueue(keys),
  };
};
