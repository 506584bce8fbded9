import { nextTask } from '@/platform/async';
import { cloneDeep } from 'lodash-es';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { OperationEventType, OperationSourceType, TableIdMapType, TaskModuleType } from '@/recovery/sync-names';
import { useAssetsStorage } from './assets-storage';
import type { Row } from './copy-database';
import { CloudFileParser, type MoveOptions } from './copy-records';
import { useCloudStorageStore } from './copy-tables';
import { useProcessParamsStorage } from './process-params-storage';
import { useCacheProjectKeyStorage } from './project-key-storage';
import { projectSource } from './project-source';
import { useProjectStorage } from './project-storage';
import { useCloudSyncQueueStore } from './sync-queue-store';
import { tableIdMapManager } from './table-id-map';

const TYPE = TableIdMapType.CANVAS;

/** Rows of the canvases. */
export const useCanvasStorage = () => {
  const store = useCloudStorageStore();

  const addItem = (description: string, eventType: OperationEventType, data: unknown) =>
    useCloudSyncQueueStore().add({
      description,
      eventType,
      data,
      actionType: TaskModuleType.CANVAS,
      sourceType: OperationSourceType.CANVAS,
    });

  /** The row as the canvas is now; its large pictures and paths have files of their own. */
  async function buildRow(record: CanvasRecord, options?: MoveOptions): Promise<Row> {
    const { canvas, assets } = await CloudFileParser.moveResources(record, projectSource().projectId, options);
    if (assets.displays.length) await useAssetsStorage().handleUpdateAssets([assets]);
    return canvas;
  }

  async function handleUpdateCanvasToProject(record = true): Promise<void> {
    const { projectId: id, canvasList: all } = projectSource();
    const canvasList = all.filter(({ hidden }) => !hidden).map(({ id: canvasId, title }) => ({ id: canvasId, title }));
    await useProjectStorage().handleUpdateProject({ id, canvasList }, { sentAs: record ? '更新画布列表' : undefined });
  }

  async function handleCreateCanvas(canvas: { id: string; title?: string }, record = true): Promise<void> {
    if (!canvas.id) {
      console.warn('[云存储]: 创建的画布 ID 不能为空');
      return;
    }
    const keyId = tableIdMapManager.getItem(TYPE, canvas.id) ?? tableIdMapManager.setItem(TYPE, canvas.id);
    const live = await projectSource().readCanvas(canvas.id);
    const row = { keyId, ...(await buildRow(live ?? (cloneDeep(canvas) as CanvasRecord))) };
    if (record) addItem('新建画布', OperationEventType.ADD, row);
    await store.updateCanvas([{ ...row, createTime: Date.now(), updateTime: null }]);
    await handleUpdateCanvasToProject(record);
    await useCacheProjectKeyStorage().handleFormatUpdateProjectKey(TYPE);
  }

  async function handleUpdateCanvas(rows: readonly Row[], record = true): Promise<void> {
    const known = rows.flatMap(row => {
      const keyId = tableIdMapManager.getItem(TYPE, row.id as string);
      if (!keyId) console.warn('[云存储]: 更新的画布表结构 ID 不存在');
      return keyId ? { ...row, keyId } : [];
    });
    if (record && known.length) addItem('更新画布', OperationEventType.MODIFY, known);
    await store.updateCanvas(known);
  }

  async function handleDeleteCanvas(canvasId: string, record = true): Promise<void> {
    if (record) addItem('删除画布', OperationEventType.DELETE, { id: canvasId });
    const keyId = tableIdMapManager.getItem(TYPE, canvasId);
    if (!keyId) {
      console.warn('[云存储]: 删除的画布表结构 ID 不存在');
      return;
    }
    // Taken out first: a change that is still being written must not bring the row back.
    tableIdMapManager.deleteItem(TYPE, canvasId);
    // All at once: undo may bring the canvas back, with rows of its own, before a slow disk has done this.
    await Promise.all([
      store.deleteCanvas([keyId]),
      useProcessParamsStorage().handleDeleteCanvasProcessParams([canvasId]),
      useAssetsStorage().handleDeleteCanvasAllAssets([canvasId]),
    ]);
    await handleUpdateCanvasToProject(record);
    await useCacheProjectKeyStorage().handleFormatUpdateProjectKey(TYPE);
  }

  /** Writes the canvases as they are now. */
  async function handleUpdateDisplays(
    entries: readonly { id: string }[],
    record = true,
    options?: MoveOptions,
  ): Promise<void> {
    for (const { id } of entries) {
      if (!id) {
        console.warn('[云存储]: 更新的画布 ID 不能为空');
        return;
      }
      const canvas = await projectSource().readCanvas(id);
      if (!canvas) continue;
      // Reading thousands of elements takes its time, and so does handing them on.
      await nextTask();
      await handleUpdateCanvas([{ ...(await buildRow(canvas, options)), updateTime: Date.now() }], record);
    }
  }

  return {
    handleCreateCanvas,
    handleUpdateCanvas,
    handleDeleteCanvas,
    handleUpdateDisplays,
    handleUpdateCanvasToProject,
    async handleUpdateCanvasSelected(selectedCanvasId: string, record = true): Promise<void> {
      const { projectId: id } = projectSource();
      await useProjectStorage().handleUpdateProject(
        { id, selectedCanvasId },
        { sentAs: record ? '更新选中画布' : undefined },
      );
    },
    async handleGetCanvasData(canvasIds: readonly string[]): Promise<Row[] | null> {
      const keys = tableIdMapManager.keysOf(TYPE, canvasIds);
      return keys.length ? ((await store.getCanvas(keys)).data ?? []).filter(row => row !== undefined) : null;
    },
    handleDeleteCanvasKeyId: (keys: string[]) => store.deleteCanvasNoQueue(keys),
  };
};
