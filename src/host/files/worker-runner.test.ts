import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it, vi } from 'vitest';

const folder = mkdtempSync(join(tmpdir(), 'loomwork-worker-'));
afterAll(() => rmSync(folder, { recursive: true }));

const script = `
const { parentPort } = require('node:worker_threads');
parentPort.on('message', ({ type }) => {
  if (type === 'die') process.exit(3);
  console.log('a line of the thread');
  parentPort.postMessage(type === 'fail' ? { success: false, error: 'no' } : { success: true, data: 7 });
});`;

it('ends every task, also in a thread that is dead, and brings what it prints into the log', async () => {
  writeFileSync(join(folder, 'sample.js'), script);
  vi.stubEnv('LOOMWORK_HOST_SCRIPTS', folder);
  vi.spyOn(console, 'error').mockReturnValue();
  const log = vi.spyOn(console, 'log').mockReturnValue();
  const { WorkerRunner } = await import('./worker-runner');
  const runner = new WorkerRunner('sample');
  expect(await runner.executeWorkerTask({ type: 'work' })).toBe(7);
  await expect(runner.executeWorkerTask({ type: 'fail' })).rejects.toThrow('no');
  await expect(runner.executeWorkerTask({ type: 'die' })).rejects.toThrow('Worker stopped with exit code 3');
  await expect(runner.executeWorkerTask({ type: 'work' })).rejects.toThrow('The worker has ended.');
  await vi.waitFor(() => expect(log).toHaveBeenCalledWith(expect.stringContaining('a line of the thread')));
});
