export function delay(ms: number): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, ms));
}

/** Lets the page answer its user before the work goes on. Unlike a timer, it never makes a hidden page wait. */
export function nextTask(): Promise<void> {
  return new Promise(resolve => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(undefined);
  });
}

/** A promise together with the functions that settle it. */
export function createPromiseHandler<Value = void>() {
  let resolve!: (value: Value | PromiseLike<Value>) => void;
  let reject!: (reason?: unknown) => void;
  const promise = new Promise<Value>((onResolve, onReject) => {
    resolve = onResolve;
    reject = onReject;
  });
  return { promise, resolve, reject };
}

export interface RetryOptions<Value> {
  maxTry: number;
  delay: number;
  until: (result: Value) => boolean;
}

/** Calls until a result is good enough; a thrown error counts as a bad result. */
export async function retryAsync<Value>(
  fn: () => Promise<Value> | Value,
  options: RetryOptions<Value>,
): Promise<Value> {
  for (let attempt = 1; attempt <= options.maxTry; attempt++) {
    try {
      const result = await fn();
      if (options.until(result)) return result;
    } catch {
      // Tried again below.
    }
    if (attempt < options.maxTry) await delay(options.delay);
  }
  throw new Error('function did not complete within allowed number of attempts');
}

/** Runs a handler again and again, each time `period` after the last run has ended. */
export class PeriodicTimer {
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly handler: () => unknown,
    private readonly period: number,
  ) {
    if (!Number.isFinite(period)) throw new Error('period must be a finite number');
  }

  start(): void {
    this.stop();
    this.timer = setTimeout(async () => {
      const mine = this.timer;
      try {
        await this.handler();
      } finally {
        if (this.timer === mine) this.start();
      }
    }, this.period);
  }

  stop(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}

/** Forgets, every ten seconds, what isn't marked as kept. */
export class PeriodicCache<Value> {
  private readonly entries = new Map<string, { value: Value; keep: boolean }>();
  private readonly timer = new PeriodicTimer(() => this.sweep(), 10000);

  get(key: string): Value | undefined {
    return this.entries.get(key)?.value;
  }

  set(key: string, value: Value, keep = false): void {
    if (this.entries.size === 0) this.timer.start();
    this.entries.set(key, { value, keep });
  }

  delete(key: string): void {
    this.entries.delete(key);
    if (this.entries.size === 0) this.timer.stop();
  }

  clear(): void {
    this.entries.clear();
    this.timer.stop();
  }

  private sweep(): void {
    for (const [key, { keep }] of this.entries) if (!keep) this.entries.delete(key);
    if (this.entries.size === 0) this.timer.stop();
  }
}
