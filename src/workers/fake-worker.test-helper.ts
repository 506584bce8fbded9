/*
 * Imitates a worker for tests: requests reach `serveWorker` through an inbox, and its answers come
 * back as message events.
 */
import { serveWorker } from './worker-shell';

export type Handlers = Record<string, (...args: any[]) => unknown>;

/** A worker in the same thread: messages are cloned and delivered later, as between real threads. */
export class FakeWorker extends EventTarget {
  static alive = 0;
  private readonly inbox = new EventTarget();
  private isAlive = true;

  constructor(handlers: Handlers) {
    super();
    FakeWorker.alive++;
    serveWorker(handlers, {
      addEventListener: (type, listener) => this.inbox.addEventListener(type, listener as EventListener),
      postMessage: message => queueMicrotask(() => this.isAlive && this.say(message)),
    });
  }

  say(data: unknown) {
    this.dispatchEvent(new MessageEvent('message', { data }));
  }

  postMessage(data: unknown, transfer: unknown[] = []) {
    // Cloning happens at once, so later changes by the sender don't arrive. Of the transfer list
    // only ports are passed on.
    const event = Object.defineProperties(new Event('message'), {
      data: { value: structuredClone(data) },
      ports: { value: transfer.filter(item => item instanceof MessagePort) },
    });
    // Being alive is checked on delivery, so a message still under way at `terminate` is dropped.
    queueMicrotask(() => this.isAlive && this.inbox.dispatchEvent(event));
  }

  terminate() {
    // A second `terminate` must not count down again.
    if (this.isAlive) FakeWorker.alive--;
    this.isAlive = false;
  }
}

export const startFake = (handlers: Handlers) => () => new FakeWorker(handlers) as unknown as Worker;
