// @vitest-environment happy-dom
import {
  online,
  BUSY,
  sync,
  draw,
  newProject,
  open,
  fail,
  idsOf,
  stored,
  told,
  openElsewhere,
} from '../testing/cloud-projects';
import { messages } from '@/project/testing/fake-host';
import { expect, it, vi } from 'vitest';
import { delay } from '@/platform/async';
import { QCanvasManager } from '@/project/canvases/registry';
import { hasUnsavedChanges } from '@/project/document/live-document';
import { keepWork } from '@/project/keep-work';
import { useProjectStore } from '@/project/stores/project-store';
import { rectangle } from '@/project/testing/open-editor';
import { useCanvasStorage } from '@/recovery/canvas-storage';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { useProjectStorage } from '@/recovery/project-storage';
import type { ImageTask } from '../ai/pictures/image-task';
import { findKeptTasks, keepTask, settleTask } from '../ai/pictures/kept-tasks';
import { handleVersionOutDateUpdate } from './open-cloud-project';
import { firstUploadProject } from './first-upload';
import { handleSaveProject } from './save-project';
import { recall } from './sync-memory';
import { processQueue, tellNewerVersion } from './synchronise';

it('lets who saves second decide, and changes neither copy before', async () => {
  await newProject('here');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  const id = sync().cloudProjectId!;
  // Opening the same cloud project under a second local id plays the second computer.
  await open('there', 'cloud', { cloudProjectId: id });
  draw(rectangle('b'));
  expect(await processQueue(true)).toBe('done');

  // The first computer knows nothing of that.
  await open('here', 'cache');
  // Coming back from the copy starts a comparison with the cloud that nobody awaits, hence the
  // waiting. 90007 is the code for a newer version there.
  await vi.waitFor(() => expect(sync().syncError.code).toBe(90007), BUSY);
  expect(idsOf((await openElsewhere(id)).canvas[0])).toEqual(['a', 'b']);
  // Both sides are as they were: the cloud has 'a' and 'b', this view only 'a'. Nothing is merged
  // or overwritten before the user decides.
  expect(idsOf(QCanvasManager.canvas!.exportCanvasProjectJSON())).toEqual(['a']);
  // The question comes also when the same step is under way again.
  void processQueue();
  // The run just started isn't awaited, so saving meets it under way and must still bring up the
  // question.
  await handleSaveProject();
  expect(sync().showVersionUpdateDialog).toBe(true);
});

it('sends nothing of a project that is still coming back', async () => {
  await newProject('coming');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  await useProjectStorage().handleUpdateProject({ id: 'coming', deviceInfo: { extId: 'F1' } });
  // A new page knows nothing.
  useProjectStore().setProjectId('nobody');
  // Recalling under an id that has no memory replaces what the first upload left in this page, as
  // if it had just been loaded.
  await recall();
  // Draws and runs the queue in the middle of the opening. The run has to end as 'done' and not
  // send a half-loaded project.
  const loadExt = async () => {
    draw(rectangle('b'));
    await useCloudStorageActionStore().flush();
    expect(await processQueue()).toBe('done');
    return undefined;
  };
  await open('coming', 'cache', {}, { services: { device: { loadExt } as never } });
  await vi.waitFor(() => expect(sync().syncStatus).toBe('sync_success'), BUSY);
  expect(told()).toEqual([]);
});

it('knows a project as unchanged from the moment that it is open', async () => {
  await newProject('looked-at');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  await open('again', 'cloud', { cloudProjectId: sync().cloudProjectId! });
  expect(await hasUnsavedChanges()).toBe(false);
  draw(rectangle('b'));
  expect(await hasUnsavedChanges()).toBe(true);
  // Without 'b' the project is again what the cloud has. It counts as unchanged because contents
  // are compared, not the number of steps taken.
  QCanvasManager.canvas!.removeElements(['b']);
  expect(await hasUnsavedChanges()).toBe(false);
  // The name counts as a change of its own, though no canvas differs.
  await useProjectStore().projectUpdateName('Lid');
  expect(await hasUnsavedChanges()).toBe(true);
});

it('says that another computer has saved, also where nothing has changed', async () => {
  await newProject('idle');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  await handleSaveProject();
  expect(told().at(-1)).toBe('editor.v1_0.file_latest');
  await tellNewerVersion();
  expect(told()).not.toContain('editor.v1_0.version_please_refresh');
  const [there] = stored();
  // A later time in the simulator's record plays a save from another computer. The view itself
  // isn't told.
  there.cloudSyncTime++;
  (there.project.canvasList as { title: string }[])[0].title = 'Lid';
  // Whoever is about to make it hears of that, too.
  await tellNewerVersion();
  expect(told().at(-1)).toBe('editor.v1_0.version_please_refresh');
  // Nothing was changed here, yet saving must not claim that the file is the latest.
  await handleSaveProject();
  expect(sync().syncError.code).toBe(90007);
  // An empty store plays a deletion from elsewhere, which the next run has to discover by itself.
  online.cloud.projects.clear();
  await processQueue(true);
  expect(sync().showProjectDeleteDialog).toBe(true);
});

it('brings paid pictures again that go with the version here', async () => {
  await newProject('paid');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  const kept = async () => (await findKeptTasks('Upscaler', online.ann.uid)).map(({ key }) => key);
  // The index serves as an offset in milliseconds, which keeps the three tasks in a fixed order.
  // The third, 'under way', is never settled, so it stays kept throughout.
  const [sent, here] = ['sent', 'here', 'under way'].map((key, createTime) => {
    const task = { key, uid: online.ann.uid, createTime: Date.now() + createTime } as ImageTask;
    keepTask('Upscaler', task);
    return task;
  });
  draw(rectangle('b'));
  // Settled before the run below, so its picture belongs to the version that the cloud gets.
  await settleTask(sent);
  // Changes are reported a moment after they happen. Half a second lets 'b' get into the records
  // before the run.
  await delay(500);
  expect(await processQueue(true)).toBe('done');
  draw(rectangle('c'));
  // 'c' is never sent, so this task is settled at a later revision than the last one sent.
  await settleTask(here);
  expect(await kept()).toEqual(['under way']);
  await handleVersionOutDateUpdate();
  // Taking the cloud's version drops 'c' and what came with it. So 'here' has to be offered again,
  // while 'sent' is already in the cloud.
  expect(await kept()).toEqual(['here', 'under way']);
});

it('opens the newer version without a second answer', async () => {
  await newProject('outdated');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  const id = sync().cloudProjectId!;
  await open('newer', 'cloud', { cloudProjectId: id });
  draw(rectangle('b'));
  expect(await processQueue(true)).toBe('done');
  await open('outdated', 'cache');
  await vi.waitFor(() => expect(sync().syncError.code).toBe(90007), BUSY);
  await handleVersionOutDateUpdate();
  expect(messages.at(-1)).toMatchObject({ event: 'ReloadProjectView' });
  // The host has the page write its work before it goes.
  await keepWork();
  // The recorder was stopped before the records were deleted. Otherwise keepWork would write the
  // outdated canvas back.
  expect(await useCanvasStorage().handleGetCanvasData([QCanvasManager.id])).toEqual([]);
  // With the service failing, the project can only come from the details that
  // handleVersionOutDateUpdate kept under the key 'newer-outdated'.
  fail('failing', 100);
  await open('outdated', 'cloud', { cloudProjectId: id });
  expect(idsOf(QCanvasManager.canvas!.exportCanvasProjectJSON())).toEqual(['a', 'b']);
});

it('sends a name that was given right after opening, and takes one over that was given elsewhere', async () => {
  await newProject('named');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  await open('again', 'cloud', { cloudProjectId: sync().cloudProjectId! });
  await useProjectStore().projectUpdateName('Quick');
  // While the project is still opening, a run sends nothing. So it is repeated until the opening
  // has settled and the name gets through.
  await vi.waitFor(async () => {
    await processQueue();
    expect(stored()[0].project.name).toBe('Quick');
  }, BUSY);
  // No file can be called so.
  stored()[0].project.name = 'Lid/Base';
  // The name was changed in the cloud without a later sync time, so the run doesn't take it for a
  // newer version and goes on.
  draw(rectangle('b'));
  await useCloudStorageActionStore().flush();
  expect(await processQueue()).toBe('done');
  // The cloud keeps its name with the slash. Whatever form the name takes here for a file must not
  // be sent back as if the user had renamed it.
  expect([stored()[0].project.name, idsOf(stored()[0].canvasList[0])]).toEqual(['Lid/Base', ['a', 'b']]);
});
