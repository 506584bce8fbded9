import { isEqual } from 'lodash-es';
import { FileType } from '@/protocol/view-events';
import { OperationEventType, OperationSourceType, TableIdMapType, TaskModuleType } from '@/recovery/sync-names';
import { useAssetsStorage } from './assets-storage';
import { logStorage, type Row } from './copy-database';
import { DB_VERSION } from './database-names';
import type { ProjectRecords } from './copy-records';
import { rowsOf, useCloudStorageStore } from './copy-tables';
import { useProcessParamsStorage } from './process-params-storage';
import { LISTS, useCacheProjectKeyStorage } from './project-key-storage';
import { projectSource } from './project-source';
import { useCloudSyncQueueStore } from './sync-queue-store';
import { tableIdMapManager } from './table-id-map';

export interface TabInformation {
  id?: string;
  name?: string;
  type?: FileType;
  payload?: { cloudProjectId?: string; fileOssId?: string };
}

const { PROJECT } = TaskModuleType;

interface UpdateOptions {
  /** What the change is called on its way to My Space. Without a name it stays in the copy. */
  sentAs?: string;
  /** Does nothing when all is there already. */
  skipEqual?: boolean;
}

/** The row of the open project, and all that belongs to it. */
export const useProjectStorage = () => {
  const store = useCloudStorageStore();

  const addItem = (description: string, eventType: OperationEventType, data: Row): void =>
    useCloudSyncQueueStore().add({
      description,
      eventType,
      data,
      actionType: PROJECT,
      sourceType: OperationSourceType.PROJECT,
    });

  async function handleCreateProject(tab: TabInformation, record = true): Promise<void> {
    const { id, name = '', type, payload } = tab;
    if (!id) {
      console.warn('[云存储]: 创建项目的 ID 不能为空');
      return;
    }
    const { account, appVersion, meta } = projectSource();
    const row = {
      id,
      name,
      size: 0,
      canvasList: [],
      deviceInfo: {},
      userId: account.uid,
      cloudProjectId: payload?.cloudProjectId ?? '',
      coverImage: '',
      coverImageSize: 0,
      selectedCanvasId: '',
      indexedDBVersion: DB_VERSION,
      ua: navigator.userAgent,
      appVersion,
      minRequiredVersion: '',
      meta: [...meta],
      extendInfo: {},
      cloudSyncTime: null,
      createTime: Date.now(),
      updateTime: null,
    };
    const isKnown = payload?.cloudProjectId || payload?.fileOssId || type === FileType.LOCAL || type === FileType.CLOUD;
    if (record && !isKnown) addItem('新建项目', OperationEventType.ADD, row);
    await store.createProject([row]);
    await useCacheProjectKeyStorage().handleCreateProjectKey(id);
  }

  async function handleUpdateProject(
    changes: { id?: string; [field: string]: unknown },
    { sentAs, skipEqual = false }: UpdateOptions = {},
  ): Promise<void> {
    const { id } = changes;
    if (!id) {
      console.warn('[云存储]: 更新项目 ID 不能为空');
      return;
    }
    await store.changeProject(id, stored => {
      if (!stored) {
        console.warn('[云存储]: 当前项目信息不存在');
        return undefined;
      }
      if (skipEqual && Object.entries(changes).every(([key, value]) => isEqual(stored[key], value))) return undefined;
      if (sentAs) addItem(sentAs, OperationEventType.MODIFY, changes);
      return { ...stored, ...changes, updateTime: Date.now() };
    });
  }

  async function handleGetProjectData(projectId: string): Promise<Row | null> {
    return (await store.getProject([projectId])).data?.[0] ?? null;
  }

  /** Rejects when the database can't be read: nobody may take that for a project without records. */
  async function handleGetProjectAllData(canvasId?: string): Promise<ProjectRecords | null> {
    const [project] = rowsOf(await store.getProject([projectSource().projectId]));
    if (!project) {
      console.warn('[云存储]: 获取的项目信息不存在');
      return null;
    }
    const listed = new Map<string, string>((project.canvasList ?? []).map(({ id, title }: Row) => [id, title]));
    const ids: string[] = canvasId ? [canvasId] : [...listed.keys()];
    const found = rowsOf(await store.getCanvas(tableIdMapManager.keysOf(TableIdMapType.CANVAS, ids)));
    // A new title is written into the list only.
    const canvasList = found.flatMap(row => (row ? { ...row, title: listed.get(row.id as string) ?? row.title } : []));
    if (!canvasList.length) {
      console.warn('[云存储]: 获取的画布信息不存在');
      return null;
    }
    return {
      project,
      canvasList,
      processingParamsList: (await useProcessParamsStorage().handleGetProcessParamsData(ids)) ?? [],
      assetsList: (await useAssetsStorage().handleGetAssetsData(ids)) ?? [],
    };
  }

  /** Everything that is left of the project after a crash. */
  async function handleGetRecoveryProjectData(): Promise<ProjectRecords | null | undefined> {
    const { projectId } = projectSource();
    const [keys] = rowsOf(await store.getCacheProjectKey([projectId]));
    if (!keys) {
      logStorage('error', 'The project key information to be recovered does not exist', { projectId });
      return undefined;
    }
    tableIdMapManager.clearAllMap();
    for (const [type, list] of Object.entries(LISTS) as [TableIdMapType, string][])
      for (const { canvasId, keyId } of keys[list] ?? []) tableIdMapManager.setItem(type, canvasId, keyId);
    return handleGetProjectAllData();
  }

  async function handleDeleteProjectAllData(projectId = projectSource().projectId): Promise<void> {
    const keys = await useCacheProjectKeyStorage().handleGetProjectKey(projectId);
    const keyIds = (list?: Row[]) => (list ?? []).map(({ keyId }) => keyId as string);
    await Promise.all([
      store.deleteCanvasNoQueue(keyIds(keys?.canvasIds)),
      store.deleteProcessParamsNoQueue(keyIds(keys?.processingParamIds)),
      store.deleteAssetsNoQueue(keyIds(keys?.assetIds)),
      store.deleteProjectNoQueue([projectId]),
      store.deleteCacheProjectKeyNoQueue([projectId]),
    ]);
    logStorage('info', 'Successfully deleted all project data', projectId, 0);
  }

  async function handleUpdateProjectMaterial(
    materials: { materialList?: unknown[]; materialTypeList?: unknown[] },
    record = true,
  ): Promise<void> {
    const { materialList = [], materialTypeList = [] } = materials;
    if (!materialList.length && !materialTypeList.length) {
      console.warn('[云存储]: 加工材料信息为空，不更新');
      return;
    }
    const { projectId: id } = projectSource();
    const deviceInfo = { ...(await handleGetProjectData(id))?.deviceInfo, materialList, materialTypeList };
    await handleUpdateProject({ id, deviceInfo }, { sentAs: record ? '更新加工材料信息' : undefined });
  }

  /** The machine as the project file would name it. */
  async function handleUpdateDevice(record = true): Promise<void> {
    const source = projectSource();
    const device = source.readDevice();
    if (!device) return;
    const deviceInfo = { ...device, extId: device.extId ?? device.id };
    const sentAs = record && !source.isLoading ? '更新设备信息' : undefined;
    await handleUpdateProject({ id: source.projectId, deviceInfo }, { sentAs, skipEqual: true });
  }

  return {
    handleCreateProject,
    handleUpdateProject,
    handleGetProjectData,
    handleGetProjectAllData,
    handleGetRecoveryProjectData,
    handleDeleteProjectAllData,
    handleUpdateProjectMaterial,
    handleUpdateDevice,
    async handleUpdateUserInfo(): Promise<void> {
      const { projectId: id, account } = projectSource();
      // One in My Space stays its owner's, also while it is still coming back after a crash.
      if (useCloudSyncQueueStore().cloudProjectId || (await handleGetProjectData(id))?.cloudProjectId) return;
      await handleUpdateProject({ id, userId: account.uid }, { sentAs: '更新用户信息' });
    },
  };
};

export const useDeviceStorage = () => ({ handleUpdateDevice: useProjectStorage().handleUpdateDevice });
