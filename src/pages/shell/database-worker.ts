import type { DatabaseAnswer, DatabaseRequest } from '@/protocol/shell-database';
import { HOST_PATHS } from '@/protocol/shell';
import { run } from './databases';

/** In milliseconds. */
const PATIENCE = 3000;

/** A host that has ended or stands still is no reason to keep nothing. */
const hasRoom = () =>
  fetch(HOST_PATHS.room, { cache: 'no-store', signal: AbortSignal.timeout(PATIENCE) }).then(
    ({ status }) => status !== 507,
    () => true,
  );

const serve = (port: MessagePort) => {
  port.onmessage = async ({ data }: MessageEvent<DatabaseRequest>) => {
    const { id } = data;
    let answer: DatabaseAnswer;
    try {
      answer = { id, results: await run(data, hasRoom) };
    } catch (reason) {
      const { name, message } = reason as Error;
      answer = { id, error: { name, message } };
    }
    port.postMessage(answer);
  };
};

self.addEventListener('message', ({ ports }) => ports.forEach(serve));
