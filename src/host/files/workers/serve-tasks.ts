import { parentPort } from 'node:worker_threads';

export interface WorkerTask {
  type: string;
  payload?: unknown;
}

export type WorkerAnswer = { success: true; data: unknown } | { success: false; error: string };

// Each handler states the payload of its own task.
// eslint-disable-next-line @typescript-eslint/no-explicit-any
export type TaskHandlers = Record<string, (payload: any) => unknown>;

export const runTask = async (handlers: TaskHandlers, { type, payload }: WorkerTask): Promise<WorkerAnswer> => {
  const handler = Object.hasOwn(handlers, type) ? handlers[type] : undefined;
  if (!handler) return { success: false, error: `Unknown request type: ${type}` };
  try {
    return { success: true, data: await handler(payload) };
  } catch (error) {
    return { success: false, error: error instanceof Error ? error.message : 'Unknown error' };
  }
};

/** Answers the tasks that the parent posts. Outside a worker thread nothing happens. */
export const serveTasks = (handlers: TaskHandlers): void => {
  parentPort?.on('message', async (task: WorkerTask) => parentPort?.postMessage(await runTask(handlers, task)));
};
