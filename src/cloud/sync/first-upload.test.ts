// @vitest-environment happy-dom
import {
  online,
  BUSY,
  sync,
  picture,
  photo,
  draw,
  newProject,
  open,
  fail,
  idsOf,
  stored,
  told,
  openElsewhere,
} from '../testing/cloud-projects';
import { files, messages } from '@/project/testing/fake-host';
import { expect, it, vi } from 'vitest';
import { buildDocument, visibleCanvases } from '@/project/document/live-document';
import { stringifyObject } from '@/platform/files/map-json';
import { useProjectStore } from '@/project/stores/project-store';
import { rectangle } from '@/project/testing/open-editor';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { Reply, ServiceFailure } from '../../../simulator/services/server';
import { CloudSyncQueueExecutor } from './executor';
import { answerName, cancelUploadCloudProject, firstUploadProject } from './first-upload';
import { handleSaveProject, mySpaceDeleteCloudProject } from './save-project';
import { processQueue } from './synchronise';

it('takes a project to My Space, and its changes after it', async () => {
  await newProject('first');
  draw(rectangle('a'), photo('p', 'a'));
  // With 'upload' no name is asked for. The default kind would wait here for an answer to the
  // dialog.
  expect(await firstUploadProject('upload')).toBe(true);
  // Local pictures lie in a folder named after the project, as in /data/temp_project/lossy/p.akvx.
  // Such a path would lead nowhere on another computer.
  expect(JSON.stringify(stored())).not.toContain('first/');
  const [canvas] = (await openElsewhere()).canvas;
  expect(canvas.displays.find(({ id }: any) => id === 'p').base64).toBe(picture('a'));
  expect([useProjectStore().fileType, sync().syncStatus, sync().syncQueue]).toEqual(['cloud', 'sync_success', []]);

  draw(rectangle('b'));
  expect(await processQueue(true)).toBe('done');
  expect(idsOf((await openElsewhere()).canvas[0])).toEqual(['a', 'b', 'p']);
  // Neither the picture nor what nobody touched goes a second time.
  const sent = online.simulator.requests.length;
  await processQueue(true);
  // Requests that only read are left out, as are those whose path ends in this project's local id.
  // Whatever remains would be content sent twice.
  const later = online.simulator.requests
    .slice(sent)
    .filter(({ method, path }) => method !== 'GET' && !path.endsWith('/first'));
  expect(later).toEqual([]);
  expect(told()).toEqual(['editor.v1_0.uploaded_successfully', 'editor.v1_0.file_latest']);
});

it('sends what was drawn on the way there', async () => {
  await newProject('late');
  draw(rectangle('a'));
  const sent = online.simulator.requests.length;
  online.simulator.faults.add({ family: 'cloud', name: 'slow', delay: 500, times: 1 });
  // The 7 makes it a project of the older service, so the upload runs without its progress dialog
  // and success message.
  const first = firstUploadProject('upload', 7);
  const isOnItsWay = () => online.simulator.requests.slice(sent).some(one => one.path.endsWith('/front/project'));
  // The body is put together before the creation is requested. From here on 'b' can't be part of
  // it any more.
  await vi.waitUntil(isOnItsWay, BUSY);
  draw(rectangle('b'));
  await useCloudStorageActionStore().flush();
  // Forgets the calls made so far, so that the check below sees only a start that comes after the
  // flush: the upload has to wake the queue itself for what was drawn meanwhile.
  const begin = vi.mocked(CloudSyncQueueExecutor.prototype.startListener).mockClear();
  expect(await first).toBe(true);
  expect(begin).toHaveBeenCalled();
  expect(await processQueue()).toBe('done');
  expect(idsOf(stored()[0].canvasList[0])).toEqual(['a', 'b']);
});

it('makes one project of an upload that was cancelled and begun again at once', async () => {
  await newProject('again');
  draw(rectangle('a'));
  online.simulator.faults.add({ family: 'cloud', name: 'slow', delay: 500, times: 1 });
  const sent = online.simulator.requests.length;
  const first = firstUploadProject('upload');
  const creations = () => online.simulator.requests.slice(sent).filter(one => one.path.endsWith('/front/project'));
  // Cancelled earlier, the upload would end before creating anything. Only after this request does
  // it have a project to delete again.
  await vi.waitFor(() => expect(creations()).not.toEqual([]), BUSY);
  cancelUploadCloudProject();
  // The second upload is awaited first on purpose. It waits in cancelledEnds until the cancelled
  // one has tidied up, and then makes its own project.
  expect([await firstUploadProject('upload'), await first]).toEqual([true, false]);
  expect(stored().map(({ cloudProjectId }) => cloudProjectId)).toEqual([sync().cloudProjectId]);
});

it('takes a project there that came back without a picture that its disk has lost, and says so', async () => {
  await newProject('lossy');
  draw(rectangle('a'), photo('p', 'd'));
  await useCloudStorageActionStore().flush();
  // The true proves that the flush had written the picture, so it is really lost from here on.
  expect(files.delete('/data/temp_project/lossy/p.akvx')).toBe(true);
  await open('lossy', 'cache');
  expect(told()).toEqual(['editor.project.elements_kept']);
  expect(await firstUploadProject('upload')).toBe(true);
  // The element goes along without its picture. Leaving it out would take it from the project for
  // good.
  expect(idsOf(stored()[0].canvasList[0])).toEqual(['a', 'p']);
});

it('moves a file of the older service without a word', async () => {
  await newProject('old');
  draw(rectangle('a'));
  const file = stringifyObject(buildDocument(visibleCanvases()));
  online.simulator.on('GET', '/old/plan.kvx', () => new Reply(file));
  const path = `${online.simulator.address}/old/plan.kvx`;
  const openOld = (id: string) => open(id, 'oldCloud', { name: 'plan', path, file: path, fileOssId: '7' });
  await openOld('moved');
  // The test never calls the upload itself: opening a file of the older service is enough to move
  // it.
  await vi.waitFor(() => expect(useProjectStore().fileType).toBe('cloud'), BUSY);
  expect(stored().map(one => one.project)).toMatchObject([{ isOldProject: true, oldProjectId: '7' }]);
  expect(told()).toEqual([]);

  // What could not be moved at once moves when it is saved.
  online.cloud.projects.clear();
  // Makes the move after opening fail. endFailed then puts the old id into the store, where send
  // looks first at the next try.
  fail('failing');
  await openOld('later');
  await vi.waitFor(() => expect(sync().syncStatus).toBe('sync_fail'), BUSY);
  // Not awaited yet, since saving now waits for the name dialog, which is answered two steps
  // further down.
  const saving = handleSaveProject();
  await vi.waitFor(() => expect(sync().firstSyncNameDialogVisible).toBe(true), BUSY);
  answerName(true);
  await saving;
  expect(stored().map(one => one.project)).toMatchObject([{ isOldProject: true, oldProjectId: '7' }]);
});

it('ends what one user began where another one has signed in', async () => {
  await newProject('left');
  draw(photo('p', 'a'));
  const access = online.simulator.requests.length;
  // Slows one storage request, so that the upload is still under way when the users change.
  online.simulator.faults.add({ family: 'storage', name: 'slow', delay: 100, times: 1 });
  const first = firstUploadProject('upload');
  await vi.waitFor(() => expect(online.simulator.requests.length).toBeGreaterThan(access), BUSY);
  // The first user's token has to expire while the upload still works with it. The second user
  // signs in with a token of his own.
  online.simulator.expiredTokens.add(online.ann.token);
  online.signIn(online.ben);
  expect(await first).toBe(false);
  online.simulator.expiredTokens.clear();
  expect([stored(), useProjectStore().fileType, told()]).toEqual([[], 'new', ['editor.v1_0.login_session_expired']]);
  // A rejected token of the user who has left must not sign out the one who is there now.
  expect(messages.map(({ event }) => event)).not.toContain('Logout');
});

it('names no picture of a project that is gone from My Space', async () => {
  await newProject('anew');
  draw(photo('p', 'd'));
  const pictureOf = () => (stored().at(-1) as any).canvasList[0].displays[0].base64 as string;
  // The outcome of this try isn't checked, but pictureOf finds its project in the store. So it did
  // take effect, and the next try has to delete it first.
  fail('lost');
  await firstUploadProject('upload');
  const addresses = [pictureOf()];
  // Deleting the earlier project also calls forgetSentFiles, so the picture is sent again and gets
  // a new address.
  await firstUploadProject('upload');
  addresses.push(pictureOf());
  await mySpaceDeleteCloudProject({ cloudProjectId: sync().cloudProjectId! });
  online.cloud.projects.clear();
  await firstUploadProject('upload');
  // Three uploads, three addresses: one used again would belong to a project that has been
  // deleted.
  expect(new Set([...addresses, pictureOf()]).size).toBe(3);
  expect((await openElsewhere()).canvas[0].displays[0].base64).toBe(picture('d'));
});

it('takes a project there whose first try has never arrived', async () => {
  await newProject('unheard');
  draw(rectangle('a'));
  online.simulator.faults.add({ family: 'cloud', name: 'failing', times: 1 });
  expect(await firstUploadProject('upload')).toBe(false);
  // A try whose answer is lost leaves the user among the creators, so the next one begins by
  // deleting. Here the service answers that there is no such project, which has to count as done.
  online.simulator.on('DELETE', '/kvx-cloud/v1/front/project', () => {
    throw new ServiceFailure(90001, 'no such project');
  });
  expect(await firstUploadProject('upload')).toBe(true);
  // The same answer in the middle of a synchronisation would mean that the user's project is gone.
  // Here it must not raise that dialog.
  expect(sync().showProjectDeleteDialog).toBe(false);
});
