import { merge } from 'lodash-es';
import { ref } from 'vue';
import { logger } from '@/platform/logger';
import { taskManager } from '@/platform/tasks/task-manager';
import { secondsDone } from '@/protocol/job-pace';
import type { JobReport } from '@/protocol/machine-report';
import { PROCESSING_EVENT } from '@/protocol/processing';
import { MAX_HISTORY_TASKS, type TaskRecord } from '@/protocol/tasks';
import { JobFolders } from './job-folders';
import { isAtWork, isEnded, isHeld } from './job-states';
import { PrintQueue } from './print-queue';
import { printRecords } from './print-records';

const { START_PROCESS, PAUSE_PROCESS, DISCONNECT, CANCEL_PROCESS, FINISH_PROCESS } = PROCESSING_EVENT;
const needUpdateStatus: unknown[] = [START_PROCESS, PAUSE_PROCESS, DISCONNECT, CANCEL_PROCESS, FINISH_PROCESS];

export interface TaskLists {
  processingTasks: TaskRecord[];
  historyTasks: TaskRecord[];
}

/** In milliseconds, of a job that the host follows: used, or left when it is counted down. */
const timeOf = ({ currentStatus: status = '', countTime, totalTime, pace, progress, worked }: TaskRecord): number =>
  1000 * (countTime ? totalTime - secondsDone({ status, progress, time: worked }, totalTime, pace) : worked);

const timeNow = () => new Date().toISOString();

/** The jobs of all tabs: those that machines work on, and those that are over. They outlive the tab that began them. */
export class ProcessingTaskManager {
  private readonly processingTasks: TaskRecord[] = [];
  private readonly historyTasks: TaskRecord[] = [];
  private callback: (lists: TaskLists) => void = () => {};
  /** Jobs that their machines haven't begun. */
  private readonly waiting = new Map<string, TaskRecord>();
  /** Whether a machine works on one of them, or holds it. */
  readonly isAnyAtWork = ref(false);
  /** Whether the project is open. */
  hasTab: (projectId: string) => boolean = () => true;
  private readonly folders = new JobFolders({
    hasTab: id => this.hasTab(id),
    isListed: id => Boolean(this.getTaskDetail(id)),
    history: () => this.historyTasks,
  });
  private readonly prints = new PrintQueue({
    processing: this.processingTasks,
    history: this.historyTasks,
    take: id => this.take(id),
    archive: task => this.archive(task),
    tell: () => this.tell(),
  });
  private isReady = false;
  /** Settles when the kept list is there. */
  readonly ready = this.init();

  private async init(): Promise<void> {
    const list = await taskManager.readTaskList();
    const known = new Set([...this.processingTasks, ...this.historyTasks].map(({ id }) => id));
    // What came while the list was being read is newer.
    for (const record of list.filter(({ id }) => !known.has(id))) {
      if (record.isTjTask) this.prints.takeUp(record);
      else if (record.currentStatus === DISCONNECT && record.manualSet === false) this.processingTasks.push(record);
      else this.historyTasks.push(record);
    }
    this.isReady = true;
    this.folders.cleanUp(list);
    this.tell();
  }

  private tell(): void {
    this.isAnyAtWork.value = this.processingTasks.some(isHeld);
    this.callback({ processingTasks: this.processingTasks, historyTasks: this.historyTasks });
  }

  private take(id: string): TaskRecord | undefined {
    const index = this.processingTasks.findIndex(task => task.id === id);
    return index < 0 ? undefined : this.processingTasks.splice(index, 1)[0];
  }

  private archive(task: TaskRecord): TaskRecord | undefined {
    const dropped = this.historyTasks.length >= MAX_HISTORY_TASKS ? this.historyTasks.pop() : undefined;
    this.historyTasks.unshift(task);
    if (dropped) this.folders.forget(dropped);
    this.folders.removeForgotten();
    return dropped;
  }

  readonly watch = (callback: (lists: TaskLists) => void): void => {
    this.callback = callback;
    this.tell();
  };

  /** Pages tell what their jobs are, and the host what becomes of them. */
  readonly receiveProcessInfo = (told: TaskRecord | JobReport): void => {
    if ('worked' in told) this.hear(told as JobReport);
    // So does a package that steers its machine itself.
    else if (told.currentStatus)
      this.follow(told, told.currentStatus === START_PROCESS && !this.getTaskDetail(told.id));
    else this.describe(told);
  };

  private describe(job: TaskRecord): void {
    const known = this.processingTasks.find(({ id }) => id === job.id) ?? this.waiting.get(job.id);
    if (known) Object.assign(known, job, known.worked !== undefined && { timeUse: timeOf({ ...known, ...job }) });
    // Its time alone says nothing of it.
    else if (job.projectId && !this.getTaskDetail(job.id)) this.waiting.set(job.id, job);
    this.tell();
  }

  /** Another computer's job is no business of this list. */
  private hear(report: JobReport): void {
    // A machine that is held tells it once, also to a list that has only begun.
    if (!this.isReady) return void this.ready.then(() => this.hear(report));
    if (report.prints) this.prints.follow(printRecords(report)).catch(logger.warn);
    const { id, currentStatus, worked, progress } = report;
    const known = this.getTaskDetail(id) ?? this.waiting.get(id);
    // Prints have words of their own, also when their printer's package hands nothing over.
    if (!known || known.isTjTask) return;
    const job: TaskRecord = { ...known, currentStatus, worked, progress };
    job.timeUse = timeOf(job);
    const past = this.historyTasks.indexOf(known);
    if (!isAtWork(job)) {
      if (known.currentStatus !== currentStatus) job.finishTime = timeNow();
      // It may have ended while the application was closed.
      if (past < 0 || isEnded(known) || !isEnded(job)) return this.follow(job);
    }
    this.waiting.delete(id);
    // Whoever has given it up must be able to stop it, and somebody may begin it anew by the machine's own button.
    if (past >= 0) this.historyTasks.splice(past, 1);
    this.follow({ ...job, manualSet: false }, !this.processingTasks.some(task => task.id === id));
  }

  private follow(update: TaskRecord, isTakenUp = false): void {
    if (isTakenUp) this.processingTasks.unshift(update);
    const task = this.processingTasks.find(({ id }) => id === update.id);
    if (task && needUpdateStatus.includes(update.currentStatus)) {
      merge(task, update);
      if (isEnded(task) || (task.currentStatus === DISCONNECT && task.cannotReconnect)) {
        this.take(task.id);
        this.archive(task);
      }
      if (isTakenUp || task.currentStatus !== START_PROCESS) void this.keep(task);
    }
    this.tell();
  }

  /** At once: this page may crash or be closed, and the next one must know what the machine works on. */
  private async keep(task: TaskRecord): Promise<void> {
    await taskManager.updateTask(task);
    await taskManager.writeTaskList();
  }

  /** The project's page is gone, and with it whoever could make its jobs once more. */
  readonly leaveProject = (jobFolder?: string): void => {
    if (jobFolder) void taskManager.removeLeft(jobFolder);
    this.folders.removeForgotten();
  };

  /**
   * The project's page has crashed, and jobs that only its package has followed would seem to go on for ever. Those that a
   * machine still works on come back from the history as soon as it tells.
   */
  readonly releaseJobs = (projectId: string): void => {
    const isFollowed = (task: TaskRecord) =>
      task.projectId === projectId && !task.isTjTask && task.worked === undefined && task.currentStatus !== DISCONNECT;
    for (const task of this.processingTasks.filter(isFollowed)) {
      this.take(task.id);
      this.archive(task);
    }
    this.tell();
  };

  readonly addTjTask = (record: TaskRecord): Promise<void> => this.prints.add(record);
  readonly updateTjTasks = (records: TaskRecord[]): Promise<void> => this.prints.update(records);

  readonly setCurrentTaskToHistory = async (id: string): Promise<void> => {
    const task = this.take(id);
    if (task) this.historyTasks.unshift(task);
    this.tell();
    const list = await taskManager.readTaskList();
    if (list.some(record => record.id === id))
      taskManager.addTaskList(list.map(record => (record.id === id ? { ...record, manualSet: true } : record)));
    await taskManager.writeTaskList();
  };

  readonly getTaskDetail = (id: string): TaskRecord | undefined =>
    [...this.processingTasks, ...this.historyTasks].find(task => task.id === id);
  readonly GetLocalTasks = (): TaskLists => ({
    processingTasks: this.processingTasks,
    historyTasks: this.historyTasks,
  });
  readonly getHistoryTasks = (): TaskRecord[] => this.historyTasks;
}
