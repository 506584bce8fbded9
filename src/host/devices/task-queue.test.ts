import { expect, it } from 'vitest';
import { TaskQueue } from './task-queue';

it('is waited for again when tasks come after it was drained', async () => {
  const queue = new TaskQueue(2);
  queue.push(async () => {
    throw new Error('This one fails at once.');
  });
  await queue.whenDrained();
  let isDone = false;
  queue.push(async () => {
    await new Promise(resolve => setTimeout(resolve, 5));
    isDone = true;
  });
  await queue.whenDrained();
  expect(isDone).toBe(true);
});
