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

/** Lets the page show that it works before it has no time for that. Hidden pages draw no frames: there, time has to do. */
export function nextFrame(): Promise<void> {
  return new Promise(resolve => {
    setTimeout(resolve, 50);
    if (typeof requestAnimationFrame === 'function') requestAnimationFrame(() => setTimeout(resolve));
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

/** Work that can't be stopped goes on when the signal comes, but nobody waits for it any more. */
export async function unlessAborted<Value>(signal: AbortSignal, work: Promise<Value>): Promise<Value> {
  signal.throwIfAborted();
  const { promise, reject } = createPromiseHandler<never>();
  const stop = () => reject(signal.reason);
  signal.addEventListener('abort', stop);
  return Promise.race([work, promise]).finally(() => signal.removeEventListener('abort', stop));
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
  let cause: unknown;
  for (let attempt = 1; attempt <= options.maxTry; attempt++) {
    try {
      const result = await fn();
      if (options.until(result)) return result;
      cause = undefined;
    } catch (error) {
      cause = error;
    }
    if (attempt < options.maxTry) await delay(options.delay);
  }
  throw new Error('function did not complete within allowed number of attempts', { cause });
}
