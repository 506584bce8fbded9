/** Milliseconds. */
const [FIRST, LONGEST] = [2000, 5 * 60_000];

/** Waits ever longer for a service that fails, so that it can recover. One thing waits at a time. */
export class GrowingPause {
  private length = 0;
  private timer?: ReturnType<typeof setTimeout>;

  then(action: () => unknown): void {
    this.length = Math.min(this.length * 2 || FIRST, LONGEST);
    clearTimeout(this.timer);
    this.timer = setTimeout(action, this.length);
  }

  cancel(): void {
    clearTimeout(this.timer);
  }

  /** It works again. */
  reset(): void {
    this.cancel();
    this.length = 0;
  }
}
