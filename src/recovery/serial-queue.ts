/** What the promise of a task that was taken off the queue rejects with. */
export class DroppedTask extends Error {}

/** Runs asynchronous tasks one after another. A task that fails doesn't keep the next one from running. */
export class SerialQueue {
  #waiting: { run: () => void; drop: () => void }[] = [];
  #isBusy = false;

  push<Result>(task: () => Promise<Result> | Result): Promise<Result> {
    return new Promise<Result>((resolve, reject) => {
      const run = () => {
        this.#isBusy = true;
        void Promise.resolve()
          .then(task)
          .then(resolve, reject)
          .then(() => {
            this.#isBusy = false;
            this.#next();
          });
      };
      this.#waiting.push({ run, drop: () => reject(new DroppedTask('dropped')) });
      if (!this.#isBusy) this.#next();
    });
  }

  /** Drops what has not begun. */
  clear(): void {
    for (const { drop } of this.#waiting.splice(0)) drop();
  }

  #next(): void {
    if (!this.#isBusy) this.#waiting.shift()?.run();
  }
}
