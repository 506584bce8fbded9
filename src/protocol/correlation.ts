declare function setTimeout(handler: () => void, delay: number): unknown;
declare function clearTimeout(timer: unknown): void;

interface Pending<T> {
  resolve: (value: T) => void;
  reject: (reason: unknown) => void;
  timer: unknown;
}

export interface RequestOptions {
  /** An id of the caller's own; otherwise the next number as text. */
  id?: string;
  /** Milliseconds until the request fails; 0 or nothing waits without limit. */
  timeout?: number;
  timeoutMessage?: string;
}

/** Pairs requests with their replies. Every request ends: with its reply, an error, a time-out or `rejectAll`. */
export class PendingRequests<T = unknown> {
  private readonly pending = new Map<string, Pending<T>>();
  private last = 0;

  get size(): number {
    return this.pending.size;
  }

  /** Registers a request. Send `id` to the other side and answer with `resolve` or `reject`. */
  add({ id = String(++this.last), timeout = 0, timeoutMessage }: RequestOptions = {}): {
    id: string;
    reply: Promise<T>;
  } {
    if (this.pending.has(id)) throw new Error(`A request with the id "${id}" is already waiting.`);
    const reply = new Promise<T>((resolve, reject) => {
      const expire = () => this.reject(id, new Error(timeoutMessage ?? `No answer within ${timeout} ms.`));
      this.pending.set(id, { resolve, reject, timer: timeout > 0 ? setTimeout(expire, timeout) : undefined });
    });
    return { id, reply };
  }

  has(id: string): boolean {
    return this.pending.has(id);
  }

  /** False when nothing waits under this id any more. */
  resolve(id: string, value: T): boolean {
    const request = this.take(id);
    request?.resolve(value);
    return request !== undefined;
  }

  reject(id: string, reason: unknown): boolean {
    const request = this.take(id);
    request?.reject(reason);
    return request !== undefined;
  }

  rejectAll(reason: unknown): void {
    for (const id of [...this.pending.keys()]) this.reject(id, reason);
  }

  private take(id: string): Pending<T> | undefined {
    const request = this.pending.get(id);
    if (!request) return undefined;
    this.pending.delete(id);
    clearTimeout(request.timer);
    return request;
  }
}
