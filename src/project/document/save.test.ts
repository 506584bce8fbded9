// @vitest-environment happy-dom
import { files, host, messages } from '../testing/fake-host';
import '../testing/database';
import { beforeEach, expect, it, vi } from 'vitest';
import { delay } from '@/platform/async';
import { fs } from '@/platform/bridge';
import { stringifyObject } from '@/platform/files/map-json';
import { useMessageStore } from '@/platform/message-store';
import { CHANGED_MEANWHILE } from '@/protocol/file-requests';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { QCanvasManager } from '../canvases/registry';
import { useOperationStore } from '../history/operation-store';
import { useEditorStore } from '../stores/editor-store';
import { useProjectStore } from '../stores/project-store';
import { openEditor, rectangle } from '../testing/open-editor';
import { isProjectChanged, reportProjectStatus } from './live-document';
import { tellNewerVersion } from './newer-version';
import { waitsForDisk } from './saving';
import {
  FILE,
  beginAfresh,
  draw,
  open,
  openFileRecorded,
  openRecorded,
  placesOf,
  readFile,
} from '../testing/project-file';

beforeEach(beginAfresh);

it('gives back what was drawn, and then counts as unchanged', async () => {
  await openEditor();
  expect(isProjectChanged()).toBe(false);
  draw(rectangle('a', { x: 30 }), rectangle('b', { y: 50 }));
  expect(isProjectChanged()).toBe(true);
  const places = placesOf();
  expect(await useProjectStore().projectSave()).toBe(true);
  expect(isProjectChanged()).toBe(false);
  expect(useProjectStore().projectName).toBe('plan');

  await open();
  expect(placesOf()).toEqual(places);
  expect(isProjectChanged()).toBe(false);
  QCanvasManager.canvas!.getElementById('a')!.x += 0.001;
  expect(isProjectChanged()).toBe(true);
});

/** The file holds what only other programs and machines know. */
async function saveWithOthers() {
  await openEditor();
  draw(rectangle('a'));
  await useProjectStore().projectSave();
  const stored = readFile();
  const parameters = new Map([
    [stored.canvas[0].id, { mode: 'LASER_PLANE', data: {}, displays: new Map([['a', { power: 7 }]]) }],
  ]);
  const device = { id: 'F1', power: 10, data: parameters, materialList: [{ id: 3 }], materialTypeList: [], lens: 2 };
  const batchData = { varList: [1], importData: {} };
  const canvas = [{ ...stored.canvas[0], batchData }];
  // A number comes before all other members, whatever the order in which they are written.
  const others = { extId: 'F1', extName: 'One', device, created: 5, later: { kept: true }, 7: { canvas: [] } };
  files.set(FILE, stringifyObject({ ...stored, ...others, canvas }));
  return { ...others, canvas: [{ batchData }] };
}

it('keeps what it has no store for: machine, parameters, tables and unknown members', async () => {
  const others = await saveWithOthers();
  await open();
  draw(rectangle('b'));
  expect(await useProjectStore().projectSave()).toBe(true);
  expect(readFile()).toMatchObject(others);
});

it('keeps these over a crash, too', async () => {
  const others = await saveWithOthers();
  await openFileRecorded('lost');
  await useCloudStorageActionStore().flush();
  files.delete(FILE);
  await open('cache', 'lost');
  expect(await useProjectStore().projectSave(true)).toBe(true);
  expect(readFile()).toMatchObject(others);
});

it('leaves out what was undone a moment before', async () => {
  const { currentId: id } = await openEditor();
  draw(rectangle('a'));
  const shape = QCanvasManager.canvas!.getElementById('a')!;
  const of = { opeName: 'Move', sourceType: 'canvas', actionType: 'move', canvasInfo: { id }, objectInfoList: [] };
  const steps = { undo: () => (shape.x = 10), redo: () => (shape.x = 50), prepare: () => delay(100) };
  steps.redo();
  useOperationStore().push({ ...of, ...steps } as never);
  void useOperationStore().undo();
  expect(await useProjectStore().projectSave()).toBe(true);
  expect(readFile().canvas[0].displays).toMatchObject([{ x: 10 }]);
});

it('counts it as a change when one element leaves its group', async () => {
  const editor = await openEditor();
  draw(rectangle('a'), rectangle('b'), rectangle('c'));
  editor.editorSelectAll();
  editor.createGroup();
  await useProjectStore().projectSave();
  await open();
  expect(isProjectChanged()).toBe(false);
  useEditorStore().selectSpecDisplays(['a']);
  useEditorStore().breakGroup();
  expect(isProjectChanged()).toBe(true);
});

it('doesn’t take a user who chooses another place for a silent disk', async () => {
  await openEditor();
  await useProjectStore().projectSave();
  // Somebody has deleted it: the system asks where the project shall lie now.
  files.delete(FILE);
  let answer!: () => void;
  host.beforeWrite = path => path === FILE && new Promise<void>(done => (answer = done));
  const saving = useProjectStore().projectSave();
  await vi.waitUntil(() => answer);
  await delay(20);
  const waited = waitsForDisk();
  answer();
  expect([await saving, waited]).toEqual([true, 0]);
});

it('tells a full disk from a saved project', async () => {
  await openEditor();
  draw(rectangle('a'));
  host.beforeWrite = () => {
    throw new Error('ENOSPC');
  };
  expect(await useProjectStore().projectSave()).toBe(false);
  expect(isProjectChanged()).toBe(true);
  host.beforeWrite = () => undefined;
  host.answer = () => undefined;
  expect(await useProjectStore().projectSave()).toBe(false);
  expect(files.has(FILE)).toBe(false);
});

it('saves to another disk when only that of the application is full', async () => {
  await openEditor();
  await useProjectStore().projectSave();
  draw(rectangle('p', { type: 'BITMAP', base64: `data:image/png;base64,${'QUJD'.repeat(200_000)}` }));
  host.beforeWrite = path => {
    if (path.startsWith('/data')) throw new Error('ENOSPC');
  };
  expect(await useProjectStore().projectSave()).toBe(true);
  expect(readFile().canvas[0].displays).toHaveLength(1);
});

/** A project from a file, with something new in it. */
async function openAndDraw(): Promise<void> {
  await openEditor();
  draw(rectangle('a'));
  await useProjectStore().projectSave();
  await open();
  draw(rectangle('b'));
}
function writeAsSomebodyElse(file = FILE): void {
  files.set(file, 'of somebody else');
  host.changedAt++;
}
const isAsked = () => vi.waitUntil(() => useProjectStore().confirmComp.show);
async function saveAnswering(answer: 'yes' | 'no' | 'cancel'): Promise<unknown> {
  const saving = useProjectStore().projectSave();
  await isAsked();
  useProjectStore().confirmComp.confirm?.[answer]?.();
  return saving;
}

it('asks before it replaces what came from elsewhere', async () => {
  await openAndDraw();
  writeAsSomebodyElse();
  expect(await saveAnswering('cancel')).toBe(false);
  host.answer = event => (event === 'saveDialog' ? '/home/other.kvx' : undefined);
  expect(await saveAnswering('yes')).toBe(true);
  expect(files.get(FILE)).toBe('of somebody else');
  expect(readFile('/home/other.kvx').canvas[0].displays).toHaveLength(2);
  writeAsSomebodyElse('/home/other.kvx');
  expect(await saveAnswering('no')).toBe(true);
  expect(readFile('/home/other.kvx').canvas[0].displays).toHaveLength(2);
});

it('doesn’t ask about a file that was copied back, or written by this page', async () => {
  await openAndDraw();
  host.changedAt++;
  expect(await useProjectStore().projectSave()).toBe(true);
  expect(await useProjectStore().projectSave()).toBe(true);
});

it('leaves the file of another computer that is quicker', async () => {
  await openAndDraw();
  host.beforeWrite = file => {
    if (file !== FILE) return;
    host.beforeWrite = () => undefined;
    writeAsSomebodyElse();
    throw Object.assign(new Error('changed'), { code: CHANGED_MEANWHILE });
  };
  expect(await saveAnswering('cancel')).toBe(false);
  expect(files.get(FILE)).toBe('of somebody else');
});

it('tells that the file has got a newer version from somebody else', async () => {
  await openAndDraw();
  await useProjectStore().projectSave();
  const told = () => Object.values(useMessageStore().list).map(({ render }) => render?.textI18nKey);
  host.changedAt++;
  await tellNewerVersion();
  expect(told()).not.toContain('editor.v1_0.file_not_latest');
  writeAsSomebodyElse();
  await tellNewerVersion();
  expect(told()).toContain('editor.v1_0.file_not_latest');
});

it('can be saved again when its question has gone without an answer', async () => {
  await openAndDraw();
  const project = useProjectStore();
  writeAsSomebodyElse();
  const first = project.projectSave();
  await isAsked();
  // The tab was to be closed, and stays.
  await project.closeWinSaveConfirmClose();
  expect(await first).toBe(false);
  const second = project.projectSave();
  await isAsked();
  const next = project.projectSaveConfirm();
  expect([await second, project.confirmComp.content]).toEqual([false, 'component.modal.confirm_save']);
  project.confirmComp.confirm?.no?.();
  expect([await next, project.confirmComp.show]).toEqual(['no', false]);
});

it('saves in another place while a drive doesn’t answer, and stays there', async () => {
  await openEditor();
  await useProjectStore().projectSave();
  draw(rectangle('a'));
  let wake!: () => void;
  host.beforeWrite = path => path === FILE && new Promise<void>(done => (wake = done));
  const first = useProjectStore().projectSave();
  expect(await useProjectStore().projectSave(true)).toBeUndefined();
  await delay(1500);
  expect(await useProjectStore().projectSave()).toBeUndefined();
  host.answer = event => (event === 'saveDialog' ? '/home/other.kvx' : undefined);
  expect(await useProjectStore().projectSave(true)).toBe(true);
  wake();
  await first;
  expect(useProjectStore()).toMatchObject({ path: '/home/other.kvx', status: 'saved' });
  expect(isProjectChanged()).toBe(false);
});

it('doesn’t count an edit as saved that was made while the file was written', async () => {
  await openEditor();
  draw(rectangle('a'));
  host.beforeWrite = path => {
    if (path === FILE) draw(rectangle('late'));
  };
  expect(await useProjectStore().projectSave()).toBe(true);
  expect(readFile().canvas[0].displays).toHaveLength(1);
  expect(isProjectChanged()).toBe(true);
});

it('tells the tab bar of an edit that is made while the copy gets its mark', async () => {
  await openEditor();
  draw(rectangle('a'));
  const marking = vi.spyOn(useCloudStorageActionStore(), 'noteSaved').mockImplementation(async () => {
    draw(rectangle('late'));
  });
  await useProjectStore().projectSave();
  expect(marking).toHaveBeenCalled();
  // It hears of changes once a second.
  await delay(1100);
  const told = messages.filter(({ event, data }) => event === 'UpdateTabInfo' && 'isChanged' in data);
  expect(told.at(-1)!.data.isChanged).toBe(true);
});

it('has a canvas that was added while the cover was drawn', async () => {
  const editor = await openEditor();
  draw(rectangle('a'));
  vi.spyOn(QCanvasManager.canvas!, 'getDisplayLayerShot').mockImplementation(async () => {
    await editor.editorAddCanvas();
    draw(rectangle('b'));
    return null as never;
  });
  expect(await useProjectStore().projectSave()).toBe(true);
  expect(readFile().canvas.map(({ displays }) => displays.map(({ id }) => id))).toEqual([['a'], ['b']]);
  expect(isProjectChanged()).toBe(false);
});

it('takes large pictures from the recovery folder, unless they have changed there', async () => {
  await openRecorded('pictures');
  const base64 = `data:image/png;base64,${'QUJD'.repeat(400_000)}`;
  draw(rectangle('a'), rectangle('p', { type: 'BITMAP', base64 }), rectangle('b', { x: 70 }));
  const picture = () => readFile().canvas[0].displays.find(({ id }) => id === 'p')!.base64;
  const places = placesOf();
  expect(await useProjectStore().projectSave()).toBe(true);
  expect(host.appended).toEqual(['temp_project/pictures/p.akvx']);
  expect(picture()).toBe(base64);
  expect(readFile().canvas[0].displays.map(({ id, x, y }) => ({ id, x, y }))).toEqual(places);

  files.set('/data/temp_project/pictures/p.akvx', '{"base64":"cut off');
  expect(await useProjectStore().projectSave()).toBe(true);
  expect(picture()).toBe(base64);
  expect([...files.keys()].filter(name => name.includes('/temp/'))).toEqual([]);
});

it('leaves nothing behind when a drive keeps silent', async () => {
  await openRecorded('silent');
  draw(rectangle('p', { type: 'BITMAP', base64: `data:image/png;base64,${'QUJD'.repeat(200_000)}` }));
  await useProjectStore().projectSave();
  const stat = vi.spyOn(fs, 'stat').mockRejectedValue(Object.assign(new Error('silent'), { code: 'ETIMEDOUT' }));
  expect(await useProjectStore().projectSave()).toBe(false);
  stat.mockRestore();
  expect([...files.keys()].filter(name => name.includes('/temp/'))).toEqual([]);
});

it('leaves pictures in the recovery copy that are changed while a file is written', async () => {
  await openRecorded('changed');
  const picture = (letter: string) => `data:image/png;base64,${letter.repeat(100_000)}`;
  const drawPictures = (letter: string) =>
    draw(...['p', 'q'].map(id => rectangle(id, { type: 'BITMAP', base64: picture(letter) })));
  const letters = () => QCanvasManager.canvas!.exportCanvasProjectJSON().displays.map(({ base64 }) => base64.at(-1));
  drawPictures('A');
  await useCloudStorageActionStore().flush();
  let isChanged = false;
  host.beforeWrite = async path => {
    if (isChanged || !path.includes('/temp/')) return;
    isChanged = true;
    QCanvasManager.canvas!.removeElements(QCanvasManager.canvas!.getInteractiveElements());
    drawPictures('B');
    await useCloudStorageActionStore().flush();
  };
  expect(await useProjectStore().projectSave()).toBe(true);
  expect(readFile().canvas[0].displays.map(({ base64 }) => base64.at(-1))).toEqual(['A', 'A']);
  await open('cache', 'changed');
  expect(letters()).toEqual(['B', 'B']);
});

it('tells the tab bar of an edit made just before closing', async () => {
  await openEditor();
  await useProjectStore().projectSave();
  draw(rectangle('last'));
  await reportProjectStatus();
  expect(messages.at(-1)).toMatchObject({ event: 'UpdateTabInfo', data: { isChanged: true } });
  await useProjectStore().projectSave();
  await reportProjectStatus();
  expect(messages.at(-1)).toMatchObject({ data: { isChanged: false } });
  // Somebody has deleted the file: this project is all that is left of it.
  files.delete(FILE);
  await reportProjectStatus();
  expect(messages.at(-1)).toMatchObject({ data: { isChanged: true } });
  // Its stick has been pulled out, with the file on it.
  const stat = vi.spyOn(fs, 'stat').mockRejectedValue(new Error('ENOENT'));
  await reportProjectStatus();
  expect(messages.at(-1)).toMatchObject({ data: { isChanged: false } });
  stat.mockRestore();
});
