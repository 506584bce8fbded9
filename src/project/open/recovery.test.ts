// @vitest-environment happy-dom
import { files, host, messages } from '../testing/fake-host';
import '../testing/database';
import { beforeEach, expect, it, vi } from 'vitest';
import { WorkerManager } from '@/canvas/q-canvas/worker-manager';
import { delay } from '@/platform/async';
import { fs } from '@/platform/bridge';
import { useMessageStore } from '@/platform/message-store';
import { IndexedDBWrapper } from '@/platform/shared-database';
import { useCanvasStorage } from '@/recovery/canvas-storage';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { CacheProjectManager } from '@/recovery/copy-folders';
import { copyFailure } from '@/recovery/copy-health';
import { readCopyState } from '@/recovery/unsaved-mark';
import { QCanvasManager } from '../canvases/registry';
import { isProjectChanged } from '../document/live-document';
import { useOperationStore } from '../history/operation-store';
import { keepWork, keepWorkOnLeaving } from '../keep-work';
import { useEditorStore } from '../stores/editor-store';
import { useProjectStore } from '../stores/project-store';
import { openEditor, rectangle } from '../testing/open-editor';
import { setupPageLoaded } from './open-tab-project';
import { FILE, beginAfresh, draw, open, openRecorded, placesOf } from '../testing/project-file';

beforeEach(beginAfresh);

it('finds unsaved work by itself, and the file once that has everything', async () => {
  const tab = { id: 'left', name: 'Plan', type: 'new' };
  host.answer = event => ({ GetTabInfo: tab, saveDialog: FILE })[event];
  const loadPage = async () => {
    await openEditor('left', false);
    await setupPageLoaded();
    return placesOf();
  };
  expect(await loadPage()).toEqual([]);
  expect(await readCopyState('left')).toBe('saved');
  draw(rectangle('a'));
  QCanvasManager.canvas!.getElementById('a')!.x = 77;
  await keepWork();
  expect(await loadPage()).toEqual([{ id: 'a', x: 77, y: 10 }]);
  expect(await readCopyState('left')).toBe('unsaved');

  await useProjectStore().projectSave(true);
  expect(await readCopyState('left')).toBe('saved');
  Object.assign(tab, { type: 'local', url: FILE });
  // What the canvas reports about the save is over.
  await delay(500);
  expect(await loadPage()).toHaveLength(1);
  expect(useProjectStore().projectName).toBe('plan');
  // A file that was only looked at isn't offered after a crash.
  await useCloudStorageActionStore().flush();
  expect(await readCopyState('left')).toBe('saved');
  // Somebody has deleted it meanwhile, or its drive was taken away.
  files.delete(FILE);
  expect(await loadPage()).toHaveLength(1);
  expect(isProjectChanged()).toBe(true);
});

it('shows what somebody else has saved, though a change was made here and taken back', async () => {
  const tab = { id: 'refreshed', name: 'Plan', type: 'local', url: FILE };
  host.answer = event => ({ GetTabInfo: tab, saveDialog: FILE })[event];
  const save = async (...ids: string[]) => {
    await openEditor();
    draw(...ids.map(id => rectangle(id)));
    await useProjectStore().projectSave(true);
  };
  const loadPage = async () => {
    await openEditor('refreshed', false);
    await setupPageLoaded();
    return placesOf().length;
  };
  await save('a');
  expect(await loadPage()).toBe(1);
  draw(rectangle('b'));
  await vi.waitFor(async () => expect(await readCopyState('refreshed')).toBe('unsaved'), 5000);
  QCanvasManager.canvas!.removeElements(['b']);
  await delay(500);
  await keepWork();
  await save('a', 'b', 'c');
  expect(await loadPage()).toBe(3);
});

it('has all that was done while the disk was full, as soon as there is room', async () => {
  const { run } = IndexedDBWrapper.prototype;
  const disk = vi.spyOn(IndexedDBWrapper.prototype, 'run');
  disk.mockImplementation(async function (this: IndexedDBWrapper, operations) {
    if (operations.some(({ do: step }) => step === 'put')) throw new DOMException('No room.', 'QuotaExceededError');
    return run.call(this, operations);
  });
  const folder = vi.spyOn(fs, 'ensureDir').mockRejectedValue(Object.assign(new Error('No room.'), { code: 'ENOSPC' }));
  await openRecorded('full');
  draw(rectangle('a'));
  await keepWork().catch(() => {});
  expect(copyFailure.value).toMatchObject({ name: 'QuotaExceededError' });
  expect(await readCopyState('full')).toBe('unsaved');
  disk.mockRestore();
  folder.mockRestore();
  await vi.waitFor(() => expect(copyFailure.value).toBeUndefined(), 10_000);
  // By its folder the next start finds it.
  expect(await CacheProjectManager.fetchProjectCachePaths()).toEqual(['/data/temp_project/full']);
  await open('cache', 'full');
  expect(placesOf()).toHaveLength(1);
});

it('has what was done just before its user turned to the system and ended the session', async () => {
  await openRecorded('left-alone');
  const { run } = IndexedDBWrapper.prototype;
  const disk = vi.spyOn(IndexedDBWrapper.prototype, 'run');
  disk.mockImplementation(async function (this: IndexedDBWrapper, operations) {
    await delay(300);
    return run.call(this, operations);
  });
  draw(rectangle('a'));
  await useCloudStorageActionStore().flush();
  disk.mockRestore();
  // After a write that took so long, the next one comes later.
  draw(rectangle('b'));
  await keepWorkOnLeaving();
  await open('cache', 'left-alone');
  expect(placesOf()).toHaveLength(2);
});

it.each(['VECTOR_EDITOR', 'COMPOUND_PATH_EDIT'])('has a path that was being edited: %s', async mode => {
  await openRecorded('edited');
  draw(rectangle('a', { type: 'PATH', dPath: 'M10 10H30V20H10ZM40 10H50V20Z' }), rectangle('b', { x: 80 }));
  const canvas = QCanvasManager.canvas!;
  canvas.updateSubEditMode(mode, { display: 'a', target: 'a' });
  const { flush } = useCloudStorageActionStore();
  await flush();
  const { curPlugin: plugin } = canvas.modeManager.curSubEditMode!;
  if (mode === 'VECTOR_EDITOR') {
    plugin.vectorOperator.select([[...plugin.path.nodes()][0].value.id]);
    plugin.translateSelected({ x: -8, y: 0 });
  } else {
    canvas.selected = [plugin.paths[0]];
    canvas.translateSelected({ x: -8, y: 0 });
  }
  await flush();
  await open('cache', 'edited');
  expect(placesOf()).toEqual([
    { id: 'b', x: 80, y: 10 },
    { id: 'a', x: 2, y: 10 },
  ]);
});

it('has a picture whose mask was being moved', async () => {
  await openRecorded('masked');
  draw(rectangle('p', { type: 'BITMAP', base64: 'data:image/png;base64,QUJD' }), rectangle('m', { x: 15 }));
  const canvas = QCanvasManager.canvas!;
  canvas.selectAll();
  canvas.selectedBuildAndStartEditMaskAction();
  await useCloudStorageActionStore().flush();
  await open('cache', 'masked');
  const displays = QCanvasManager.canvas!.exportCanvasProjectJSON().displays;
  expect(displays).toMatchObject([{ id: 'p', x: 10, mask: { id: 'm', x: 5 } }]);
});

it('brings back the last edit, large paths included, and keeps the copy until it is saved', async () => {
  await openRecorded('crashed');
  const path = `M0 0${Array.from({ length: 3000 }, (_, i) => `L${i % 100} ${i % 70}`).join('')}`;
  draw(rectangle('a', { x: 44 }), { ...rectangle('p'), type: 'PATH', dPath: path });
  const places = placesOf();
  await useCloudStorageActionStore().flush();
  expect([...files.keys()]).toContain('/data/temp_project/crashed/p.akvx');

  await open('cache', 'crashed');
  expect(placesOf()).toEqual(places);
  expect(QCanvasManager.canvas!.getElementById('p')!.toJSON().dPath!.length).toBeGreaterThan(15_000);
  expect(useProjectStore().projectName).toBe('Plan_recovered');
  // The file that it came from opens beside it.
  expect(messages).toContainEqual(
    expect.objectContaining({ event: 'UpdateTabInfo', data: { id: 'crashed', url: '' } }),
  );
  expect(isProjectChanged()).toBe(true);

  expect(await useProjectStore().projectSave(true)).toBe(true);
  expect(isProjectChanged()).toBe(false);
  await useProjectStore().closeWinSaveConfirmNo();
  expect([...files.keys()].filter(name => name.includes('temp_project'))).toEqual([]);
  expect(messages.at(-1)).toMatchObject({ event: 'CloseTab', data: { id: 'crashed' } });
});

it('has a canvas again whose deletion was undone, though another one is shown', async () => {
  const editor = await openEditor('undone');
  const shown = editor.currentId;
  const { id } = await editor.editorAddCanvas();
  draw(rectangle('kept'));
  editor.actionChangeCanvas(shown);
  await editor.editorRemoveCanvas({ id });
  expect(await useCanvasStorage().handleGetCanvasData([id])).toBeNull();
  await useOperationStore().undo();
  expect(editor.currentId).toBe(shown);
  expect(await useCanvasStorage().handleGetCanvasData([id])).toMatchObject([{ id, displays: [{ id: 'kept' }] }]);
});

it('brings canvases back under their new titles, and a project whatever it was called', async () => {
  const editor = await openRecorded('named', `${'n'.repeat(240)}_recovered`);
  draw(rectangle('a'));
  await useCloudStorageActionStore().flush();
  await editor.editorRenameCanvas({ id: editor.currentId, name: 'Front' });
  await open('cache', 'named');
  expect(useEditorStore().canvasName).toBe('Front');
  expect(useProjectStore().projectName).toMatch(/^n+_recovered$/);
});

it('has the last edit also when the worker that merges changes has failed', async () => {
  const editor = await openRecorded('unmerged');
  const fetchCloudSyncUpdateInfo = () => Promise.reject(new Error('broken'));
  WorkerManager.provide({ actionSyncCloud: () => ({ appendTask: () => {}, fetchCloudSyncUpdateInfo }) });
  draw(rectangle('last'));
  const rows = () => useCanvasStorage().handleGetCanvasData([editor.currentId]);
  await vi.waitFor(async () => expect(await rows()).toMatchObject([{ displays: [{ id: 'last' }] }]), 5000);
});

it('says that the records can’t be read now, and keeps the folder', async () => {
  await openRecorded('unread');
  files.set('/data/temp_project/unread/p.akvx', '{}');
  host.answer = event => ({ GetTabInfo: { id: 'unread', name: 'Plan', type: 'cache' } })[event];
  const broken = vi.spyOn(IndexedDBWrapper.prototype, 'getMultipleData').mockRejectedValue(new Error('broken'));
  await openEditor('unread', false);
  await setupPageLoaded();
  broken.mockRestore();
  const said = Object.values(useMessageStore().list).map(({ contentI18nKey }) => contentI18nKey);
  expect(said).toContain('component.message.loading_cache_fail');
  expect([...files.keys()]).toEqual(['/data/temp_project/unread/p.akvx']);
  await open('cache', 'unread');
  expect(useProjectStore().isProjectFileError).toBe(false);
});

it('says that there is nothing when no record is left', async () => {
  files.set('/data/temp_project/gone/.folder', '');
  await open('cache', 'gone');
  expect(useProjectStore().isProjectFileError).toBe(true);
  expect(files.size).toBe(0);
});
