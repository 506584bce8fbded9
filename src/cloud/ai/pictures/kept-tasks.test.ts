// @vitest-environment happy-dom
import { COST, begins, credits, kept, online, picture, sharpen } from '../../testing/paid-pictures';
import { host } from '@/project/testing/fake-host';
import { expect, it, vi } from 'vitest';
import { useEditorStore } from '@/project/stores/editor-store';
import { openEditor } from '@/project/testing/open-editor';
import { delay } from '@/platform/async';
import type { ImageTaskQueue } from './image-task-queue';
import { settleTask } from './kept-tasks';
import { useEnhanceTaskQueue } from './sharpen';

/** The page ends, and another one begins with the same project unless told. */
async function beginAnew({ projectId = 'test-project', interval = 5 } = {}) {
  // Taken over before the new editor opens, so that the canvases keep their ids: `findKeptTasks`
  // compares those with `sourceCanvasId` when the project's id is another one.
  const { canvasList } = useEditorStore();
  const editor = await openEditor(projectId);
  editor.canvasList = canvasList;
  online.signIn();
  return useEnhanceTaskQueue(5, interval);
}
/**
 * Puts each outcome beside its task. One rejected outcome rejects the whole call, which the test
 * of a failed commit relies on.
 */
const goOn = async (queue: ImageTaskQueue, { uid } = online.ann) =>
  Promise.all((await queue.goOn(uid)).map(async ({ task, outcome }) => ({ task, ...(await outcome) })));

it('brings a paid picture to the next page of its project, and only to who has paid', async () => {
  const before = credits();
  // With a minute between two looks, this page doesn't see the task end, so its entry is still
  // kept when the next one begins.
  const queue = useEnhanceTaskQueue(5, 60_000);
  void sharpen(queue, 'one');
  await begins(queue);
  // The queue that began the task has its key in `#tasks`, so it doesn't follow it a second time.
  expect(await goOn(queue)).toEqual([]);

  const next = await beginAnew();
  // Entries are filtered by `uid` before they are followed, so asking for Ben leaves the task to
  // be found for its owner below.
  expect(await goOn(next, online.ben)).toEqual([]);
  const [found, ...others] = await goOn(next);
  expect(others).toEqual([]);
  expect(found).toMatchObject({ originDisplayId: 'e1', imageUrl: expect.stringContaining('http') });
  expect(credits()).toBe(before - COST);
  // It hasn't reached the drawing yet.
  expect(kept()).toHaveLength(1);
  await settleTask(found.task);
  expect(await goOn(await beginAnew())).toEqual([]);
});

it('knows on the next page, too, whether a bitmap was changed since it was sent', async () => {
  const draw = (base64: string) => {
    const record = { id: 'e1', type: 'BITMAP', base64, originWidth: 20, originHeight: 10 };
    useEditorStore().canvas!.importDisplayJSON([record], { createNewID: false });
  };
  const queue = useEnhanceTaskQueue(5, 60_000);
  draw(picture);
  void sharpen(queue, 'one');
  await begins(queue);
  // The task isn't settled in between, so both rounds find the same entry. `pictureOf` begins with
  // the length of the data: four more characters are enough to tell the pictures apart.
  for (const [base64, isWanted] of [
    [`${picture}AAAA`, false],
    [picture, true],
  ] as const) {
    const next = await beginAnew();
    draw(base64);
    const [{ task }] = await goOn(next);
    expect(next.isStillWanted(task)).toBe(isWanted);
  }
});

it('finds the task again that a page had sent off when it ended, and says so when there is none', async () => {
  const before = credits();
  online.simulator.faults.add({ family: 'ai', name: 'lost', path: '/commit', times: 1 });
  void sharpen(useEnhanceTaskQueue(5, 60_000), 'one');
  // Paid, but the entry has no `taskId` yet: the next page has to find the task by what was sent,
  // through `findLostTask`.
  await vi.waitFor(() => expect(credits()).toBe(before - COST));
  const [found] = await goOn(await beginAnew());
  expect(found.imageUrl).toContain('http');
  await settleTask(found.task);

  online.simulator.faults.add({ family: 'ai', name: 'failing', path: '/commit', times: 1 });
  void sharpen(useEnhanceTaskQueue(5, 60_000), 'two');
  await delay(200);
  // The entry of 'two' has no `taskId` either, and this time none is found. `#begin` then forgets
  // the entry and rejects, which is why nothing is kept below and just one picture is paid.
  await expect(goOn(await beginAnew())).rejects.toThrow('editor.v1_0.aiFilter.generationFailed');
  expect([credits(), kept()]).toEqual([before - COST, []]);
});

it('knows a project by its canvases when it comes back in another tab, unless the former one is open', async () => {
  const queue = useEnhanceTaskQueue(5, 60_000);
  void sharpen(queue, 'one');
  await begins(queue);
  // The host says that the former tab is still open. Its task stays there, although the canvases
  // are the same.
  host.answer = event => event === 'GetTabInfo' && { id: 'test-project' };
  expect(await goOn(await beginAnew({ projectId: 'copy' }))).toEqual([]);
  // Without an answer the former tab counts as closed, and the shared canvas is enough to take the
  // task over.
  host.answer = () => undefined;
  const [found] = await goOn(await beginAnew({ projectId: 'again' }));
  await settleTask(found.task);
  expect(kept()).toEqual([]);
});
