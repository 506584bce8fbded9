// @vitest-environment happy-dom
import { COST, TASK, begins, commits, credits, kept, online, picture, sharpen } from '../../testing/paid-pictures';
import sharp from 'sharp';
import { expect, it, vi } from 'vitest';
import { useEditorStore } from '@/project/stores/editor-store';
import type { TaskOutcome } from './image-task';
import { downloadPicture } from './result-picture';
import { useEnhanceTaskQueue } from './sharpen';

it('follows a task to its picture, over answers that are lost', async () => {
  const queue = useEnhanceTaskQueue(5, 5);
  // A lost answer says nothing about the task itself, so four in a row must neither end it nor
  // count as a failure.
  online.simulator.faults.add({ family: 'ai', name: 'lost', path: '/status', times: 4 });
  const { imageUrl } = await sharpen(queue, 'photo');
  const made = await sharp(await (await fetch(imageUrl!)).arrayBuffer()).metadata();
  // The last test gives the picture that is sent as 20 by 10, so this one is twice as large.
  expect([made.width, made.height]).toEqual([40, 20]);
  expect(queue.queue).toHaveLength(0);
});

it('takes no more tasks than there are places, without asking', async () => {
  const queue = useEnhanceTaskQueue(1, 60_000);
  // Not awaited, because this task is meant to hold the only place until it is called off below.
  void sharpen(queue, 'one');
  await begins(queue);
  const before = commits();
  const refusal = { textKey: 'editor.v1_0.enhance_maxnum_images', textArgs: { maxnum: '1' } };
  await expect(sharpen(queue, 'two')).rejects.toMatchObject(refusal);
  // The refusal comes from the queue itself: no commit reached the service, so nothing could be
  // charged.
  expect(commits()).toBe(before);
  await queue.cancelTask(queue.queue[0].taskId);
});

// The outcome of a canceled task resolves with a message instead of rejecting, so callers have to
// look for a missing imageUrl.
it('calls a task off for its credits; one that can’t be called off brings its picture', async () => {
  const before = credits();
  const queue = useEnhanceTaskQueue(5, 40);
  const outcome = sharpen(queue, 'one');
  await begins(queue);
  expect(credits()).toBe(before - COST);
  // An id that the queue doesn't know is passed over without an error, and the running task stays.
  await queue.cancelTask('unknown');
  await queue.cancelTask(queue.queue[0].taskId);
  expect(await outcome).toEqual({ message: 'editor.v1_0.enhance_task_canceled' });
  expect(credits()).toBe(before);

  const other = sharpen(queue, 'two');
  await begins(queue);
  // With the cancel refused, the caller hears of it by a rejection, yet the outcome promised
  // earlier still resolves with the picture.
  online.simulator.faults.add({ family: 'ai', name: 'failing', path: '/cancel', times: 1 });
  await expect(queue.cancelTask(queue.queue[0].taskId)).rejects.toThrow('editor.v1_0.failed_cancel_enhance');
  expect((await other).imageUrl).toContain('http');
});

// Both ways to fail end in the same text and leave the credits as they were: in the first the
// service took the task and it failed, in the second the commit was refused.
it('says that a task failed, or was never begun', async () => {
  const before = credits();
  const queue = useEnhanceTaskQueue(5, 5);
  const failure = 'editor.v1_0.aiFilter.generationFailed';
  online.ai.outcome = 'error';
  await expect(sharpen(queue, 'one')).rejects.toThrow(failure);
  expect(credits()).toBe(before);
  online.simulator.faults.add({ family: 'ai', name: 'failing', path: '/commit', times: 1 });
  await expect(sharpen(queue, 'one')).rejects.toThrow(failure);
  expect(credits()).toBe(before);
  expect(queue.queue).toHaveLength(0);
});

it('finds the task of an answer that was lost, and takes no earlier one for it', async () => {
  const before = credits();
  const queue = useEnhanceTaskQueue(5, 5);
  const { imageUrl: first } = await sharpen(queue, 'same');
  // In both rounds the commit's answer doesn't arrive intact. The queue has to find the new task,
  // though an earlier one had the same picture; another address than the first shows that it did.
  for (const name of ['lost', 'damaged'] as const) {
    online.simulator.faults.add({ family: 'ai', name, path: '/commit', times: 1 });
    expect((await sharpen(queue, 'same')).imageUrl).not.toBe(first);
  }
  // Three pictures, three charges: no press was paid twice in the search for its task.
  expect(credits()).toBe(before - 3 * COST);
  // Somebody else's tasks, and those of another computer, are none of this page's.
  const old = vi.spyOn(Date, 'now').mockReturnValue(Date.now() - 60_000);
  // This task goes past the queue, with the clock a minute back: the same picture and the same
  // user, but not begun by this page.
  const body = { scene: 'Upscaler', samples: 1, upscale_image: picture };
  await fetch(`${online.simulator.address}${TASK}/commit`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', utoken: online.ann.token },
    body: JSON.stringify(body),
  });
  old.mockRestore();
  // Now a commit fails for real. Taking the older task for it would bring a picture, so the
  // rejection shows that it was left alone.
  online.simulator.faults.add({ family: 'ai', name: 'failing', path: '/commit', times: 1 });
  await expect(sharpen(queue, 'same')).rejects.toThrow('editor.v1_0.aiFilter.generationFailed');
});

it('gives back what pictures cost that a closing tab would lose', async () => {
  const before = credits();
  const queue = useEnhanceTaskQueue(5, 60_000);
  const one = sharpen(queue, 'one');
  await begins(queue);
  const other = sharpen(queue, 'two');
  // The answer to one cancel gets lost. Both tasks must still end as canceled, with their credits
  // returned and no record kept for a later visit.
  online.simulator.faults.add({ family: 'ai', name: 'lost', path: '/cancel', times: 1 });
  await queue.cancelAll();
  expect((await Promise.all([one, other])).map(({ message }) => message)).toEqual(
    Array(2).fill('editor.v1_0.enhance_task_canceled'),
  );
  expect(credits()).toBe(before);
  expect(kept()).toEqual([]);
});

// A paid task stays until its picture has been delivered. A passing failure of the storage keeps
// it for another try; a picture that no longer exists ends it, since trying again would bring
// nothing.
it('fetches a paid picture again that couldn’t be had, unless it is gone', async () => {
  const before = credits();
  const queue = useEnhanceTaskQueue(5, 5);
  // Does what a caller does with an outcome: the download runs inside deliver, so the queue learns
  // whether it worked. The name is added to the address to ask for a picture that isn't there.
  const bring = async (outcome: TaskOutcome, name = '') => {
    if (outcome.imageUrl)
      await queue.deliver(outcome.task, async () => void (await downloadPicture(outcome.imageUrl + name)));
  };
  const first = await sharpen(queue, 'one');
  online.simulator.faults.add({ family: 'storage', name: 'failing' });
  await expect(bring(first)).rejects.toThrow();
  online.simulator.faults.clear();
  // Waiting pictures belong to an account: another user finds none for the same element, and the
  // first finds it again after signing in.
  online.signIn(online.ben);
  expect(queue.findWaiting('e1')).toBeUndefined();
  online.signIn();
  const again = await queue.fetchAgain(queue.findWaiting('e1')!);
  expect(again.imageUrl).toBe(first.imageUrl);
  await bring(again);
  expect(queue.findWaiting('e1')).toBeUndefined();
  // Fetching again uses the task that was paid, so the whole detour costs one picture.
  expect(credits()).toBe(before - COST);

  await expect(bring(again, '-gone')).rejects.toThrow();
  expect([queue.findWaiting('e1'), kept()]).toEqual([undefined, []]);
});

it('fetches a paid picture at the next press whose service was away for long', async () => {
  const before = credits();
  const queue = useEnhanceTaskQueue(5, 5);
  // Ten failures outlast the queue's patience, unlike the four lost answers in the first test. The
  // press is told of a failure, but the task is kept for its element.
  online.simulator.faults.add({ family: 'ai', name: 'failing', path: '/status', times: 10 });
  await expect(sharpen(queue, 'one')).rejects.toThrow('editor.v1_0.aiFilter.generationFailed');
  // Finds the finished task instead of committing a new one, which the single charge below
  // confirms.
  const again = await queue.fetchAgain(queue.findWaiting('e1')!);
  expect(again.imageUrl).toContain('http');
  expect(credits()).toBe(before - COST);
});

it('knows whether its bitmap still has the picture that was sent', async () => {
  const queue = useEnhanceTaskQueue(5, 5);
  const { canvas } = useEditorStore();
  // The element has the id that the tasks of these tests are found by, and the very picture that
  // is sent.
  canvas!.importDisplayJSON([{ id: 'e1', type: 'BITMAP', base64: picture, originWidth: 20, originHeight: 10 }]);
  const outcome = await sharpen(queue, 'one');
  const isWanted = () => outcome.imageUrl !== undefined && queue.isStillWanted(outcome.task);
  expect(isWanted()).toBe(true);
  // The id stays and only the picture's data changes, so the element alone isn't enough to decide:
  // the result would replace a picture it wasn't made from.
  canvas!.updateDisplayObjectsAttributes({ base64: `${picture}AAAA` }, { displayObjectsQuery: ['e1'] });
  expect(isWanted()).toBe(false);
});
