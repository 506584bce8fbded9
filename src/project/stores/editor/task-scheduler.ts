/**
 * Runs registered tasks by id and lets a cancellation win over a result that is still pending. A
 * caller adds a task, passes the returned id to runTask and awaits an outcome, while cancelTask
 * with the same id may end that wait early. The behaviours are shared by all tasks of a scheduler
 * and are called as a task starts, runs and ends.
 */
export interface CancellableTask<Result = unknown> {
  runTask(): Promise<Result>;
  cancelTask?(): void;
  /** From 0 to 100. */
  readonly percent?: number;
}

export interface TaskBehaviours {
  start?(task: CancellableTask): void;
  /** Every half second. */
  running?(task: CancellableTask): void;
  done?(task: CancellableTask): void;
  cancel?(task: CancellableTask): void;
}

export type TaskOutcome<Result> =
  { status: 'success'; res: Result } | { status: 'fail'; res: unknown } | { status: 'cancel' };

const PERIOD = 500;

/** Runs long tasks that the user may cancel, and tells a dialog about them. */
class ScheduleTask {
  /**
   * The cancel function is there only once the task has been started; it settles the outcome, not
   * the work itself.
   */
  readonly #tasks = new Map<number, { task: CancellableTask; cancel?: () => void }>();
  #lastId = 0;
  behaviours: TaskBehaviours = {};

  addTask(task: CancellableTask): number {
    this.#tasks.set(++this.#lastId, { task });
    return this.#lastId;
  }

  /**
   * An id that is unknown or already finished gives 'cancel' without calling any behaviour.
   */
  async runTask<Result>(id: number): Promise<TaskOutcome<Result>> {
    const entry = this.#tasks.get(id);
    if (!entry) return { status: 'cancel' };
    const { task } = entry;
    this.behaviours.start?.(task);
    const timer = setInterval(() => this.behaviours.running?.(task), PERIOD);
    const cancelled = new Promise<TaskOutcome<Result>>(resolve => (entry.cancel = () => resolve({ status: 'cancel' })));
    // A rejection becomes a 'fail' outcome, so the race doesn't throw, and a task that fails after
    // its cancellation leaves no unhandled rejection.
    const running = (task.runTask() as Promise<Result>).then(
      (res): TaskOutcome<Result> => ({ status: 'success', res }),
      (res: unknown): TaskOutcome<Result> => ({ status: 'fail', res }),
    );
    try {
      const outcome = await Promise.race([cancelled, running]);
      // A failed task also counts as done; only the returned status tells the two apart.
      this.behaviours[outcome.status === 'cancel' ? 'cancel' : 'done']?.(task);
      return outcome;
    } finally {
      clearInterval(timer);
      this.#tasks.delete(id);
    }
  }

  cancelTask(id: number): void {
    const entry = this.#tasks.get(id);
    // First the outcome: a task that is stopped may fail at once.
    entry?.cancel?.();
    entry?.task.cancelTask?.();
  }
}

export const boolTasks = new ScheduleTask();
