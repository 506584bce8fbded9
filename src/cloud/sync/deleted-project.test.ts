// @vitest-environment happy-dom
import { online, BUSY, sync, draw, newProject, open, told } from '../testing/cloud-projects';
import { messages } from '@/project/testing/fake-host';
import { expect, it, vi } from 'vitest';
import { reportProjectStatus } from '@/project/document/live-document';
import { useProjectStore } from '@/project/stores/project-store';
import { rectangle } from '@/project/testing/open-editor';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { readCopyState } from '@/recovery/unsaved-mark';
import { firstUploadProject } from './first-upload';
import { mySpaceDeleteCloudProject } from './save-project';
import { processQueue } from './synchronise';

// The drawing of 'b' is flushed into the records but not sent, so a run would have something to
// send when the deletion comes.
it('sends nothing more of a project that was deleted in My Space', async () => {
  await newProject('deleted');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  draw(rectangle('b'));
  await useCloudStorageActionStore().flush();
  await mySpaceDeleteCloudProject({ cloudProjectId: sync().cloudProjectId! });
  // On 'stopped' the executor's tick ends its interval, so no later turn tries again.
  expect(await processQueue()).toBe('stopped');
  // The single message is the success of the first upload. The deletion itself shows in the dialog
  // and adds no message.
  expect([useProjectStore().fileType, sync().showProjectDeleteDialog, told().length]).toEqual(['new', true, 1]);
});

it('closes no project without a question that was deleted in My Space, though nobody has changed it', async () => {
  await newProject('made');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  const cloudProjectId = sync().cloudProjectId!;
  await open('looked-at', 'cloud', { cloudProjectId });
  await mySpaceDeleteCloudProject({ cloudProjectId });
  await reportProjectStatus();
  // Nothing was drawn after opening, so the mark can only come from the deletion: this copy may
  // now be the last one.
  expect(messages.at(-1)).toMatchObject({ event: 'UpdateTabInfo', data: { isChanged: true } });
});

it('doesn’t offer a project after a crash that was deleted before it could be opened', async () => {
  // No project 'gone' was ever made, so its details can't be had and the opening ends with an
  // error.
  await open('too-late', 'cloud', { cloudProjectId: 'gone' });
  expect([sync().showProjectDeleteDialog, useProjectStore().isProjectFileError]).toEqual([true, true]);
  await useCloudStorageActionStore().flush();
  expect(await readCopyState('too-late')).toBe('saved');
});

it('doesn’t call a project saved whose last step ends after it was deleted in My Space', async () => {
  await newProject('crossed');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  const cloudProjectId = sync().cloudProjectId!;
  draw(rectangle('b'));
  await useCloudStorageActionStore().flush();
  const path = `/project/${cloudProjectId}/canvas`;
  // The answer to the canvas step is held back for 300 ms, once, which leaves time to delete the
  // project between request and answer.
  online.simulator.faults.add({ family: 'cloud', name: 'slow', path, delay: 300, times: 1 });
  const sending = processQueue(true);
  // Deleting before the request has arrived would only repeat the first test, where nothing is
  // under way.
  await vi.waitFor(() => expect(online.simulator.requests.at(-1)?.path).toContain(path), BUSY);
  await mySpaceDeleteCloudProject({ cloudProjectId });
  await sending;
  await useCloudStorageActionStore().flush();
  // The late end of the step must not set the status to a success, and the copy has to stay
  // 'unsaved' so that it is offered after a crash.
  expect([sync().syncStatus, await readCopyState('crossed')]).toEqual(['not_sync', 'unsaved']);
});
