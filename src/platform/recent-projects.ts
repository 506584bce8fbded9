import { HOME_VIEW_EVENT } from '@/protocol/view-events';
import { logger } from './logger';
import { openSharedDatabase, type IndexedDBWrapper } from './shared-database';
import { postMessageToMain } from './view-messages';

export interface RecentProject {
  /** Of this entry; a project is known by its path. */
  id: string;
  path: string;
  name?: string;
  createTime: number;
  modifyTime: number;
  lastOpenTime: number;
  createdAt: number;
  [field: string]: any;
}

const STORE = 'projects';
const MOST = 10;

/** The projects that the home page offers to open again, shared by all views. */
export class RecentProjectsManager {
  private static instance: RecentProjectsManager | undefined;
  private database: Promise<IndexedDBWrapper> | undefined;

  static getInstance(): RecentProjectsManager {
    return (RecentProjectsManager.instance ??= new RecentProjectsManager());
  }

  async getAllRecentProject(): Promise<RecentProject[]> {
    const projects = await (await this.open()).getAllData<RecentProject>(STORE);
    return projects.map(project => ({
      ...project,
      lastOpenTime: project.lastOpenTime || project.modifyTime || Date.now(),
    }));
  }

  async deleteProject(id: string): Promise<void> {
    await (await this.open()).deleteData(STORE, id);
  }

  /** The project's file has another name now. */
  async renameProject(path: string, renamed: { path: string; name: string }): Promise<void> {
    const database = await this.open();
    const projects = await database.getAllData<RecentProject>(STORE);
    const known = projects.find(project => project.path === path);
    if (!known) return;
    // An earlier file of that name is gone.
    const replaced = projects.filter(project => project !== known && project.path === renamed.path);
    await database.run([
      ...replaced.map(({ id }) => ({ do: 'delete', store: STORE, key: id }) as const),
      { do: 'put', store: STORE, record: { ...known, ...renamed } },
    ]);
  }

  /** Notes that a project was opened or, when `modified`, saved. Beyond ten the oldest one goes. */
  async upsertProjectWithLimit(record: Partial<RecentProject> & { path: string }, modified = true): Promise<void> {
    await this.upsert(record, modified);
    postMessageToMain(HOME_VIEW_EVENT.RecentProjectsChange).catch((error: unknown) =>
      logger.warn('=> recent projects', error),
    );
  }

  private async upsert(record: Partial<RecentProject> & { path: string }, modified: boolean): Promise<void> {
    const database = await this.open();
    const projects = await database.getAllData<RecentProject>(STORE);
    const now = Date.now();
    const known = projects.find(({ path }) => path === record.path);
    if (known) {
      const time = modified ? { modifyTime: now } : { lastOpenTime: now };
      await database.updateData(STORE, { ...known, ...record, id: known.id, ...time });
      return;
    }
    const surplus = Math.max(0, projects.length + 1 - MOST);
    const oldest = projects.toSorted((a, b) => a.modifyTime - b.modifyTime).slice(0, surplus);
    const times = { createTime: now, modifyTime: now, lastOpenTime: now, createdAt: now };
    await database.run([
      ...oldest.map(({ id }) => ({ do: 'delete', store: STORE, key: id }) as const),
      { do: 'add', store: STORE, record: { ...record, ...times, id: crypto.randomUUID() } },
    ]);
  }

  private open(): Promise<IndexedDBWrapper> {
    this.database ??= openSharedDatabase('recentProjectsDB', { version: 1, stores: { [STORE]: { keyPath: 'id' } } });
    this.database.catch(() => (this.database = undefined));
    return this.database;
  }
}
