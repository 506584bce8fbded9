import { defineStore } from 'pinia';
import { markRaw } from 'vue';
import { CloudStorageDBManager, logStorage, type Row } from './copy-database';
import { DBTableFields } from './database-names';
import { SerialQueue } from './serial-queue';

export interface StorageResult<Data = undefined> {
  status: 'success' | 'error';
  message: string;
  data?: Data;
}

export function rowsOf({ status, message, data = [] }: StorageResult<(Row | undefined)[]>): (Row | undefined)[] {
  if (status === 'error') throw new Error(message);
  return data;
}

const ACTIONS = {
  create: ['创建', 'creation'],
  get: ['获取', 'retrieval'],
  update: ['更新', 'update'],
  delete: ['删除', 'deletion'],
} as const;

/**
 * The tables of the project copies. Nothing here rejects; tasks run one after another. What a full disk doesn't take is an
 * error, but not forgotten: it is written as soon as there is room, and whoever reads it has it already.
 */
export const useCloudStorageStore = defineStore('cloudStorage', () => {
  const dbManager = markRaw(new CloudStorageDBManager());
  const dbQueue = markRaw(new SerialQueue());

  const attempt = async <Data>(
    action: keyof typeof ACTIONS,
    name: string,
    run: () => Promise<Data>,
    isQueued = true,
  ): Promise<StorageResult<Data>> => {
    const [label, word] = ACTIONS[action];
    const note = isQueued ? '' : '（非队列）';
    try {
      const data = await (isQueued ? dbQueue.push(run) : run());
      return { status: 'success', message: `[云存储]: 批量${label} ${name} 成功${note}`, data };
    } catch (error) {
      const method = `${action}${name}${isQueued ? '' : 'NoQueue'}`;
      logStorage('error', `Batch ${word} of ${name} failed${isQueued ? '' : ' (non-queue)'}`, { error, method });
      return { status: 'error', message: `[云存储]: 批量${label} ${name} 失败${note}: ${String(error)}` };
    }
  };

  /** Rows are taken over: their makers don't change them afterwards. */
  const operationsOf = (table: DBTableFields, name: string) => ({
    create: (rows: Row[]) => attempt('create', name, () => dbManager.addData(table, rows)),
    get: async (keys: string[]): Promise<StorageResult<(Row | undefined)[]>> => {
      const result = await attempt('get', name, () => dbManager.getData(table, keys));
      return { ...result, data: result.data ?? [] };
    },
    update: (rows: Row[]) => attempt('update', name, () => dbManager.updateData(table, rows)),
    delete: (keys: string[]) => attempt('delete', name, () => dbManager.deleteData(table, keys)),
    deleteNoQueue: (keys: string[]) => attempt('delete', name, () => dbManager.deleteData(table, keys), false),
    /** Reads, changes and writes a row as one task. Nothing is written when `change` gives nothing. */
    change: (key: string, change: (stored: Row | undefined) => Row | undefined) =>
      attempt('update', name, async () => {
        const [stored] = await dbManager.getData(table, [key]);
        const changed = change(stored);
        if (changed) await dbManager.updateData(table, [changed]);
        return changed;
      }),
  });

  const project = operationsOf(DBTableFields.ProjectsTable, 'Project');
  const canvas = operationsOf(DBTableFields.CanvasTable, 'Canvas');
  const processParams = operationsOf(DBTableFields.ProcessParamsTable, 'ProcessParams');
  const assets = operationsOf(DBTableFields.AssetsTable, 'Assets');
  const cacheProjectKey = operationsOf(DBTableFields.CacheProjectKeyTable, 'CacheProjectKey');

  return {
    dbManager,
    dbQueue,
    isConnected: (): boolean => dbManager.isConnected,
    /** Whether the disk has all of it. */
    isWritten: (): boolean => dbManager.isWritten,
    dbVersion: (): number => dbManager.dbVersion,

    createProject: project.create,
    getProject: project.get,
    updateProject: project.update,
    deleteProject: project.delete,
    deleteProjectNoQueue: project.deleteNoQueue,
    changeProject: project.change,

    createCanvas: canvas.create,
    getCanvas: canvas.get,
    updateCanvas: canvas.update,
    deleteCanvas: canvas.delete,
    deleteCanvasNoQueue: canvas.deleteNoQueue,

    createProcessParams: processParams.create,
    getProcessParams: processParams.get,
    updateProcessParams: processParams.update,
    deleteProcessParams: processParams.delete,
    deleteProcessParamsNoQueue: processParams.deleteNoQueue,
    changeProcessParams: processParams.change,

    createAssets: assets.create,
    getAssets: assets.get,
    updateAssets: assets.update,
    deleteAssets: assets.delete,
    deleteAssetsNoQueue: assets.deleteNoQueue,
    changeAssets: assets.change,

    createCacheProjectKey: cacheProjectKey.create,
    getCacheProjectKey: cacheProjectKey.get,
    updateCacheProjectKey: cacheProjectKey.update,
    deleteCacheProjectKey: cacheProjectKey.delete,
    deleteCacheProjectKeyNoQueue: cacheProjectKey.deleteNoQueue,
    changeCacheProjectKey: cacheProjectKey.change,
  };
});
