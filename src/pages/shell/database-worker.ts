import type { DatabaseAnswer, DatabaseRequest } from '@/protocol/shell-database';
import { run } from './databases';

const serve = (port: MessagePort) => {
  port.onmessage = async ({ data }: MessageEvent<DatabaseRequest>) => {
    const { id } = data;
    let answer: DatabaseAnswer;
    try {
      answer = { id, results: await run(data) };
    } catch (reason) {
      const { name, message } = reason as Error;
      answer = { id, error: { name, message } };
    }
    port.postMessage(answer);
  };
};

self.addEventListener('message', ({ ports }) => ports.forEach(serve));
