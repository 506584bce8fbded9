import type { PoolReply, PoolTask, WorkerReply, WorkerRequest } from './messages';

/** What a handler gives back together with the buffers that may move to the page instead of being copied. */
export class Transferred<Value> {
  constructor(
    readonly value: Value,
    readonly buffers: Transferable[],
  ) {}
}

type Handlers = Record<string, (...args: any[]) => unknown>;

/** Narrow view of a worker's own global scope; page code is checked without the worker's types. */
interface WorkerScope {
  addEventListener(type: 'message', listener: (event: MessageEvent) => void): void;
  postMessage(message: unknown, transfer?: Transferable[]): void;
}

const unpack = (result: unknown) =>
  result instanceof Transferred
    ? { data: result.value as unknown, buffers: result.buffers }
    : { data: result, buffers: [] };

/**
 * Makes a page worker out of plain functions: each is called by its name, with a pool task's
 * parameters or with a request's data. Every call is answered, also when it fails.
 */
export function serveWorker(handlers: Handlers, scope = globalThis as WorkerScope): void {
  const run = async (type: string, args: unknown[]) => {
    const handler = Object.hasOwn(handlers, type) ? handlers[type] : undefined;
    if (!handler) throw new Error(`This worker has no "${type}".`);
    return unpack(await handler(...args));
  };

  const runTask = async (task: PoolTask, port: MessagePort) => {
    try {
      const { data, buffers } = await run(task.type, task.params ?? []);
      port.postMessage({ success: true, data } satisfies PoolReply, buffers);
    } catch (error) {
      port.postMessage({ success: false, data: null, error: toError(error) } satisfies PoolReply);
    }
  };

  const answer = async ({ type, reqId, data: request }: WorkerRequest) => {
    try {
      const { data, buffers } = await run(type, [request]);
      scope.postMessage({ type, reqId, data } satisfies WorkerReply, buffers);
    } catch (error) {
      scope.postMessage({ type, reqId, error: toError(error) } satisfies WorkerReply);
    }
  };

  scope.addEventListener('message', ({ data, ports }: MessageEvent) => {
    const port = ports[0];
    if (typeof data?.type === 'string' && port) void runTask(data as PoolTask, port);
    else if (typeof data?.type === 'string' && data.reqId) void answer(data as WorkerRequest);
    else if (port) port.postMessage({ success: false, data: null } satisfies PoolReply);
  });
}

/** Errors travel with their text only: what else they hold may not be cloneable. */
const toError = (error: unknown) => new Error(error instanceof Error ? error.message : String(error));
