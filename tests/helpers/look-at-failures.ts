import { basename } from 'node:path';
import { afterEach } from 'vitest';
import { App } from '../app';

afterEach(async ({ task }) => {
  if (task.result?.state !== 'fail') return;
  const name = `${basename(task.file.name, '.test.ts')}, ${task.name.slice(0, 60).replaceAll('/', ' ')}`;
  let count = 0;
  for (const app of App.running) await app.keepTraces(`${name} ${++count}`).catch(() => undefined);
});
