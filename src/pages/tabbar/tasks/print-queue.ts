import { merge } from 'lodash-es';
import { taskManager } from '@/platform/tasks/task-manager';
import { PROCESSING_EVENT } from '@/protocol/processing';
import type { TaskRecord } from '@/protocol/tasks';
import { isEnded } from './job-states';

const { DISCONNECT, CANCEL_PROCESS, FINISH_PROCESS } = PROCESSING_EVENT;
const HEATED = 2;

/** A printed shirt still has to be heated. */
const isDone = ({ currentStatus, heatStatus }: TaskRecord) =>
  currentStatus === CANCEL_PROCESS || (currentStatus === FINISH_PROCESS && heatStatus === HEATED);

/** A kept print whose printer hasn't spoken yet, and may be off or gone. */
const interrupted = (print: TaskRecord): TaskRecord => ({
  ...print,
  currentStatus: DISCONNECT,
  finishTime: print.finishTime ?? new Date().toISOString(),
});

/** The lists of all jobs, which the prints are among. */
interface Jobs {
  readonly processing: TaskRecord[];
  readonly history: TaskRecord[];
  take(id: string): TaskRecord | undefined;
  /** Gives back what the history has no more room for. */
  archive(task: TaskRecord): TaskRecord | undefined;
  tell(): void;
}

/** The garment printer's jobs, which wait for each other. */
export class PrintQueue {
  constructor(private readonly jobs: Jobs) {}

  /** The kept list has the latest print first, and the printer makes them in the order in which they came. */
  takeUp(record: TaskRecord): void {
    const { processing, history } = this.jobs;
    if (isDone(record)) history.push(record);
    else if (record.manualSet) history.push(interrupted(record));
    else if (processing.at(-1)?.isTjTask) processing.unshift(interrupted(record));
    else processing.push(interrupted(record));
  }

  /** It waits behind the others of its printer. */
  async add(record: TaskRecord): Promise<void> {
    const { processing } = this.jobs;
    const list = await taskManager.readTaskList();
    const last = processing.findLastIndex(task => task.isTjTask && task.clientId === record.clientId);
    processing.splice(last + 1, 0, record);
    taskManager.addTaskList([record, ...list]);
    this.jobs.tell();
    await taskManager.writeTaskList();
  }

  /** The printer has its whole queue in mind: what it says goes on is in progress, whatever has become of its row. */
  async follow(queue: TaskRecord[]): Promise<void> {
    queue.forEach((print, place) => {
      const goesOn = print.currentStatus !== DISCONNECT && !isEnded(print);
      if (goesOn) this.takeBack(print, queue.slice(place + 1));
    });
    await this.update(queue);
  }

  /** From the history to its place before the later ones. */
  private takeBack({ id }: TaskRecord, later: TaskRecord[]): void {
    const { processing, history } = this.jobs;
    const index = history.findIndex(task => task.id === id);
    if (index < 0) return;
    const [task] = history.splice(index, 1);
    const laterIds = new Set(later.map(print => print.id));
    const next = processing.findIndex(print => laterIds.has(print.id));
    const end = processing.findLastIndex(({ isTjTask }) => isTjTask) + 1;
    processing.splice(next < 0 ? end : next, 0, task);
  }

  async update(records: TaskRecord[]): Promise<void> {
    if (records.length === 0) return;
    let list = await taskManager.readTaskList();
    let hasNews = false;
    for (const record of records) {
      const kept = list.find(({ id }) => id === record.id);
      if (!kept) {
        this.jobs.take(record.id);
        continue;
      }
      hasNews ||= kept.currentStatus !== record.currentStatus;
      const dropped = this.updateRow(record);
      list = list
        .filter(({ id }) => id !== dropped?.id)
        .map(entry => (entry.id === record.id ? merge({ ...entry }, record) : entry));
    }
    taskManager.addTaskList(list);
    this.jobs.tell();
    // Its time can wait.
    if (hasNews) await taskManager.writeTaskList();
  }

  /** Gives back what has left the history for it. */
  private updateRow(record: TaskRecord): TaskRecord | undefined {
    const { processing, history } = this.jobs;
    const task = processing.find(({ id }) => id === record.id);
    if (task) {
      merge(task, record);
      if (!isDone(task)) return undefined;
      this.jobs.take(task.id);
      return this.jobs.archive(task);
    }
    const past = history.find(({ id }) => id === record.id);
    if (past && isEnded(record)) merge(past, record);
    return undefined;
  }
}
