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

export interface RecordedChange {
  eventName: string;
  data: unknown;
}

/** Merges the changes of the canvases that wait for the project's copy. */
export class ActionSyncCloudHelper extends PendingTasks<RecordedChange> {
  /** Event names with their merged changes. */
  fetchCloudSyncUpdateInfo(): Promise<Map<string, any>> {
    return this.sendPending('fetchCloudSyncUpdateInfo');
  }
}

export interface CopyUpdate {
  projectData: any;
  waitingStableResources: any[];
}

/** Merges changes of elements into the text of a project, and takes large ones out into files. */
export class ProjectCacheHelper extends PendingTasks<unknown> {
  fetchProjectCacheUpdateInfo(projectData: unknown, existingFiles: string[]): Promise<CopyUpdate> {
    return this.sendPending('fetchProjectCacheUpdateInfo', JSON.stringify(projectData), existingFiles);
  }
}
