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
import { host } from '@/project/testing/fake-host';
import { describe, expect, it, vi } from 'vitest';
import { QCanvasManager } from '@/project/canvases/registry';
import { addFeature } from '@/project/feature';
import { setupPageLoaded } from '@/project/open/open-tab-project';
import { useProjectStore } from '@/project/stores/project-store';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { useProjectStorage } from '@/recovery/project-storage';
import { cloud } from '../feature';
import { firstUploadProject } from './first-upload';
import { handleSaveProject, syncProject } from './save-project';
import { processQueue } from './synchronise';

it('sends a replaced picture, and keeps sending the former one to nobody', async () => {
  await newProject('replaced');
  draw(photo('p', 'a'), rectangle('a'));
  await firstUploadProject('upload');
  const element = QCanvasManager.canvas!.getElementById('p')!;
  QCanvasManager.canvas!.removeElements(['p']);
  draw(photo('p', 'b'));
  expect(element.id).toBe('p');
  // The storage fails while the new picture is on its way, so the step ends 'failing' with the
  // change still to be sent.
  fail('failing', 4, 'storage');
  expect(await processQueue(true)).toBe('failing');
  online.simulator.faults.clear();
  // Another computer must still get the former picture: a record may not point to the new one
  // before that has arrived. Only after the second step does the content change to 'b'.
  expect((await openElsewhere()).canvas[0].displays.find(({ id }: any) => id === 'p').base64).toBe(picture('a'));
  expect(await processQueue(true)).toBe('done');
  expect((await openElsewhere()).canvas[0].displays.find(({ id }: any) => id === 'p').base64).toBe(picture('b'));
});

describe('an answer that is lost', () => {
  it('doesn’t make the own change somebody else’s', async () => {
    await newProject('lost');
    draw(rectangle('a'));
    await firstUploadProject('upload');
    draw(rectangle('b'));
    // The page can't tell from the failed step whether its edit has arrived. The next step has to
    // compare the cloud with what was sent without an answer, as findOwnState does with
    // `memory.attempts`.
    fail('lost');
    expect(await processQueue(true)).toBe('failing');
    draw(rectangle('c'));
    expect(await processQueue(true)).toBe('done');
    // All three edits are there: 'b' was neither taken for a foreign change nor lost when 'c'
    // followed it.
    expect(idsOf((await openElsewhere()).canvas[0])).toEqual(['a', 'b', 'c']);
  });

  it('doesn’t make a second project', async () => {
    await newProject('twice');
    draw(rectangle('a'));
    fail('lost');
    expect(await firstUploadProject('upload')).toBe(false);
    // The upload reports false although the cloud has created the project. That is the state which
    // the second upload has to cope with.
    expect(stored()).toHaveLength(1);
    expect(await firstUploadProject('upload')).toBe(true);
    // Compares the whole list of ids, so it fails both for a second project and for a page that
    // has kept a wrong id.
    expect(stored().map(({ cloudProjectId }) => cloudProjectId)).toEqual([sync().cloudProjectId]);
  });
});

it('goes on with the same cloud project after a crash, and sends no picture twice', async () => {
  await newProject('crashed');
  draw(rectangle('a'), photo('p', 'c'));
  await firstUploadProject('upload');
  const cloudProjectId = sync().cloudProjectId!;
  // The page goes while the last edit is on its way.
  draw(rectangle('late'));
  fail('lost');
  await processQueue(true);
  // Counts requests in both directions whose path contains the name of the picture element 'p'.
  const pictures = () => online.simulator.requests.filter(({ path }) => path.includes('/p_')).length;
  const sent = pictures();

  // Opens the same id from its local copy, as after a crash. The step that follows starts without
  // a call from the test, hence the wait for the status.
  await open('crashed', 'cache');
  await vi.waitFor(() => expect(sync().syncStatus).toBe('sync_success'), BUSY);
  expect(stored().map(one => one.cloudProjectId)).toEqual([cloudProjectId]);
  expect(idsOf((await openElsewhere()).canvas[0])).toEqual(['a', 'late', 'p']);
  // The one additional request is the download by openElsewhere, which needs the picture to
  // rebuild the canvas. Another upload would bring the count above sent + 1.
  expect(pictures()).toBe(sent + 1);
});

it('sends the first edit of an opened project though the storage keeps silent about a picture', async () => {
  await newProject('silent');
  draw(photo('p', 'a'), photo('q', 'b'));
  await firstUploadProject('upload');
  // One storage request fails while the project is being opened, so the page starts without one of
  // its pictures.
  fail('failing', 1, 'storage');
  await open('there', 'cloud', { cloudProjectId: sync().cloudProjectId! });
  online.simulator.faults.clear();
  // From here on the storage doesn't answer at all. The edit has to reach the cloud without
  // waiting for the picture.
  fail('stalled', Infinity, 'storage');
  window.dispatchEvent(new Event('pointerdown'));
  draw(rectangle('b'));
  // Runs a step at each poll, because the listener that would start steps is mocked. A failed
  // expectation makes waitFor try again.
  const isThere = async () => {
    await processQueue();
    expect(JSON.stringify(stored())).toContain('"id":"b"');
  };
  const [{ assetsList }] = structuredClone(stored());
  await vi.waitFor(isThere, { timeout: BUSY, interval: 500 });
  // The asset records must still list the same displays: a picture that the page couldn't load may
  // not vanish from the cloud with the first edit.
  expect(stored()[0].assetsList).toMatchObject(assetsList.map(({ displays }) => ({ displays })));
  await vi.waitFor(() => expect(told()).toContain('editor.project.elements_kept'), BUSY);
}, 30_000);

it('sends nothing over a project that it can’t open', async () => {
  await newProject('whole');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  const cloudProjectId = sync().cloudProjectId!;
  // Makes the opening fail after the project has been found, which leaves a page that holds less
  // than the cloud does.
  const batchTemplate = { setImportBatchData: () => Promise.reject(new Error('no table')) } as never;
  const opening = open('broken', 'cloud', { cloudProjectId }, { services: { batchTemplate } });
  await expect(opening).rejects.toThrow('open file error');
  // Cloned because stored() hands out the simulator's own objects; a change made in place would
  // otherwise go unnoticed in the comparison.
  const [before] = structuredClone(stored());
  await handleSaveProject();
  expect(stored()).toEqual([before]);
});

it('asks about a failure until the user wants to try again', async () => {
  await newProject('asked');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  draw(rectangle('b'));
  // The fault is good for one request. Had the second save sent anything, it would have succeeded;
  // the status that stays 'sync_fail' shows that it asked instead.
  fail('expired');
  await handleSaveProject();
  await handleSaveProject();
  expect([sync().syncStatus, sync().showUnknownErrorDialog]).toEqual(['sync_fail', true]);
  sync().showUnknownErrorDialog = false;
  // Stands for the user's wish to try again: this call sends in spite of the stored failure.
  await syncProject(false);
  expect([sync().syncStatus, sync().showUnknownErrorDialog]).toEqual(['sync_success', false]);
});

it('deletes a canvas there only when nothing names it any more, and asks until it is gone', async () => {
  const editor = await newProject('canvases');
  draw(rectangle('a'));
  const { id: second } = await editor.editorAddCanvas();
  draw(rectangle('b'));
  await firstUploadProject('upload');
  const deletes = () =>
    online.simulator.requests.filter(({ method, path }) => method === 'DELETE' && path.endsWith('/canvas')).length;
  await editor.editorRemoveCanvas({ id: second });
  online.simulator.faults.add({ family: 'cloud', name: 'failing', every: 3, times: 1 });
  expect(await processQueue()).toBe('failing');
  // The project already opens with one canvas while two records are still stored. The list is sent
  // before the record is deleted, so a failure in between never leaves a list that names a missing
  // canvas.
  expect((await openElsewhere()).canvas).toHaveLength(1);
  expect(stored()[0].canvasList).toHaveLength(2);
  expect(await processQueue()).toBe('done');
  // Checked besides 'done', because processQueue also answers 'done' when it finds nothing to
  // send.
  expect(stored()[0].canvasList).toHaveLength(1);
  // One request that failed and one that went through.
  expect(deletes()).toBe(2);
});

it('draws a cover by itself only while nobody is at work, and sends it once', async () => {
  await newProject('cover');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  const saves = () => online.simulator.requests.filter(({ method }) => method === 'PUT').length;
  const start = performance.now();
  // Freezes the clock at the pointer movement, so the user counts as active for as long as the
  // test wants.
  const now = vi.spyOn(performance, 'now').mockReturnValue(start);
  window.dispatchEvent(new Event('pointermove'));
  draw(rectangle('b'));
  await useCloudStorageActionStore().flush();
  await processQueue();
  const sent = saves();
  // No change is left and the outdated cover isn't welcome yet, so this call sends nothing.
  await processQueue();
  expect(saves()).toBe(sent);
  // Five seconds of rest make the cover welcome. The first call sends it with one PUT, and the
  // second finds it up to date.
  now.mockReturnValue(start + 5000);
  await processQueue();
  await processQueue();
  now.mockRestore();
  expect(saves()).toBe(sent + 1);
});

// The last column says how many requests the fault spoils. The first two steps use them up, so
// that the third ends 'done'.
it.each([
  ['full', 90002, 'editor.v1_0.unable_to_upload', 4],
  ['expired', 20101, 'editor.v1_0.login_session_expired', 2],
] as const)('tells once what is wrong: %s', async (fault, code, text, requests) => {
  await newProject(fault);
  draw(rectangle('a'));
  await firstUploadProject('upload');
  draw(rectangle('b'));
  // Puts the edit into the queue first; an automatic step without changes would end 'done' and
  // never meet the fault.
  await useCloudStorageActionStore().flush();
  fail(fault, requests);
  expect([await processQueue(), await processQueue()]).toEqual(['stopped', 'stopped']);
  expect(sync().syncError).toMatchObject({ code, message: text });
  expect(told().filter(one => one === text)).toHaveLength(1);
  expect(await processQueue()).toBe('done');
});

it('knows where a project lies that crashes before anything of it was sent', async () => {
  await newProject('begun');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  const cloudProjectId = sync().cloudProjectId!;
  await open('reloaded', 'cloud', { cloudProjectId });
  draw(rectangle('b'));
  // The edit is now in the local copy, but no step has run, so only that copy can tell the next
  // page which cloud project it belongs to.
  await useCloudStorageActionStore().flush();
  await open('reloaded', 'cache');
  await vi.waitFor(() => expect(useProjectStore().fileType).toBe('cloud'), BUSY);
  expect([sync().cloudProjectId, useProjectStore().projectName]).toEqual([cloudProjectId, 'Box']);
});

it('begins anew with the project that its tab shows by now, not with the one that it was opened for', async () => {
  await newProject('moved-on');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  const url = sync().cloudProjectId!;
  // `url` and the id in `payload` differ on purpose: the page has to follow `url`, and 'former'
  // names no project in this cloud.
  const tab = { id: 'anew', name: 'Box', type: 'cloud', url, payload: { name: 'Box', cloudProjectId: 'former' } };
  host.answer = event => ({ GetTabInfo: tab })[event];
  await openEditor('anew', false);
  addFeature(cloud);
  online.signIn();
  await setupPageLoaded();
  expect([sync().cloudProjectId, useProjectStore().isProjectFileError]).toEqual([url, false]);
});

it('leaves a project its owner that comes back after a crash while somebody else signs in', async () => {
  await newProject('owned');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  // Spelled out instead of calling open(), which would sign in the usual user and not the second
  // one.
  await openEditor('owned', false);
  addFeature(cloud);
  online.signIn(online.ben);
  await useProjectStorage().handleUpdateUserInfo();
  await useProjectStore().projectRender({ type: 'cache', projectId: 'owned', openedFile: { name: '', path: '' } });
  await vi.waitFor(() => expect(useProjectStore().fileType).toBe('cloud'), BUSY);
  // The owner stays the user who uploaded the project, although the page now has another login.
  expect(sync().cloudUserId).toBe(online.ann.uid);
});
