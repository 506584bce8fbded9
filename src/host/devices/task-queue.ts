type Task = () => Promise<unknown>;

/** Runs tasks, some at once; what fails is the task's own affair. */
export class TaskQueue {
  private readonly waiting: Task[] = [];
  private running = 0;
  private isPaused: boolean;
  private resolveDrained = () => {};
  private drained: Promise<void> | undefined;

  constructor(
    private readonly width: number,
    { isPaused = false } = {},
  ) {
    this.isPaused = isPaused;
  }

  push(...tasks: Task[]): void {
    this.waiting.push(...tasks);
    this.next();
  }

  /** Before all that wait. */
  unshift(task: Task): void {
    this.waiting.unshift(task);
    this.next();
  }

  resume(): void {
    this.isPaused = false;
    this.next();
  }

  /** Drops what has not begun; whoever waits for the end goes on. */
  kill(): void {
    this.waiting.length = 0;
    this.settle();
  }

  /** Resolves when nothing is left to do. */
  whenDrained(): Promise<void> {
    if (this.running === 0 && this.waiting.length === 0) return Promise.resolve();
    this.drained ??= new Promise(resolve => (this.resolveDrained = resolve));
    return this.drained;
  }

  private next(): void {
    while (!this.isPaused && this.running < this.width && this.waiting.length > 0) {
      this.running++;
      void this.run(this.waiting.shift()!);
    }
  }

  private async run(task: Task): Promise<void> {
    try {
      await task();
    } catch (error) {
      console.error('=> task', error);
    }
    this.running--;
    if (this.running === 0 && this.waiting.length === 0) this.settle();
    this.next();
  }

  /** Tasks that come later are waited for anew. */
  private settle(): void {
    this.resolveDrained();
    this.drained = undefined;
  }
}
