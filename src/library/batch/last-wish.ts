/** Runs tasks one after another. Of those that wait, only the last one is still wanted; the others settle with it. */
export class LastWish {
  #running: Promise<void> | undefined;
  #wanted: { task: () => Promise<void>; run: Promise<void> } | undefined;

  push(task: () => Promise<void>): Promise<void> {
    if (!this.#running && !this.#wanted) return this.#start(task);
    if (this.#wanted) {
      this.#wanted.task = task;
      return this.#wanted.run;
    }
    const ended = this.#running!.catch(() => {});
    const wanted = { task, run: ended.then(() => this.#next()) };
    this.#wanted = wanted;
    return wanted.run;
  }

  /** Forgets what has not begun. */
  clear(): void {
    if (this.#wanted) this.#wanted.task = async () => {};
  }

  #next(): Promise<void> {
    const { task } = this.#wanted!;
    this.#wanted = undefined;
    return this.#start(task);
  }

  #start(task: () => Promise<void>): Promise<void> {
    const running = task().finally(() => {
      if (this.#running === running) this.#running = undefined;
    });
    return (this.#running = running);
  }
}
