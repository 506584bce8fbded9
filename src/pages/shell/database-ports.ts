import { DATABASE_LOST, DATABASE_PORT } from '@/protocol/shell-database';

let worker: Worker | undefined;
/** The views that it serves, with their origins. */
const served = new Map<MessageEventSource, string>();

/** Whoever asks again gets a new worker. */
const giveUp = ({ message }: ErrorEvent) => {
  console.error('=> databases', message || 'The worker can’t be loaded.');
  worker?.terminate();
  worker = undefined;
  for (const [view, targetOrigin] of served) view.postMessage(DATABASE_LOST, { targetOrigin });
  served.clear();
};

const startWorker = () => {
  const started = new Worker(new URL('./database-worker.ts', import.meta.url), { type: 'module' });
  started.addEventListener('error', giveUp);
  return started;
};

/** Connects our own pages, and no others, with the worker that owns the databases. */
export const handOutDatabasePorts = (): void => {
  window.addEventListener('message', ({ data, origin, ports, source }) => {
    if (data !== DATABASE_PORT || !source || !/^http:\/\/[\w-]+\.loomwork\.localhost$/.test(origin)) return;
    served.set(source, origin);
    worker ??= startWorker();
    worker.postMessage(null, [...ports]);
  });
};
