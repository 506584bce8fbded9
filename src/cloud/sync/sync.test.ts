// @vitest-environment happy-dom
import { files, host, messages } from '@/project/testing/fake-host';
import '@/project/testing/database';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { startOnline } from '@/cloud/testing/online';
import { BatchTemplateService } from '@/library/batch/batch-template-service';
import { createCell } from '@/library/batch/data/table';
import { delay } from '@/platform/async';
import { useMessageStore } from '@/platform/message-store';
import { QCanvasManager } from '@/project/canvases/registry';
import { buildDocument, reportProjectStatus, visibleCanvases } from '@/project/document/live-document';
import type { OpenedFile } from '@/project/open/read-project';
import { stringifyObject } from '@/platform/files/map-json';
import { addFeature, type Feature } from '@/project/feature';
import { keepWork } from '@/project/keep-work';
import { setupPageLoaded } from '@/project/open/open-tab-project';
import { useProjectStore } from '@/project/stores/project-store';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { useCanvasStorage } from '@/recovery/canvas-storage';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { CloudFileParser } from '@/recovery/copy-records';
import { useProjectStorage } from '@/recovery/project-storage';
import { readCopyState } from '@/recovery/unsaved-mark';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { Reply } from '../../../simulator/services/server';
import type { FaultName } from '../../../simulator/services/faults';
import type { ImageTask } from '../ai/pictures/image-task-queue';
import { findKeptTasks, keepTask, settleTask } from '../ai/pictures/kept-tasks';
import { cloud } from '../feature';
import { CloudSyncQueueExecutor } from './executor';
import { handleVersionOutDateUpdate } from './open-cloud-project';
import { answerName, cancelUploadCloudProject, firstUploadProject } from './first-upload';
import { CloudSyncService } from './cloud-sync-service';
import { handleSaveProject, mySpaceDeleteCloudProject, syncProject } from './save-project';
import { processQueue, tellNewerVersion } from './synchronise';

let online: Awaited<ReturnType<typeof startOnline>>;
beforeAll(async () => {
  online = await startOnline();
  // Steps begin when a test says so.
  vi.spyOn(CloudSyncQueueExecutor.prototype, 'startListener').mockReturnValue();
});
afterAll(() => online.stop());
beforeEach(() => {
  files.clear();
  messages.length = 0;
  host.answer = () => undefined;
  online.simulator.faults.clear();
  online.cloud.projects.clear();
});

/** A busy machine takes so long. */
const BUSY = 20_000;
const sync = () => useCloudSyncQueueStore();
const picture = (fill: string, length = 20_000) => `data:image/png;base64,${btoa(fill.repeat(length))}`;
const photo = (id: string, fill: string) => rectangle(id, { type: 'BITMAP', base64: picture(fill) });
const draw = (...records: ReturnType<typeof rectangle>[]) =>
  QCanvasManager.canvas!.importDisplayJSON(records, { createNewID: false });

async function newProject(id: string) {
  const editor = await openEditor(id, false);
  addFeature(cloud);
  online.signIn();
  await useProjectStorage().handleCreateProject({ id, name: 'Box' });
  await editor.initEditor();
  return editor;
}
/** As a second computer, or the same one later. */
async function open(
  id: string,
  type: 'cloud' | 'cache' | 'oldCloud',
  file: Partial<OpenedFile> = {},
  feature: Feature = {},
) {
  const editor = await openEditor(id, false);
  addFeature(cloud);
  addFeature(feature);
  online.signIn();
  await useProjectStorage().handleCreateProject({ id, name: 'Box' });
  const openedFile = { name: 'Box.kvx', path: '', ...file };
  await useProjectStore().projectRender({ type, projectId: id, openedFile });
  return editor;
}
const fail = (name: FaultName, times = 1, family = 'cloud') => online.simulator.faults.add({ family, name, times });
const idsOf = (canvas: any): string[] => canvas.displays.map(({ id }: any) => id as string).sort();
const stored = () => [...online.cloud.projects.values()];
const told = () => Object.values(useMessageStore().list).map(one => one.contentI18nKey ?? one.render?.textI18nKey);

/** The project as another computer would open it. */
async function openElsewhere(cloudProjectId = sync().cloudProjectId!) {
  const { data } = await new CloudSyncService(online.ann).getProjectDetail(cloudProjectId);
  const { parseData } = await CloudFileParser.assemble(data!, { stableLocal: false, isWhole: true });
  return parseData;
}

it('takes a project to My Space, and its changes after it', async () => {
  await newProject('first');
  draw(rectangle('a'), photo('p', 'a'));
  expect(await firstUploadProject('upload')).toBe(true);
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
  const later = online.simulator.requests
    .slice(sent)
    .filter(({ method, path }) => method !== 'GET' && !path.endsWith('/first'));
  expect(later).toEqual([]);
  expect(told()).toEqual(['editor.v1_0.uploaded_successfully', 'editor.v1_0.file_latest']);
});

it('sends a replaced picture, and keeps sending the former one to nobody', async () => {
  await newProject('replaced');
  draw(photo('p', 'a'), rectangle('a'));
  await firstUploadProject('upload');
  const element = QCanvasManager.canvas!.getElementById('p')!;
  QCanvasManager.canvas!.removeElements(['p']);
  draw(photo('p', 'b'));
  expect(element.id).toBe('p');
  fail('failing', 4, 'storage');
  expect(await processQueue(true)).toBe('failing');
  online.simulator.faults.clear();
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
    fail('lost');
    expect(await processQueue(true)).toBe('failing');
    draw(rectangle('c'));
    expect(await processQueue(true)).toBe('done');
    expect(idsOf((await openElsewhere()).canvas[0])).toEqual(['a', 'b', 'c']);
  });

  it('doesn’t make a second project', async () => {
    await newProject('twice');
    draw(rectangle('a'));
    fail('lost');
    expect(await firstUploadProject('upload')).toBe(false);
    expect(stored()).toHaveLength(1);
    expect(await firstUploadProject('upload')).toBe(true);
    expect(stored().map(({ cloudProjectId }) => cloudProjectId)).toEqual([sync().cloudProjectId]);
  });
});

it('makes one project of an upload that was cancelled and begun again at once', async () => {
  await newProject('again');
  draw(rectangle('a'));
  online.simulator.faults.add({ family: 'cloud', name: 'slow', delay: 500, times: 1 });
  const sent = online.simulator.requests.length;
  const first = firstUploadProject('upload');
  const creations = () => online.simulator.requests.slice(sent).filter(one => one.path.endsWith('/front/project'));
  await vi.waitFor(() => expect(creations()).not.toEqual([]), BUSY);
  cancelUploadCloudProject();
  expect([await firstUploadProject('upload'), await first]).toEqual([true, false]);
  expect(stored().map(({ cloudProjectId }) => cloudProjectId)).toEqual([sync().cloudProjectId]);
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
  const pictures = () => online.simulator.requests.filter(({ path }) => path.includes('/p_')).length;
  const sent = pictures();

  await open('crashed', 'cache');
  await vi.waitFor(() => expect(sync().syncStatus).toBe('sync_success'), BUSY);
  expect(stored().map(one => one.cloudProjectId)).toEqual([cloudProjectId]);
  expect(idsOf((await openElsewhere()).canvas[0])).toEqual(['a', 'late', 'p']);
  expect(pictures()).toBe(sent + 1);
});

it('takes a project there that came back without a picture that its disk has lost, and says so', async () => {
  await newProject('lossy');
  draw(rectangle('a'), photo('p', 'd'));
  await useCloudStorageActionStore().flush();
  expect(files.delete('/data/temp_project/lossy/p.akvx')).toBe(true);
  await open('lossy', 'cache');
  expect(told()).toEqual(['editor.project.elements_kept']);
  expect(await firstUploadProject('upload')).toBe(true);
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
  await vi.waitFor(() => expect(useProjectStore().fileType).toBe('cloud'), BUSY);
  expect(stored().map(one => one.project)).toMatchObject([{ isOldProject: true, oldProjectId: '7' }]);
  expect(told()).toEqual([]);

  // What could not be moved at once moves when it is saved.
  online.cloud.projects.clear();
  fail('failing');
  await openOld('later');
  await vi.waitFor(() => expect(sync().syncStatus).toBe('sync_fail'), BUSY);
  const saving = handleSaveProject();
  await vi.waitFor(() => expect(sync().firstSyncNameDialogVisible).toBe(true), BUSY);
  answerName(true);
  await saving;
  expect(stored().map(one => one.project)).toMatchObject([{ isOldProject: true, oldProjectId: '7' }]);
});

it('lets who saves second decide, and changes neither copy before', async () => {
  await newProject('here');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  const id = sync().cloudProjectId!;
  await open('there', 'cloud', { cloudProjectId: id });
  draw(rectangle('b'));
  expect(await processQueue(true)).toBe('done');

  // The first computer knows nothing of that.
  await open('here', 'cache');
  await vi.waitFor(() => expect(sync().syncError.code).toBe(90007), BUSY);
  expect(idsOf((await openElsewhere(id)).canvas[0])).toEqual(['a', 'b']);
  expect(idsOf(QCanvasManager.canvas!.exportCanvasProjectJSON())).toEqual(['a']);
  // The question comes also when the same step is under way again.
  void processQueue();
  await handleSaveProject();
  expect(sync().showVersionUpdateDialog).toBe(true);
});

it('sends the first edit of an opened project though the storage keeps silent about a picture', async () => {
  await newProject('silent');
  draw(photo('p', 'a'), photo('q', 'b'));
  await firstUploadProject('upload');
  fail('failing', 1, 'storage');
  await open('there', 'cloud', { cloudProjectId: sync().cloudProjectId! });
  online.simulator.faults.clear();
  fail('stalled', Infinity, 'storage');
  window.dispatchEvent(new Event('pointerdown'));
  draw(rectangle('b'));
  const isThere = async () => {
    await processQueue();
    expect(JSON.stringify(stored())).toContain('"id":"b"');
  };
  const [{ assetsList }] = structuredClone(stored());
  await vi.waitFor(isThere, { timeout: BUSY, interval: 500 });
  expect(stored()[0].assetsList).toMatchObject(assetsList.map(({ displays }) => ({ displays })));
  await vi.waitFor(() => expect(told()).toContain('editor.project.elements_kept'), BUSY);
}, 30_000);

it('says that another computer has saved, also where nothing has changed', async () => {
  await newProject('idle');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  await handleSaveProject();
  expect(told().at(-1)).toBe('editor.v1_0.file_latest');
  await tellNewerVersion();
  expect(told()).not.toContain('editor.v1_0.version_please_refresh');
  const [there] = stored();
  there.cloudSyncTime++;
  (there.project.canvasList as { title: string }[])[0].title = 'Lid';
  // Whoever is about to make it hears of that, too.
  await tellNewerVersion();
  expect(told().at(-1)).toBe('editor.v1_0.version_please_refresh');
  await handleSaveProject();
  expect(sync().syncError.code).toBe(90007);
  online.cloud.projects.clear();
  await processQueue(true);
  expect(sync().showProjectDeleteDialog).toBe(true);
});

it('brings paid pictures again that go with the version here', async () => {
  await newProject('paid');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  const kept = async () => (await findKeptTasks('Upscaler', online.ann.uid)).map(({ key }) => key);
  const [sent, here] = ['sent', 'here', 'under way'].map((key, createTime) => {
    const task = { key, uid: online.ann.uid, createTime: Date.now() + createTime } as ImageTask;
    keepTask('Upscaler', task);
    return task;
  });
  draw(rectangle('b'));
  await settleTask(sent);
  await delay(500);
  expect(await processQueue(true)).toBe('done');
  draw(rectangle('c'));
  await settleTask(here);
  expect(await kept()).toEqual(['under way']);
  await handleVersionOutDateUpdate();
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
  expect(await useCanvasStorage().handleGetCanvasData([QCanvasManager.id])).toEqual([]);
  fail('failing', 100);
  await open('outdated', 'cloud', { cloudProjectId: id });
  expect(idsOf(QCanvasManager.canvas!.exportCanvasProjectJSON())).toEqual(['a', 'b']);
});

const series = { services: { batchTemplate: BatchTemplateService } };
/** For Anna, Ben and Cleo. */
async function newSeries(id: string): Promise<void> {
  await newProject(id);
  addFeature(series);
  draw(rectangle('guest'));
  const guest = { id: 'guest', name: 'Guest', type: 'TEXT', attr: { fitType: 'fit', align: 'center' } } as const;
  const data = BatchTemplateService.batchTemplateData!;
  data.addVar(guest);
  const cells = (value: string) => [{ ...createCell(guest), value }];
  data.recordTable(new Map(['Anna', 'Ben', 'Cleo'].map((name, order) => [name, { order, data: cells(name) }])));
  await firstUploadProject('upload');
}

it('makes no piece of a series twice because another computer has changed the project meanwhile', async () => {
  await newSeries('series');
  const make = (name: string) => BatchTemplateService.noteRowJob(name, { id: name, isFinished: true });
  const made = () => BatchTemplateService.getCompleteRows().map(({ job }) => Boolean(job?.isFinished));
  make('Anna');
  expect(await processQueue(true)).toBe('done');
  const [there] = stored();
  there.cloudSyncTime++;
  (there.project.canvasList as { title: string }[])[0].title = 'Lid';
  // All are wanted once more there.
  delete (there.canvasList[0] as any).extendInfo.batchData.ledger;
  make('Ben');
  const cloudProjectId = sync().cloudProjectId!;
  await handleVersionOutDateUpdate();
  BatchTemplateService.delBatchTemplateData();
  await open('series', 'cloud', { cloudProjectId }, series);
  await vi.waitFor(() => expect(made()).toEqual([false, true, false]), BUSY);
  await vi.waitFor(async () => {
    await processQueue();
    expect(JSON.stringify(stored()[0].canvasList)).toContain('"isFinished":true');
  }, BUSY);
});

it('lets only one of two computers make a row that both begin with, and asks nobody about that', async () => {
  await newSeries('shared');
  const list = ['Anna', 'Ben', 'Cleo'].map(guest => ({ guest }));
  const noteThere = (change: (jobs: Record<string, boolean>) => object) => {
    const [there] = stored();
    there.cloudSyncTime++;
    const { batchData } = (there.canvasList[0] as any).extendInfo;
    const known = Object.fromEntries(jobsThere().map(({ id, isFinished }) => [id, isFinished]));
    const pieces = Object.entries(change(known)).map(([id, isFinished]) => {
      const [guest, by] = id.split(' ');
      return { id, isFinished, made: { guest }, by };
    });
    batchData.ledger = { series: [{ list, pieces }], meanings: { guest: 'Guest' } };
  };
  const jobsThere = (): { id: string; isFinished: boolean }[] =>
    (stored()[0].canvasList[0] as any).extendInfo.batchData.ledger?.series[0]?.pieces ?? [];
  const idsThere = () => jobsThere().map(({ id }) => id);
  const begin = async (name: string) => {
    BatchTemplateService.noteRowJob(name, { id: `${name} here`, isFinished: false });
    await BatchTemplateService.shareRows();
    return BatchTemplateService.getCompleteRows().map(({ job, isElsewhere }) => job && [job.id, Boolean(isElsewhere)]);
  };
  noteThere(() => ({ 'Anna there': false }));
  const anna = ['Anna there', true];
  expect(await begin('Anna')).toEqual([anna, undefined, undefined]);
  expect(await begin('Ben')).toEqual([anna, ['Ben here', false], undefined]);
  expect(idsThere().sort()).toEqual(['Anna there', 'Ben here']);
  // All others are wanted once more there.
  noteThere(() => ({ 'Anna there': true }));
  expect(await begin('Cleo')).toEqual([anna, undefined, ['Cleo here', false]]);
  BatchTemplateService.finishRowJob('Cleo here');
  noteThere(known => ({ ...known, 'Ben there': false }));
  await BatchTemplateService.shareRows();
  expect(jobsThere()).toContainEqual(expect.objectContaining({ id: 'Cleo here', isFinished: true }));
  expect(idsThere().sort()).toEqual(['Anna there', 'Ben there', 'Cleo here']);
  expect([told(), sync().syncStatus]).toEqual([['editor.v1_0.uploaded_successfully'], 'sync_success']);
  // An earlier version has saved the project there, and knows nothing of pieces.
  stored()[0].cloudSyncTime++;
  delete (stored()[0].canvasList[0] as any).extendInfo.batchData.ledger;
  expect((await begin('Ben')).at(-1)).toEqual(['Cleo here', false]);
});

it('sends a name that was given right after opening, and takes one over that was given elsewhere', async () => {
  await newProject('named');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  await open('again', 'cloud', { cloudProjectId: sync().cloudProjectId! });
  await useProjectStore().projectUpdateName('Quick');
  await vi.waitFor(async () => {
    await processQueue();
    expect(stored()[0].project.name).toBe('Quick');
  }, BUSY);
  // No file can be called so.
  stored()[0].project.name = 'Lid/Base';
  draw(rectangle('b'));
  await useCloudStorageActionStore().flush();
  expect(await processQueue()).toBe('done');
  expect([stored()[0].project.name, idsOf(stored()[0].canvasList[0])]).toEqual(['Lid/Base', ['a', 'b']]);
});

it('ends what one user began where another one has signed in', async () => {
  await newProject('left');
  draw(photo('p', 'a'));
  const access = online.simulator.requests.length;
  online.simulator.faults.add({ family: 'storage', name: 'slow', delay: 100, times: 1 });
  const first = firstUploadProject('upload');
  await vi.waitFor(() => expect(online.simulator.requests.length).toBeGreaterThan(access), BUSY);
  online.simulator.expiredTokens.add(online.ann.token);
  online.signIn(online.ben);
  expect(await first).toBe(false);
  online.simulator.expiredTokens.clear();
  expect([stored(), useProjectStore().fileType, told()]).toEqual([[], 'new', ['editor.v1_0.login_session_expired']]);
  expect(messages.map(({ event }) => event)).not.toContain('Logout');
});

it('asks about a failure until the user wants to try again', async () => {
  await newProject('asked');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  draw(rectangle('b'));
  fail('expired');
  await handleSaveProject();
  await handleSaveProject();
  expect([sync().syncStatus, sync().showUnknownErrorDialog]).toEqual(['sync_fail', true]);
  sync().showUnknownErrorDialog = false;
  await syncProject(false);
  expect([sync().syncStatus, sync().showUnknownErrorDialog]).toEqual(['sync_success', false]);
});

it('sends nothing more of a project that was deleted in My Space', async () => {
  await newProject('deleted');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  draw(rectangle('b'));
  await useCloudStorageActionStore().flush();
  await mySpaceDeleteCloudProject({ cloudProjectId: sync().cloudProjectId! });
  expect(await processQueue()).toBe('stopped');
  expect([useProjectStore().fileType, sync().showProjectDeleteDialog, told().length]).toEqual(['new', true, 1]);
});

it('names no picture of a project that is gone from My Space', async () => {
  await newProject('anew');
  draw(photo('p', 'd'));
  const pictureOf = () => (stored().at(-1) as any).canvasList[0].displays[0].base64 as string;
  fail('lost');
  await firstUploadProject('upload');
  const addresses = [pictureOf()];
  await firstUploadProject('upload');
  addresses.push(pictureOf());
  await mySpaceDeleteCloudProject({ cloudProjectId: sync().cloudProjectId! });
  online.cloud.projects.clear();
  await firstUploadProject('upload');
  expect(new Set([...addresses, pictureOf()]).size).toBe(3);
  expect((await openElsewhere()).canvas[0].displays[0].base64).toBe(picture('d'));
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
  expect((await openElsewhere()).canvas).toHaveLength(1);
  expect(stored()[0].canvasList).toHaveLength(2);
  expect(await processQueue()).toBe('done');
  expect(stored()[0].canvasList).toHaveLength(1);
  expect(deletes()).toBe(2);
});

it('draws a cover by itself only while nobody is at work, and sends it once', async () => {
  await newProject('cover');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  const saves = () => online.simulator.requests.filter(({ method }) => method === 'PUT').length;
  const start = performance.now();
  const now = vi.spyOn(performance, 'now').mockReturnValue(start);
  window.dispatchEvent(new Event('pointermove'));
  draw(rectangle('b'));
  await useCloudStorageActionStore().flush();
  await processQueue();
  const sent = saves();
  await processQueue();
  expect(saves()).toBe(sent);
  now.mockReturnValue(start + 5000);
  await processQueue();
  await processQueue();
  now.mockRestore();
  expect(saves()).toBe(sent + 1);
});

it.each([
  ['full', 90002, 'editor.v1_0.unable_to_upload', 4],
  ['expired', 20101, 'editor.v1_0.login_session_expired', 2],
] as const)('tells once what is wrong: %s', async (fault, code, text, requests) => {
  await newProject(fault);
  draw(rectangle('a'));
  await firstUploadProject('upload');
  draw(rectangle('b'));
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
  await useCloudStorageActionStore().flush();
  await open('reloaded', 'cache');
  await vi.waitFor(() => expect(useProjectStore().fileType).toBe('cloud'), BUSY);
  expect([sync().cloudProjectId, useProjectStore().projectName]).toEqual([cloudProjectId, 'Box']);
});

it('closes no project without a question that was deleted in My Space, though nobody has changed it', async () => {
  await newProject('made');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  const cloudProjectId = sync().cloudProjectId!;
  await open('looked-at', 'cloud', { cloudProjectId });
  await mySpaceDeleteCloudProject({ cloudProjectId });
  await reportProjectStatus();
  expect(messages.at(-1)).toMatchObject({ event: 'UpdateTabInfo', data: { isChanged: true } });
});

it('doesn’t offer a project after a crash that was deleted before it could be opened', async () => {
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
  online.simulator.faults.add({ family: 'cloud', name: 'slow', path, delay: 300, times: 1 });
  const sending = processQueue(true);
  await vi.waitFor(() => expect(online.simulator.requests.at(-1)?.path).toContain(path), BUSY);
  await mySpaceDeleteCloudProject({ cloudProjectId });
  await sending;
  await useCloudStorageActionStore().flush();
  expect([sync().syncStatus, await readCopyState('crossed')]).toEqual(['not_sync', 'unsaved']);
});

it('begins anew with the project that its tab shows by now, not with the one that it was opened for', async () => {
  await newProject('moved-on');
  draw(rectangle('a'));
  await firstUploadProject('upload');
  const url = sync().cloudProjectId!;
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
  await openEditor('owned', false);
  addFeature(cloud);
  online.signIn(online.ben);
  await useProjectStorage().handleUpdateUserInfo();
  await useProjectStore().projectRender({ type: 'cache', projectId: 'owned', openedFile: { name: '', path: '' } });
  await vi.waitFor(() => expect(useProjectStore().fileType).toBe('cloud'), BUSY);
  expect(sync().cloudUserId).toBe(online.ann.uid);
});
