import { logger } from '@/platform/logger';
import { taskManager } from '@/platform/tasks/task-manager';
import type { TaskRecord } from '@/protocol/tasks';

const RUN_START = 'runStart';

/** When the application began. This page may be loaded again while jobs are being prepared. */
function runStart(): number {
  const known = Number(sessionStorage.getItem(RUN_START));
  if (known) return known;
  const now = Date.now();
  sessionStorage.setItem(RUN_START, String(now));
  return now;
}

/** Both are of one machine, whose jobs' ids end with their times. */
const isNewer = ({ id }: TaskRecord, before: TaskRecord) => {
  const [machine, time] = before.id.split(/_(?=\d+$)/);
  return id.startsWith(`${machine}_`) && Number(id.slice(machine.length + 1)) > Number(time);
};

interface Jobs {
  /** Whether the project is open. */
  hasTab(projectId: string): boolean;
  isListed(id: string): boolean;
  history(): readonly TaskRecord[];
}

/** The folders of jobs, which go when nobody can make the job once more. */
export class JobFolders {
  private readonly startedAt = runStart();
  /** Jobs that have left the history while their files may still be needed. */
  private readonly forgotten = new Set<TaskRecord>();

  constructor(private readonly jobs: Jobs) {}

  /** Removes what earlier runs have left beside the listed jobs. */
  cleanUp(list: readonly TaskRecord[]): void {
    const listed = new Set(list.map(({ id }) => id));
    const isOld = (name: string) => Number(/(\d{10,})$/.exec(name)?.[1] ?? 0) < this.startedAt;
    // An empty list may be one that couldn't be read. What was only prepared is never needed again.
    const isLeft = (name: string) => (list.length > 0 ? !listed.has(name) : name.startsWith('page_'));
    try {
      for (const name of taskManager.getLocalTaskDirs())
        if (isLeft(name) && isOld(name)) void taskManager.removeLeft(name);
      for (const name of taskManager.getGcodeFiles()) void taskManager.removeFile(name);
    } catch (error) {
      logger.error('Error deleting files:', error);
    }
  }

  forget(task: TaskRecord): void {
    this.forgotten.add(task);
  }

  /** A day's jobs would fill the disk. An open project can still make its last job on each machine once more. */
  removeForgotten(): void {
    for (const task of this.forgotten) {
      const isListed = this.jobs.isListed(task.id);
      const isLast = !this.jobs.history().some(other => other.projectId === task.projectId && isNewer(other, task));
      if (!isListed && isLast && this.jobs.hasTab(task.projectId)) continue;
      this.forgotten.delete(task);
      if (!isListed) void taskManager.removeLeft(task.id);
    }
  }
}
