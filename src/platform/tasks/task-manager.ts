import { cloneDeep, isEqual, merge, throttle } from 'lodash-es';
import { PROCESSING_EVENT } from '@/protocol/processing';
import {
  applyTaskListChange,
  CHANGE_TASK_LIST,
  MAX_HISTORY_TASKS,
  READ_TASK_LIST,
  type TaskListChange,
  type TaskRecord,
} from '@/protocol/tasks';
import { appDataPath, fileHelper, fs, rpcClient } from '../bridge';
import { logger } from '../logger';
import { JobTask } from './job-task';

const WRITE_DELAY = 2000;
/** `<platform>_<extension>_<serial number>_<time>`; the serial number may hold "_" itself. */
const JOB_FOLDER = /^(PC|PHONE|PAD|Mobile)_.+_\d{10,}$/;
const PRINT_JOB_FOLDER = /^[^-]+(-[^-]+){4}$/;
/** What a page is preparing: no other page's job gets in between. */
const PAGE_FOLDER = /^page_.+_\d{10,}$/;
const pageFolder = () => `page_${crypto.randomUUID()}_${Date.now()}`;

const isJobFolder = (name: string) => [JOB_FOLDER, PRINT_JOB_FOLDER, PAGE_FOLDER].some(kind => kind.test(name));

const isEnded = ({ currentStatus, manualSet }: TaskRecord) =>
  currentStatus === PROCESSING_EVENT.CANCEL_PROCESS ||
  currentStatus === PROCESSING_EVENT.FINISH_PROCESS ||
  manualSet === true;

function changeBetween(before: readonly TaskRecord[], after: readonly TaskRecord[]): TaskListChange {
  const known = new Map(before.map(record => [record.id, record]));
  const ids = new Set(after.map(({ id }) => id));
  return {
    changed: after.filter(record => !isEqual(known.get(record.id), record)),
    removed: [...known.keys()].filter(id => !ids.has(id)),
  };
}

/** The page's jobs by machine, and its view of the job list that all pages share. */
class TaskManager {
  readonly tasks: Record<string, JobTask> = {};
  /** The name of the folder where this page prepares its jobs. */
  readonly folder = pageFolder();
  /** What is being prepared here. */
  readonly tempTask = new JobTask({ folder: this.folder });
  private list: TaskRecord[] | undefined;
  /** The list as the host last gave it. */
  private known: TaskRecord[] = [];
  private readonly writeSoon = throttle(() => this.writeTaskList(), WRITE_DELAY);

  constructor() {
    globalThis.addEventListener?.('pagehide', () => this.writeSoon.flush());
  }

  createTask(extId: string, snCode = ''): JobTask {
    return (this.tasks[snCode] = new JobTask({ extId, snCode, platform: 'PC' }));
  }

  /** A job that this page had begun before it was loaded anew. */
  resumeTask(snCode: string, id: string): JobTask {
    return (this.tasks[snCode] = Object.assign(new JobTask(), { id }));
  }

  getTask(snCode: string): JobTask {
    return this.getTaskById(snCode) ?? this.tempTask;
  }

  getTaskById(key: string): JobTask | undefined {
    return Object.hasOwn(this.tasks, key) ? this.tasks[key] : undefined;
  }

  setTaskById(key: string, task: JobTask): void {
    this.tasks[key] = task;
  }

  createTjCustomTask(): JobTask {
    return new JobTask({ folder: this.folder });
  }

  /** Brings one job of the list up to date; a job that starts is added. */
  async updateTask(record: TaskRecord): Promise<void> {
    await this.readTaskList();
    // Another change may have come while this one waited.
    let list = [...(this.list ?? [])];
    const change = { ...record };
    if (change.currentStatus === PROCESSING_EVENT.DISCONNECT && change.cannotReconnect) change.manualSet = true;
    const index = list.findIndex(({ id }) => id === record.id);
    if (index >= 0) list[index] = merge(cloneDeep(list[index]), change);
    else if (change.currentStatus === PROCESSING_EVENT.START_PROCESS) list.unshift(change);
    const ended = list.filter(isEnded);
    if (ended.length > MAX_HISTORY_TASKS) list = list.filter(task => task !== ended.at(-1));
    logger.info('updatedTaskData=>', list);
    this.addTaskList(list);
  }

  async readTaskList(): Promise<TaskRecord[]> {
    if (this.list) return this.list;
    try {
      const shared = await rpcClient.invoke(READ_TASK_LIST);
      if (!this.list) {
        this.known = shared;
        this.list = cloneDeep(shared);
      }
    } catch (error) {
      logger.error(new Date().toLocaleString(), 'readTaskList', error);
    }
    return this.list ?? [];
  }

  /** Replaces the page's list; what differs from the shared one is sent a moment later. */
  addTaskList(list: TaskRecord[]): void {
    this.list = list;
    // It tells its failures itself.
    void this.writeSoon();
  }

  async writeTaskList(): Promise<void> {
    if (!this.list) return;
    const sent = cloneDeep(this.list);
    const change = changeBetween(this.known, sent);
    if (!change.changed.length && !change.removed.length) return;
    try {
      this.known = await rpcClient.invoke(CHANGE_TASK_LIST, change);
      // What this page changed while the host was writing stays; the rest is now as all pages see it.
      this.list = applyTaskListChange(cloneDeep(this.known), changeBetween(sent, this.list));
    } catch (error) {
      logger.error(new Date().toLocaleString(), 'writeTaskList', error);
    }
  }

  /** Names of the folders of jobs on this computer, those that pages have prepared included. */
  getLocalTaskDirs(): string[] {
    return this.readTaskFolder().filter(isJobFolder);
  }

  getGcodeFiles(): string[] {
    return this.readTaskFolder().filter(name => name.startsWith('layerSegment'));
  }

  /** What is left of a job or of a closed page. It may be much, and nobody waits for it. */
  async removeLeft(name: string): Promise<void> {
    if (!isJobFolder(name) || /[/\\]/.test(name)) return;
    try {
      await this.removeTaskDir(`${appDataPath}/task/${name}`);
    } catch (error) {
      logger.warn('=> job folder', name, error);
    }
  }

  /** For machine packages, by the folder's whole path. */
  async removeTaskDir(path: string): Promise<void> {
    await fileHelper.remove(path);
  }

  async removeFile(name: string): Promise<void> {
    try {
      await fs.unlink(`${appDataPath}/task/${name}`);
    } catch (error) {
      logger.error(`Error deleting file: ${name}`, error);
    }
  }

  /** The text of "head" or "tail" of a machine's job, empty when there is none. */
  readHeadAndTailCode(snCode: string, name: string): string {
    try {
      return fs.readFileSync(this.codeFile(snCode, name), 'utf8');
    } catch {
      return '';
    }
  }

  addHeadAndTailCode(snCode: string, name: string, text: string): void {
    fs.writeFileSync(this.codeFile(snCode, name), text, 'utf8');
  }

  private codeFile(snCode: string, name: string): string {
    return `${this.getTask(snCode).gcodeRootPath}${name}.txt`;
  }

  private readTaskFolder(): string[] {
    try {
      const folder = `${appDataPath}/task`;
      return fs.isExists(folder) ? fs.readdirSync(folder) : [];
    } catch (error) {
      logger.error('Error reading task directory:', error);
      return [];
    }
  }
}

export const taskManager = new TaskManager();
