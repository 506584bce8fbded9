import { DATABASE_PORT } from '@/protocol/shell-database';

let worker: Worker | undefined;

/** Connects our own pages, and no others, with the worker that owns the databases. */
export const handOutDatabasePorts = (): void => {
  window.addEventListener('message', ({ data, origin, ports }) => {
    if (data !== DATABASE_PORT || !/^http:\/\/[\w-]+\.loomwork\.localhost$/.test(origin)) return;
    worker ??= new Worker(new URL('./database-worker.ts', import.meta.url), { type: 'module' });
    worker.postMessage(null, [...ports]);
  });
};
