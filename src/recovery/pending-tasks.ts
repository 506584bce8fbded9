import { cloneDeep } from 'lodash-es';
import { WorkerPool } from '@/workers/worker-pool';

/** Keeps tasks until they are sent together; a failed sending puts them back. */
abstract class PendingTasks<Item> extends WorkerPool {
  protected pending: Item[] = [];

  appendTask(items: Item | Item[]): void {
    this.pending.push(...([items].flat() as Item[]));
  }

  protected async sendPending<Result>(type: string, ...rest: unknown[]): Promise<Result> {
    const sent = this.pending;
    this.pending = [];
    try {
      return await this.executeTask<Result>({ type, params: [cloneDeep(sent), ...rest] });
    } catch (error) {
      this.pending = [...sent, ...this.pending];
      throw error;
    }
  }
}

export interface CloudSyncTask {
  eventName: string;
  data: unknown;
}

/** Merges the changes that wait for the cloud. */
export class ActionSyncCloudHelper extends PendingTasks<CloudSyncTask> {
  /** Event names with their merged changes. */
  fetchCloudSyncUpdateInfo(): Promise<Map<string, any>> {
    return this.sendPending('fetchCloudSyncUpdateInfo');
  }
}

export interface ProjectCacheUpdate {
  projectData: any;
  waitingStableResources: any[];
}

/** Merges the changes that wait for the project's recovery copy. */
export class ProjectCacheHelper extends PendingTasks<unknown> {
  fetchProjectCacheUpdateInfo(projectData: unknown, cachedFiles: string[]): Promise<ProjectCacheUpdate> {
    return this.sendPending('fetchProjectCacheUpdateInfo', JSON.stringify(projectData), cachedFiles);
  }
}
