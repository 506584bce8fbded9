import '@/project/testing/fake-host';
import '@/project/testing/database';
import sharp from 'sharp';
import { afterAll, beforeAll, beforeEach } from 'vitest';
import { watch } from 'vue';
import { startOnline } from '@/cloud/testing/online';
import { openEditor } from '@/project/testing/open-editor';
import type { ImageTaskQueue } from '../ai/pictures/image-task-queue';

// An AI service whose pictures cost something, and a page that is new before each test of a file that imports this.

/** The path of the service's tasks. */
export const TASK = '/ai/v3/mindloom/task';
export let online: Awaited<ReturnType<typeof startOnline>>;
export let picture = '';

beforeAll(async () => {
  online = await startOnline();
  const bytes = await sharp({ create: { width: 20, height: 10, channels: 3, background: '#345' } })
    .png()
    .toBuffer();
  picture = `data:image/png;base64,${bytes.toString('base64')}`;
});
afterAll(() => online.stop());
beforeEach(async () => {
  localStorage.clear();
  await openEditor();
  online.signIn();
  online.ai.outcome = 'done';
  online.simulator.faults.clear();
});

/** Of one picture. */
export const COST = 6;
export const commits = () => online.simulator.requests.filter(({ path }) => path === `${TASK}/commit`).length;
export const credits = () => online.ai.creditsOf(online.ann.uid);
export const sharpen = (queue: ImageTaskQueue, taskName: string) =>
  queue.addTask({ originDisplayId: 'e1', taskName, thumbnail: picture });
/** At once, before the service has got on with the task. */
export const begins = ({ queue }: ImageTaskQueue) =>
  new Promise<void>(resolve => watch(queue, () => resolve(), { once: true, flush: 'sync' }));
/** What the next page would go on with. */
export const kept = () => Object.keys(localStorage).filter(name => name.startsWith('aiPictureTask'));
