const INTERVAL_TIME = 3000;
const LONGEST_PAUSE = 60_000;

/** Runs the synchronisation every three seconds for as long as there is something to send. */
export class CloudSyncQueueExecutor {
  #timerId: ReturnType<typeof setInterval> | undefined;
  /** A run is under way. */
  #queueRunStatus = false;
  #failures = 0;
  #restsUntil = 0;

  constructor(
    /** Gives whether it makes sense to try again without the user. */
    private readonly run: () => Promise<'done' | 'failing' | 'stopped'>,
    private readonly hasWork: () => boolean,
    private readonly interval = INTERVAL_TIME,
  ) {}

  /** It looks for work by itself, every few seconds. */
  get listenerActive(): boolean {
    return this.#timerId !== undefined;
  }

  startListener(): void {
    if (this.listenerActive) return;
    this.#timerId = setInterval(() => void this.tick(), this.interval);
    globalThis.addEventListener?.('pagehide', this.stopListener, { once: true });
  }

  stopListener = (): void => {
    clearInterval(this.#timerId);
    this.#timerId = undefined;
    globalThis.removeEventListener?.('pagehide', this.stopListener);
  };

  /** What kept it from working has gone. */
  wake(): void {
    this.#failures = this.#restsUntil = 0;
    if (this.hasWork()) this.startListener();
  }

  /** Runs at once what would have its turn later. */
  async tick(): Promise<void> {
    if (this.#queueRunStatus || performance.now() < this.#restsUntil) return;
    this.#queueRunStatus = true;
    try {
      const result = await this.run();
      this.#failures = result === 'failing' ? this.#failures + 1 : 0;
      // After a failure the pauses grow.
      const pause = this.#failures ? this.interval * 2 ** (this.#failures - 1) : 0;
      this.#restsUntil = performance.now() + Math.min(pause, LONGEST_PAUSE);
      if (result === 'stopped' || !this.hasWork()) this.stopListener();
    } finally {
      this.#queueRunStatus = false;
    }
  }
}
