// @vitest-environment happy-dom
import { files, host, messages } from '../testing/fake-host';
import '../testing/database';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { QCanvasManager } from '../canvases/registry';
import { DIContainer, SKIA_BOOL_WORKER } from '@/canvas/model/services';
import { WorkerManager } from '@/canvas/q-canvas/worker-manager';
import { useCanvasStorage } from '@/recovery/canvas-storage';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { CacheProjectManager } from '@/recovery/copy-folders';
import { copyFailure } from '@/recovery/copy-health';
import { useProjectStorage } from '@/recovery/project-storage';
import { delay } from '@/platform/async';
import { fs } from '@/platform/bridge';
import { parseObject, stringifyObject } from '@/platform/files/map-json';
import { useMessageStore } from '@/platform/message-store';
import { RecentProjectsManager } from '@/platform/recent-projects';
import { IndexedDBWrapper } from '@/platform/shared-database';
import { CHANGED_MEANWHILE } from '@/protocol/file-requests';
import { tellNewerVersion } from '../document/newer-version';
import type { ProjectDocument } from '../document/project-document';
import { useOperationStore } from '../history/operation-store';
import { readCopyState } from '@/recovery/unsaved-mark';
import { neighbours } from '../neighbours';
import { keepWork, keepWorkOnLeaving } from '../keep-work';
import { setupPageLoaded } from '../open/open-tab-project';
import { openEditor, rectangle } from '../testing/open-editor';
import { useEditorStore } from './editor-store';
import { useFontStore } from './font-store';
import { useProjectStore } from './project-store';
import { isProjectChanged, reportProjectStatus } from '../document/live-document';

/**
 * The fake save dialog answers with this path by default, so a first save and a later `open` meet
 * in the same file.
 */
const FILE = '/home/plan.kvx';
/**
 * The fake disk holds text or bytes, depending on how the file was written, so bytes are decoded
 * before parsing.
 */
const readFile = (name = FILE) => {
  const content = files.get(name)!;
  return parseObject<ProjectDocument>(typeof content === 'string' ? content : new TextDecoder().decode(content));
};
/**
 * Opens in a new editor under another project id, so what is found afterwards comes from the file
 * or the recovery copy and not from the canvas drawn on before. With `false`, setting up the
 * canvases is left to `projectRender`.
 */
const open = async (type: 'local' | 'cache' = 'local', projectId = 'second') => {
  await openEditor(projectId, false);
  const openedFile = { name: 'plan.kvx', path: FILE, file: FILE };
  await useProjectStore().projectRender({ type, projectId, openedFile });
};
/**
 * Keeps the given ids, because the tests look elements up by them and compare them after loading.
 */
const draw = (...records: ReturnType<typeof rectangle>[]) =>
  QCanvasManager.canvas!.importDisplayJSON(records, { createNewID: false });
const placesOf = () => QCanvasManager.canvas!.exportCanvasProjectJSON().displays.map(({ id, x, y }) => ({ id, x, y }));

// Disk, messages and host are shared by all tests. The message array is emptied in place, as the
// fake host holds the same one. By default writes succeed and only the save dialog gets an answer.
beforeEach(() => {
  files.clear();
  messages.length = 0;
  host.beforeWrite = () => undefined;
  host.answer = event => (event === 'saveDialog' ? FILE : undefined);
});

describe('saving and opening', () => {
  // Follows the change mark through a whole round: unchanged when empty, changed by drawing,
  // unchanged after saving and after opening.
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
    // Even a thousandth of a unit counts, so the comparison must not round positions.
    QCanvasManager.canvas!.getElementById('a')!.x += 0.001;
    expect(isProjectChanged()).toBe(true);
  });

  // The file is first enriched with members the editor doesn't use, then goes two ways: opened,
  // edited and saved; and opened, kept as a recovery copy and saved from there.
  it('keeps what it has no store for, also over a crash: machine, parameters, tables and unknown members', async () => {
    await openEditor();
    draw(rectangle('a'));
    await useProjectStore().projectSave();
    const stored = readFile();
    // Nested maps, keyed by canvas and then by element, must come back as maps; the real id of the
    // stored canvas is needed for the outer key.
    const parameters = new Map([
      [stored.canvas[0].id, { mode: 'LASER_PLANE', data: {}, displays: new Map([['a', { power: 7 }]]) }],
    ]);
    const device = { id: 'F1', power: 10, data: parameters, materialList: [{ id: 3 }], materialTypeList: [], lens: 2 };
    const batchData = { varList: [1], importData: {} };
    const canvas = [{ ...stored.canvas[0], batchData }];
    // A number comes before all other members, whatever the order in which they are written.
    const others = { extId: 'F1', extName: 'One', device, created: 5, later: { kept: true }, 7: { canvas: [] } };
    files.set(FILE, stringifyObject({ ...stored, ...others, canvas }));

    await open();
    draw(rectangle('b'));
    expect(await useProjectStore().projectSave()).toBe(true);
    expect(readFile()).toMatchObject(others);
    expect(readFile().canvas[0]).toMatchObject({ batchData });

    await openEditor('lost', false);
    await useProjectStorage().handleCreateProject({ id: 'lost', name: 'plan' });
    await useProjectStore().projectRender({
      type: 'local',
      projectId: 'lost',
      openedFile: { name: 'plan.kvx', path: FILE, file: FILE },
    });
    // Brings the recovery copy up to date before the file goes. After the deletion the members can
    // only come from that copy.
    await useCloudStorageActionStore().flush();
    files.delete(FILE);
    await open('cache', 'lost');
    // With `true` the save asks for a place, which the fake dialog answers with the same path.
    expect(await useProjectStore().projectSave(true)).toBe(true);
    expect(readFile()).toMatchObject(others);
    expect(readFile().canvas[0]).toMatchObject({ batchData });
  });

  it('leaves out what was undone a moment before', async () => {
    const { currentId: id } = await openEditor();
    draw(rectangle('a'));
    const shape = QCanvasManager.canvas!.getElementById('a')!;
    const of = { opeName: 'Move', sourceType: 'canvas', actionType: 'move', canvasInfo: { id }, objectInfoList: [] };
    // `prepare` keeps the undo busy for 100 ms before the shape moves back from 50 to 10.
    const steps = { undo: () => (shape.x = 10), redo: () => (shape.x = 50), prepare: () => delay(100) };
    steps.redo();
    useOperationStore().push({ ...of, ...steps } as never);
    // Deliberately not awaited: the save starts while the undo is still preparing, and the
    // expected 10 shows that it waits for it. Saving at once would write 50.
    void useOperationStore().undo();
    expect(await useProjectStore().projectSave()).toBe(true);
    expect(readFile().canvas[0].displays).toMatchObject([{ x: 10 }]);
  });

  it('gives a project without canvases one to draw on', async () => {
    await openEditor();
    await useProjectStore().projectSave();
    // An empty list of canvases is valid to open; drawing and saving afterwards must find exactly
    // one canvas.
    files.set(FILE, stringifyObject({ ...readFile(), canvas: [] }));
    await open();
    draw(rectangle('a'));
    expect(await useProjectStore().projectSave()).toBe(true);
    expect(readFile().canvas.map(({ displays }) => displays.length)).toEqual([1]);
  });

  // No element moves here, only the membership of 'a' differs, so the comparison must take groups
  // into account as well as positions.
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

  // Two ways for a save to come to nothing: a write that fails, and a dialog closed without a
  // path. Both give false, and the failed write leaves the project marked as changed.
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
    // 800,000 characters of picture data, so the save has something large to handle.
    draw(rectangle('p', { type: 'BITMAP', base64: `data:image/png;base64,${'QUJD'.repeat(200_000)}` }));
    host.beforeWrite = path => {
      // Only the application's own folder is full. The target under /home can still be written, so
      // the save must manage without its help.
      if (path.startsWith('/data')) throw new Error('ENOSPC');
    };
    expect(await useProjectStore().projectSave()).toBe(true);
    expect(readFile().canvas[0].displays).toHaveLength(1);
  });

  it('asks before it replaces what came from elsewhere, and about nothing else', async () => {
    await openEditor();
    draw(rectangle('a'));
    const { projectSave } = useProjectStore();
    await projectSave();
    await open();
    // Starts the save without awaiting it, because it stays pending until its question is
    // answered. Called without an answer, it expects that no question comes; if one did, the save
    // would hang and the test time out.
    const save = async (answer?: 'yes' | 'no' | 'cancel') => {
      const saving = projectSave();
      if (answer) await vi.waitUntil(() => useProjectStore().confirmComp.show);
      useProjectStore().confirmComp.confirm?.[answer!]?.();
      return saving;
    };
    draw(rectangle('b'));
    // Copied back, or written by this page.
    host.changedAt = 1;
    // The first save meets a changed time with the same content, the second one a file that this
    // page has just written. Neither may ask.
    expect([await save(), await save()]).toEqual([true, true]);
    const told = () => Object.values(useMessageStore().list).map(({ render }) => render?.textI18nKey);
    await tellNewerVersion();
    expect(told()).not.toContain('editor.v1_0.file_not_latest');
    // Now the content differs as well as the time, and this is what brings the notice.
    files.set(FILE, 'of somebody else');
    host.changedAt = 2;
    await tellNewerVersion();
    expect(told()).toContain('editor.v1_0.file_not_latest');
    // The three answers do different things: 'cancel' writes nothing, 'yes' saves to another place
    // and leaves the foreign file alone, and 'no' replaces what is there.
    expect(await save('cancel')).toBe(false);
    host.answer = event => (event === 'saveDialog' ? '/home/other.kvx' : undefined);
    expect(await save('yes')).toBe(true);
    expect(files.get(FILE)).toBe('of somebody else');
    expect(readFile('/home/other.kvx').canvas[0].displays).toHaveLength(2);
    // The project now lives in the other file, so it is this one that is checked and then
    // replaced.
    files.set('/home/other.kvx', 'of somebody else, too');
    expect(await save('no')).toBe(true);
    expect(readFile('/home/other.kvx').canvas[0].displays).toHaveLength(2);

    // Another computer is quicker.
    host.beforeWrite = file => {
      if (file !== '/home/other.kvx') return;
      host.beforeWrite = () => undefined;
      files.set(file, 'of somebody quicker');
      throw Object.assign(new Error('changed'), { code: CHANGED_MEANWHILE });
    };
    expect(await save('cancel')).toBe(false);
    // After cancelling, the foreign content must still be there.
    expect(files.get('/home/other.kvx')).toBe('of somebody quicker');
  });

  it('can be saved again when its question has gone without an answer', async () => {
    await openEditor();
    await useProjectStore().projectSave();
    await open();
    const project = useProjectStore();
    draw(rectangle('a'));
    // Raises the time of change on each call, so that every round looks like a new foreign edit
    // and brings the question up again.
    const saveUntilAsked = async () => {
      files.set(FILE, 'of somebody else');
      host.changedAt = (host.changedAt ?? 0) + 1;
      const saving = project.projectSave();
      await vi.waitUntil(() => project.confirmComp.show);
      return saving;
    };
    // Held as a promise: it can settle only when the question is answered or withdrawn.
    const first = saveUntilAsked();
    await vi.waitUntil(() => project.confirmComp.show);
    // The tab was to be closed, and stays.
    await project.closeWinSaveConfirmClose();
    // Withdrawing the question has to settle the waiting save with false. A promise left open
    // would block later saves.
    expect(await first).toBe(false);
    const second = saveUntilAsked();
    await vi.waitUntil(() => project.confirmComp.show);
    // A second question takes the place of the first. The save that asked the first one ends with
    // false, and the dialog shows the new text.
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
    // Holds the write to this one path until `wake` is called; for other paths the hook returns
    // false and the write goes on.
    host.beforeWrite = path => path === FILE && new Promise<void>(done => (wake = done));
    const first = useProjectStore().projectSave();
    // `undefined` means that the save was not carried out because another one is running, which is
    // neither success (true) nor failure (false).
    expect(await useProjectStore().projectSave(true)).toBeUndefined();
    await delay(1500);
    // After the wait a plain save is still turned away, since it would go to the same silent
    // drive. Only one to another place gets through.
    expect(await useProjectStore().projectSave()).toBeUndefined();
    host.answer = event => (event === 'saveDialog' ? '/home/other.kvx' : undefined);
    expect(await useProjectStore().projectSave(true)).toBe(true);
    // The first write finishes last. Its late end must not move the project back to the old path
    // or change its status.
    wake();
    await first;
    expect(useProjectStore()).toMatchObject({ path: '/home/other.kvx', status: 'saved' });
    expect(isProjectChanged()).toBe(false);
  });

  it('doesn’t count an edit as saved that was made while the file was written', async () => {
    await openEditor();
    draw(rectangle('a'));
    // Draws in the middle of the write, after the content has been put together. The file
    // therefore has one element, and the project must still count as changed.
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
    // Replaces the marking of the recovery copy by an edit, which so falls between the written
    // file and the end of the save.
    const marking = vi.spyOn(useCloudStorageActionStore(), 'noteSaved').mockImplementation(async () => {
      draw(rectangle('late'));
    });
    await useProjectStore().projectSave();
    expect(marking).toHaveBeenCalled();
    // It hears of changes once a second.
    await delay(1100);
    // Other `UpdateTabInfo` messages carry names or addresses, so only those about the change mark
    // are looked at, and the last one decides.
    const told = messages.filter(({ event, data }) => event === 'UpdateTabInfo' && 'isChanged' in data);
    expect(told.at(-1)!.data.isChanged).toBe(true);
  });

  it('has a canvas that was added while the cover was drawn', async () => {
    const editor = await openEditor();
    draw(rectangle('a'));
    // Adds a canvas while the save waits for the cover picture. The file must have both canvases,
    // so the content has to be gathered after the cover.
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
    const editor = await openEditor('pictures', false);
    // The project gets its record in the recovery storage before the editor starts, so that what
    // is drawn afterwards is kept there.
    await useProjectStorage().handleCreateProject({ id: 'pictures', name: 'plan' });
    await editor.initEditor();
    // 1.6 million characters, large enough for the picture to get a file of its own in the
    // recovery folder.
    const base64 = `data:image/png;base64,${'QUJD'.repeat(400_000)}`;
    draw(rectangle('a'), rectangle('p', { type: 'BITMAP', base64 }), rectangle('b', { x: 70 }));
    const picture = () => readFile().canvas[0].displays.find(({ id }) => id === 'p')!.base64;
    const places = placesOf();
    expect(await useProjectStore().projectSave()).toBe(true);
    // The picture's file was appended to the saved one from the recovery folder. It stands between
    // 'a' and 'b', so the next checks also show that the order has held.
    expect(host.appended).toEqual(['temp_project/pictures/p.akvx']);
    expect(picture()).toBe(base64);
    expect(readFile().canvas[0].displays.map(({ id, x, y }) => ({ id, x, y }))).toEqual(places);

    // Makes the stored picture unusable. The save has to notice this and write the picture from
    // memory.
    files.set('/data/temp_project/pictures/p.akvx', '{"base64":"cut off');
    expect(await useProjectStore().projectSave()).toBe(true);
    expect(picture()).toBe(base64);
    // The working files of both saves must be gone.
    expect([...files.keys()].filter(name => name.includes('/temp/'))).toEqual([]);
  });

  it('leaves pictures in the recovery copy that are changed while a file is written', async () => {
    const editor = await openEditor('changed', false);
    await useProjectStorage().handleCreateProject({ id: 'changed', name: 'plan' });
    await editor.initEditor();
    const picture = (letter: string) => `data:image/png;base64,${letter.repeat(100_000)}`;
    // Both pictures keep their ids and differ only in the repeated letter, so the last character
    // tells which state was stored.
    const drawPictures = (letter: string) =>
      draw(...['p', 'q'].map(id => rectangle(id, { type: 'BITMAP', base64: picture(letter) })));
    const letters = () => QCanvasManager.canvas!.exportCanvasProjectJSON().displays.map(({ base64 }) => base64.at(-1));
    drawPictures('A');
    await useCloudStorageActionStore().flush();
    let isChanged = false;
    // On the first write of a working file, replaces both pictures and brings the recovery copy up
    // to date. The flag is set before any waiting, because the flush may write files itself.
    host.beforeWrite = async path => {
      if (isChanged || !path.includes('/temp/')) return;
      isChanged = true;
      QCanvasManager.canvas!.removeElements(QCanvasManager.canvas!.getInteractiveElements());
      drawPictures('B');
      await useCloudStorageActionStore().flush();
    };
    expect(await useProjectStore().projectSave()).toBe(true);
    // The saved file must have both pictures as they were when the save began, not one old and one
    // new, while the recovery copy has the later ones.
    expect(readFile().canvas[0].displays.map(({ base64 }) => base64.at(-1))).toEqual(['A', 'A']);
    await open('cache', 'changed');
    expect(letters()).toEqual(['B', 'B']);
  });

  it('tells the tab bar of an edit made just before closing', async () => {
    await openEditor();
    await useProjectStore().projectSave();
    draw(rectangle('last'));
    // Reports at once, without the wait of the regular reports, which a closing tab would not live
    // to see.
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

  it('refuses what only another program can show, and says what is no project', async () => {
    // Well-formed JSON with an element type that the editor doesn't have. It leads to its own
    // dialog and isn't called a broken file.
    files.set(FILE, JSON.stringify({ canvas: [{ id: 'c', displays: [{ id: 's', type: 'STAR' }] }], version: '2.0.0' }));
    await expect(open()).rejects.toThrow('open file error');
    expect(useProjectStore()).toMatchObject({ showUnsupportedDisplayModal: true, isProjectFileError: false });
    // Cut off in the middle, so it can't be parsed; this one is reported as a file error.
    files.set(FILE, '{"canvas"');
    await expect(open()).rejects.toThrow('open file error');
    expect(useProjectStore().isProjectFileError).toBe(true);
  });

  it('writes nothing over a file that it can’t open or is still reading', async () => {
    // Parses well, but `canvas` is an object where a list is needed. After the refusal, saving
    // must fail too, or an empty project would replace the user's file.
    files.set(FILE, '{"canvas":{},"version":"2.5.0"}');
    await expect(open()).rejects.toThrow('open file error');
    expect(isProjectChanged()).toBe(false);
    expect(await useProjectStore().projectSave()).toBe(false);
    expect(useProjectStore().status).toBe('openError');

    const content = JSON.stringify({ canvas: [{ id: 'c', displays: [rectangle('a')] }], version: '2.5.0' });
    files.set(FILE, content);
    await openEditor('reading', false);
    const openedFile = { name: 'plan.kvx', path: FILE, file: FILE };
    const opening = useProjectStore().projectRender({ type: 'local', projectId: 'reading', openedFile });
    const isReading = () => useProjectStore().projectLoading;
    // Tries a save on each turn of the event loop while the project loads. The timer between the
    // tries lets the loading go on.
    for (; isReading(); await new Promise(done => setTimeout(done)))
      expect(await useProjectStore().projectSave()).toBe(false);
    await opening;
    // None of those tries may have touched the file.
    expect(files.get(FILE)).toBe(content);
    expect(placesOf()).toHaveLength(1);
  });

  it('keeps canvases and elements apart that share an id, and passes over what is none', async () => {
    const picture = (letter: string) => `data:image/png;base64,${letter.repeat(16_000)}`;
    const canvas = (id: string | undefined, letter: string) => ({
      id,
      layerData: { '#000000': null },
      displays: [null, rectangle('p', { type: 'BITMAP', base64: picture(letter) })],
    });
    // Two canvases share the id 'c', one entry is null and one canvas has no id. Each real one
    // holds a picture 'p' of its own letter, so a mix-up would show as a repeated or lost letter.
    const canvases = [canvas('c', 'A'), null, canvas('c', 'B'), canvas(undefined, 'C')];
    files.set(FILE, JSON.stringify({ canvas: canvases, version: '2.5.0' }));
    await openEditor('alike', false);
    await useProjectStorage().handleCreateProject({ id: 'alike', name: 'plan' });
    const openedFile = { name: 'plan.kvx', path: FILE, file: FILE };
    await useProjectStore().projectRender({ type: 'local', projectId: 'alike', openedFile });
    const pictures = () =>
      [...QCanvasManager.canvasList.values()].map(({ id }) =>
        QCanvasManager.getCanvas(id)!
          .exportCanvasProjectJSON()
          .displays.map(({ base64 }) => base64.at(-1)),
      );
    expect(pictures()).toEqual([['A'], ['B'], ['C']]);
    await useCloudStorageActionStore().flush();
    // The recovery copy files things by id, so it must keep the pictures apart as well.
    await open('cache', 'alike');
    expect(pictures()).toEqual([['A'], ['B'], ['C']]);
  });

  it('puts outlines where the texts were whose fonts are missing', async () => {
    // Each text has two such glyphs and so becomes two outlines. The glyph's own place and size
    // are what the outlines are checked against.
    const glyph = { type: 'PATH', dPath: 'M0 0L5 0L5 9Z', x: 10, y: 20, width: 5, height: 9, scale: { x: 1, y: 1 } };
    const style = { fontFamily: 'Gone', fontSubfamily: 'Regular', fontSource: 'system' };
    const text = (id: string, zOrder: number) =>
      rectangle(id, { type: 'TEXT', text: 'ab', zOrder, style, fontData: {}, charJSONs: [glyph, glyph] });
    const shape = (id: string, zOrder: number) => rectangle(id, { zOrder });
    // The second glyph is shifted by 8, so the joined mask reaches from 0 to 8 + 5 = 13, the width
    // expected at the end.
    const mask = { ...text('m', 1), charJSONs: [glyph, { ...glyph, offsetX: 8 }] };
    const photo = rectangle('low', { zOrder: 1, type: 'BITMAP', base64: '', originWidth: 50, originHeight: 50, mask });
    // A welded text becomes one joined outline instead of two, and it is hidden, which must carry
    // over to the outline.
    const welded = { ...text('w', 6), visibleState: false, visible: false, style: { ...style, isWeld: true } };
    const displays = [text('name', 7), welded, shape('top', 5), text('t2', 4), shape('mid', 3), text('t1', 2), photo];
    // The table refers to the text 'name', so that one must stay a text although its font is
    // missing too.
    const batchData = { varList: [{ id: 'name' }] };
    files.set(FILE, JSON.stringify({ canvas: [{ id: 'c', displays, batchData }], version: '2.5.0' }));
    const opening = open();
    // Opening stops until the user has decided about the fonts, so `opening` can't be awaited
    // before the choice is made below.
    const fonts = await vi.waitUntil(() => useFontStore().lossFontsPromises.length && useFontStore(), 5000);
    const runTask = async () => ({ dPath: 'M10 20L15 20L15 29Z', fillRule: 'evenodd' });
    // Stands in for the worker that joins outlines. It returns a fixed path from 10 to 15 across
    // and 20 to 29 down, hence the x, y and width expected of 'w'.
    DIContainer.getInstance().instances.set(SKIA_BOOL_WORKER, { bool: () => ({ runTask, cancelTask: () => {} }) });
    fonts.updateLossFontsProcessMode('to-paths');
    fonts.confirmLossFontsModal();
    await opening;
    const [filled, ...found] = QCanvasManager.canvas!.exportCanvasProjectJSON().displays;
    // A table writes other texts there.
    expect(filled).toMatchObject({ id: 'name', type: 'TEXT' });
    // Outlines carry the text's id as `sourceId`. Each pair stands exactly where its text stood,
    // so shapes above and below keep their order.
    expect(found.map(({ id, sourceId }) => sourceId ?? id)).toEqual(['w', 'top', 't2', 't2', 'mid', 't1', 't1', 'low']);
    expect(found[0]).toMatchObject({ fillRule: 'evenodd', x: 10, y: 20, width: 5, visibleState: false });
    // The two outlines of one text form a group, so that they still move together.
    expect(found[2].groupTag).toBe(found[3].groupTag);
    // A picture has one mask.
    expect(found.at(-1)!.mask).toMatchObject({ id: 'm', type: 'PATH', width: 13, height: 9, offsetX: 0, offsetY: 0 });
  });

  it('gives a file another name only when that is free and a name', async () => {
    await openEditor();
    draw(rectangle('a'));
    await useProjectStore().projectSave();
    files.set('/home/other.kvx', 'somebody else’s');
    // A name that is already taken and one that leads out of the folder are both refused; the
    // final list of files shows that neither had an effect.
    await expect(useProjectStore().projectUpdateName('other')).rejects.toThrow();
    await expect(useProjectStore().projectUpdateName('../away')).rejects.toThrow();
    const recent = RecentProjectsManager.getInstance();
    // The list of recent projects already has this path under an old name. Renaming must update
    // that entry and not add a second one.
    await recent.upsertProjectWithLimit({ path: '/home/second.kvx', name: 'gone' });
    await useProjectStore().projectUpdateName('second');
    const named = (await recent.getAllRecentProject()).filter(({ path }) => path === '/home/second.kvx');
    expect(named).toMatchObject([{ name: 'second' }]);
    // The tab bar knows the file by its address.
    expect(messages.at(-1)).toMatchObject({ data: { name: 'second', url: '/home/second.kvx' } });
    expect([...files.keys()].filter(name => name.startsWith('/home'))).toEqual(['/home/other.kvx', '/home/second.kvx']);
  });
});

it('leaves one file, with the latest work, when a project is renamed while it is saved', async () => {
  await openEditor();
  await useProjectStore().projectSave();
  draw(rectangle('a'));
  let wake!: () => void;
  host.beforeWrite = path => path === FILE && new Promise<void>(done => (wake = done));
  const saving = useProjectStore().projectSave();
  // The hook assigns `wake` when the write starts, so the rename surely begins in the middle of
  // it.
  await vi.waitUntil(() => wake);
  const renaming = useProjectStore().projectUpdateName('second');
  // Gives the rename time to get as far as it can while the write is still held.
  await delay(50);
  wake();
  await Promise.all([saving, renaming]);
  // If the rename didn't wait, the late write would bring the old file back beside the new one.
  expect([...files.keys()].filter(name => name.startsWith('/home'))).toEqual(['/home/second.kvx']);
  expect(readFile('/home/second.kvx').canvas[0].displays).toHaveLength(1);
  expect(useProjectStore().projectName).toBe('second');
});

describe('after a crash', () => {
  it('finds unsaved work by itself, and the file once that has everything', async () => {
    const tab = { id: 'left', name: 'Plan', type: 'new' };
    // Looks the answer up by the name of the event; events that aren't listed get `undefined`.
    host.answer = event => ({ GetTabInfo: tab, saveDialog: FILE })[event];
    // Plays a new start of the page: a fresh editor under the same id, with only the tab's
    // information and the stored data to go by.
    const loadPage = async () => {
      await openEditor('left', false);
      await setupPageLoaded();
      return placesOf();
    };
    expect(await loadPage()).toEqual([]);
    expect(await readCopyState('left')).toBe('saved');
    draw(rectangle('a'));
    QCanvasManager.canvas!.getElementById('a')!.x = 77;
    // Writes the recovery copy now. The next start finds the shape at 77 although no file was ever
    // saved.
    await keepWork();
    expect(await loadPage()).toEqual([{ id: 'a', x: 77, y: 10 }]);
    expect(await readCopyState('left')).toBe('unsaved');

    await useProjectStore().projectSave(true);
    expect(await readCopyState('left')).toBe('saved');
    // The tab now points to a file, so the same start has to choose between the file and the copy.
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
    // With the file gone, the copy is still good enough to open from, and the work counts as
    // changed because no file holds it.
    expect(await loadPage()).toHaveLength(1);
    expect(isProjectChanged()).toBe(true);
  });

  it('shows what somebody else has saved, though a change was made here and taken back', async () => {
    const tab = { id: 'refreshed', name: 'Plan', type: 'local', url: FILE };
    host.answer = event => ({ GetTabInfo: tab, saveDialog: FILE })[event];
    // Writes the shared file from another project, as a second user would.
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
    // Waits until the copy really is marked unsaved; otherwise taking the shape back would leave
    // nothing to examine.
    await vi.waitFor(async () => expect(await readCopyState('refreshed')).toBe('unsaved'), 5000);
    QCanvasManager.canvas!.removeElements(['b']);
    await delay(500);
    await keepWork();
    await save('a', 'b', 'c');
    // Edit and removal cancel out, so the copy has nothing of its own, and the file with its three
    // shapes must win over it.
    expect(await loadPage()).toBe(3);
  });

  it('has all that was done while the disk was full, as soon as there is room', async () => {
    const { run } = IndexedDBWrapper.prototype;
    const disk = vi.spyOn(IndexedDBWrapper.prototype, 'run');
    disk.mockImplementation(async function (this: IndexedDBWrapper, operations) {
      // Only storing fails, as on a full disk; reading still works through the original `run`.
      if (operations.some(({ do: step }) => step === 'put')) throw new DOMException('No room.', 'QuotaExceededError');
      return run.call(this, operations);
    });
    const folder = vi
      .spyOn(fs, 'ensureDir')
      .mockRejectedValue(Object.assign(new Error('No room.'), { code: 'ENOSPC' }));
    const editor = await openEditor('full', false);
    await useProjectStorage().handleCreateProject({ id: 'full', name: 'Plan' });
    await editor.initEditor();
    draw(rectangle('a'));
    // This call may fail; what matters is that the failure is noted and the copy counts as
    // unsaved.
    await keepWork().catch(() => {});
    expect(copyFailure.value).toMatchObject({ name: 'QuotaExceededError' });
    expect(await readCopyState('full')).toBe('unsaved');
    disk.mockRestore();
    folder.mockRestore();
    // Nothing is drawn after the room is back, so the waiting work must be written by a retry of
    // its own.
    await vi.waitFor(() => expect(copyFailure.value).toBeUndefined(), 10_000);
    // By its folder the next start finds it.
    expect(await CacheProjectManager.fetchProjectCachePaths()).toEqual(['/data/temp_project/full']);
    await open('cache', 'full');
    expect(placesOf()).toHaveLength(1);
  });

  it('has what was done just before its user turned to the system and ended the session', async () => {
    const editor = await openEditor('left-alone', false);
    await useProjectStorage().handleCreateProject({ id: 'left-alone', name: 'Plan' });
    await editor.initEditor();
    const { run } = IndexedDBWrapper.prototype;
    const disk = vi.spyOn(IndexedDBWrapper.prototype, 'run');
    disk.mockImplementation(async function (this: IndexedDBWrapper, operations) {
      // Slows each access to the database down by 300 ms, to make the recorder space its writes
      // further apart.
      await delay(300);
      return run.call(this, operations);
    });
    draw(rectangle('a'));
    await useCloudStorageActionStore().flush();
    disk.mockRestore();
    // After a write that took so long, the next one comes later.
    draw(rectangle('b'));
    // Must write the second shape at once, without waiting for the postponed write.
    await keepWorkOnLeaving();
    await open('cache', 'left-alone');
    expect(placesOf()).toHaveLength(2);
  });

  it.each(['VECTOR_EDITOR', 'COMPOUND_PATH_EDIT'])('has a path that was being edited: %s', async mode => {
    const editor = await openEditor('edited', false);
    await useProjectStorage().handleCreateProject({ id: 'edited', name: 'Plan' });
    await editor.initEditor();
    // 'a' has two parts, a rectangle from 10 to 30 and a triangle from 40 to 50, so both kinds of
    // path editing have something to take hold of.
    draw(rectangle('a', { type: 'PATH', dPath: 'M10 10H30V20H10ZM40 10H50V20Z' }), rectangle('b', { x: 80 }));
    const canvas = QCanvasManager.canvas!;
    canvas.updateSubEditMode(mode, { display: 'a', target: 'a' });
    const { flush } = useCloudStorageActionStore();
    // Stores the state before the move, so the second flush has to pick up a change that still
    // lives in the editing mode.
    await flush();
    const { curPlugin: plugin } = canvas.modeManager.curSubEditMode!;
    if (mode === 'VECTOR_EDITOR') {
      // Moves the path's first node, at 10, by 8 to the left; the other mode moves the whole first
      // part. Either way the left edge ends at 2.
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
    const editor = await openEditor('masked', false);
    await useProjectStorage().handleCreateProject({ id: 'masked', name: 'Plan' });
    await editor.initEditor();
    draw(rectangle('p', { type: 'BITMAP', base64: 'data:image/png;base64,QUJD' }), rectangle('m', { x: 15 }));
    const canvas = QCanvasManager.canvas!;
    canvas.selectAll();
    // Leaves the mask in editing, without confirming it, so the copy has to put picture and mask
    // together itself.
    canvas.selectedBuildAndStartEditMaskAction();
    await useCloudStorageActionStore().flush();
    await open('cache', 'masked');
    const displays = QCanvasManager.canvas!.exportCanvasProjectJSON().displays;
    // The mask's place is stored relative to its picture: 15 − 10 = 5.
    expect(displays).toMatchObject([{ id: 'p', x: 10, mask: { id: 'm', x: 5 } }]);
  });

  it.each(['closeUnchanged', 'closeWinSaveConfirmNo'] as const)(
    'calls off what a closing tab would lose: %s',
    async end => {
      await openEditor('closing');
      const callOffTasks = vi.fn(async () => undefined);
      neighbours.aiImages = { callOffTasks };
      // Closing the question keeps the tab open, so running tasks must go on. The two endings
      // tried below do close it and must call them off once.
      await useProjectStore().closeWinSaveConfirmClose();
      expect(callOffTasks).not.toHaveBeenCalled();
      await useProjectStore()[end]();
      expect(callOffTasks).toHaveBeenCalledOnce();
      // `neighbours` is shared between tests, so the fake is taken out again.
      neighbours.aiImages = {};
    },
  );

  it('keeps the copy of a project that is closed before it is back', async () => {
    await openEditor('early', false);
    await useProjectStorage().handleCreateProject({ id: 'early', name: 'Plan' });
    await useEditorStore().initEditor();
    draw(rectangle('a'));
    await keepWork();
    await openEditor('early', false);
    // The page has started again but hasn't loaded the project. Keeping work now must not write
    // the empty editor over the copy, nor may closing remove it.
    await keepWork();
    await useProjectStore().closeUnchanged();
    expect(await readCopyState('early')).toBe('unsaved');
    await open('cache', 'early');
    expect(placesOf()).toHaveLength(1);
  });

  it('brings back the last edit, large paths included, and keeps the copy until it is saved', async () => {
    const editor = await openEditor('crashed', false);
    await useProjectStorage().handleCreateProject({ id: 'crashed', name: 'Plan' });
    await editor.initEditor();
    // 3000 short lines make a path long enough to be stored in a file of its own beside the
    // records.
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

    // Saving alone already makes the project unchanged; the recovery folder goes only with the
    // closing after it.
    expect(await useProjectStore().projectSave(true)).toBe(true);
    expect(isProjectChanged()).toBe(false);
    await useProjectStore().closeWinSaveConfirmNo();
    expect([...files.keys()].filter(name => name.includes('temp_project'))).toEqual([]);
    expect(messages.at(-1)).toMatchObject({ event: 'CloseTab', data: { id: 'crashed' } });
  });

  it('has a canvas again whose deletion was undone, though another one is shown', async () => {
    const editor = await openEditor('undone');
    const shown = editor.currentId;
    // The added canvas becomes the current one, so the shape goes there. Going back to the first
    // one then makes the deletion and its undo happen out of sight.
    const { id } = await editor.editorAddCanvas();
    draw(rectangle('kept'));
    editor.actionChangeCanvas(shown);
    await editor.editorRemoveCanvas({ id });
    expect(await useCanvasStorage().handleGetCanvasData([id])).toBeNull();
    await useOperationStore().undo();
    expect(editor.currentId).toBe(shown);
    // The undo must bring back the stored row with its shape, while the canvas that is shown stays
    // the same.
    expect(await useCanvasStorage().handleGetCanvasData([id])).toMatchObject([{ id, displays: [{ id: 'kept' }] }]);
  });

  it('brings canvases back under their new titles, and a project whatever it was called', async () => {
    const editor = await openEditor('named', false);
    // 250 characters that already end in the suffix. The pattern below allows only one suffix, so
    // a second recovery must not add another.
    await useProjectStorage().handleCreateProject({ id: 'named', name: `${'n'.repeat(240)}_recovered` });
    await editor.initEditor();
    draw(rectangle('a'));
    await useCloudStorageActionStore().flush();
    // Renamed after the flush and with no further one, so the title has to reach the copy by
    // itself.
    await editor.editorRenameCanvas({ id: editor.currentId, name: 'Front' });
    await open('cache', 'named');
    expect(useEditorStore().canvasName).toBe('Front');
    expect(useProjectStore().projectName).toMatch(/^n+_recovered$/);
  });

  it('has the last edit also when the worker that merges changes has failed', async () => {
    const editor = await openEditor('unmerged', false);
    await useProjectStorage().handleCreateProject({ id: 'unmerged', name: 'Plan' });
    await editor.initEditor();
    // With merging broken, the recorder has to store the canvas in another way, here within five
    // seconds.
    const fetchCloudSyncUpdateInfo = () => Promise.reject(new Error('broken'));
    WorkerManager.provide({ actionSyncCloud: () => ({ appendTask: () => {}, fetchCloudSyncUpdateInfo }) });
    draw(rectangle('last'));
    const rows = () => useCanvasStorage().handleGetCanvasData([editor.currentId]);
    await vi.waitFor(async () => expect(await rows()).toMatchObject([{ displays: [{ id: 'last' }] }]), 5000);
  });

  it('says that the records can’t be read now, and keeps the folder', async () => {
    const editor = await openEditor('unread', false);
    await useProjectStorage().handleCreateProject({ id: 'unread', name: 'Plan' });
    await editor.initEditor();
    files.set('/data/temp_project/unread/p.akvx', '{}');
    host.answer = event => ({ GetTabInfo: { id: 'unread', name: 'Plan', type: 'cache' } })[event];
    // The records exist but can't be read at the moment. This must not be taken for an empty
    // project, whose folder would be removed.
    const broken = vi.spyOn(IndexedDBWrapper.prototype, 'getMultipleData').mockRejectedValue(new Error('broken'));
    await openEditor('unread', false);
    await setupPageLoaded();
    broken.mockRestore();
    const said = Object.values(useMessageStore().list).map(({ contentI18nKey }) => contentI18nKey);
    expect(said).toContain('component.message.loading_cache_fail');
    expect([...files.keys()]).toEqual(['/data/temp_project/unread/p.akvx']);
    // Once reading works again, the same copy opens without an error.
    await open('cache', 'unread');
    expect(useProjectStore().isProjectFileError).toBe(false);
  });

  it('says that there is nothing when no record is left', async () => {
    // A folder without records holds nothing to restore, so opening reports an error and removes
    // the folder, unlike the case where reading failed.
    files.set('/data/temp_project/gone/.folder', '');
    await open('cache', 'gone');
    expect(useProjectStore().isProjectFileError).toBe(true);
    expect(files.size).toBe(0);
  });
});
