// @vitest-environment happy-dom
import { host } from '../testing/fake-host';
import '../testing/database';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { watch } from 'vue';
import { WorkerManager } from '@/canvas/q-canvas/worker-manager';
import { localization } from '@/texts';
import { delay } from '@/platform/async';
import { FontSource } from '@/fonts';
import { fontManager } from '../fonts';
import { showCanvases } from '../open/show-canvases';
import { projectRevision } from '../project-status';
import { openEditor, rectangle } from '../testing/open-editor';
import { useDeviceErrorStore } from './device-error-store';
import { useEditCapStore } from './edit-cap-store';
import { useDisplayStore } from './display-store';
import type { EditorStore } from './editor-store';
import { useImportStore } from './import-store';
import { useProjectState } from './project-state';
import { useProjectStore } from './project-store';
import { useLocaleStore } from './locale-store';
import { useCanvasStore } from './hover-store';
import { useLeftPanelStore } from './left-panel-store';
import { useProcessingParamStore } from './processing-param-store';

let editor: EditorStore;
beforeEach(async () => {
  // Some tests put their own answers in; resetting them here keeps one test's host out of the
  // next.
  host.answer = () => undefined;
  editor = await openEditor();
});

describe('the editor’s store', () => {
  // After the second canvas is gone two are left, so the new one is called 3. Removing the shown
  // third canvas then leads back to the first, not to the one added last.
  it('names new canvases by how many are shown, and shows the nearest one when one goes', async () => {
    const [first] = editor.canvasIds;
    const second = await editor.editorAddCanvas();
    const third = await editor.editorAddCanvas();
    await editor.editorRemoveCanvas({ id: second.id });
    expect(editor.currentId).toBe(third.id);
    expect((await editor.editorAddCanvas()).title).toBe('{panel}3');
    await editor.editorChangeCanvas(third.id);
    await editor.editorRemoveCanvas({ id: third.id });
    expect(editor.currentId).toBe(first);
  });

  // The step depends on the direction at 10: upwards it is 2, giving 12, and downwards 0.25,
  // giving 9.75. The other two rows come back to 10 from either side.
  it.each([
    [10, true, 12],
    [12, false, 10],
    [10, false, 9.75],
    [9.75, true, 10],
  ])('zooms from %d', (scaled, zoomIn, expected) => {
    editor.editorSetZoom(scaled);
    editor.editorIncreaseScaled(zoomIn);
    expect(editor.canvas!.viewport.scaled).toBe(expected);
  });

  // The zoom is reported by a timer. The one started by zooming to 4 is still pending when the
  // first canvas is shown, and must not write its value over that canvas's zoom. Zooming to 3
  // afterwards proves that the reports still arrive.
  it('tells the zoom of the shown canvas, also when another one was zoomed a moment ago', async () => {
    const [first] = editor.canvasIds;
    await editor.editorAddCanvas();
    vi.useFakeTimers();
    try {
      editor.editorSetZoom(4);
      void editor.editorChangeCanvas(first);
      editor.editorOnSelected(editor.canvas!.currentState);
      vi.runAllTimers();
      expect(editor.currentState.scaled).toBe(editor.canvas!.viewport.scaled);
      editor.editorSetZoom(3);
      vi.runAllTimers();
      expect(editor.currentState.scaled).toBe(3);
    } finally {
      // In `finally`, so that a failed expectation doesn't leave the later tests with timers that
      // stand still.
      vi.useRealTimers();
    }
  });

  // The same data is sent twice: under the id 'other' the count stays 0, under the current id it
  // becomes 1. `hasCompoundPath` is derived from the flag on the selected record.
  it('follows the selection of the shown canvas only', () => {
    const data = [{ ...rectangle('a'), type: 'PATH', isCompoundPath: true }];
    editor.editorOnSelected({ canvasId: 'other', selectedJSON: data, selectedLength: 1 });
    expect(editor.selected.num).toBe(0);
    editor.editorOnSelected({ canvasId: editor.currentId, selectedJSON: data, groupJSON: data[0], selectedLength: 1 });
    expect(editor.selected).toMatchObject({ num: 1, hasCompoundPath: true });
  });

  it('shows what is selected without touching the records that it was given', () => {
    const stroke = { color: 0xff0000, width: 3 };
    const { canvas } = editor;
    canvas!.importDisplayJSON([rectangle('a'), rectangle('b', { stroke, fill: { color: 5 } })], { createNewID: false });
    canvas!.selectSpecDisplays(['a']);
    // Kept from the first selection on purpose: if showing 'b' wrote its attributes into this
    // record, the width read below would be 3 instead of 1.
    const [first] = editor.selected.data;
    canvas!.selectSpecDisplays(['b']);
    expect(first.stroke?.width).toBe(1);
    expect(useDisplayStore().attrs).toMatchObject({ stroke, fill: { color: 5 } });
  });

  it('offers a font that was installed since, and that a project needs', async () => {
    const display = useDisplayStore();
    const newer = { system: { key: FontSource.SYSTEM, fonts: new Map() } };
    // The mocked list stays empty until `findFontsOf` has run and swapped it. The store therefore
    // ends up with `newer` only if it lists the fonts again after the search.
    let list = {};
    const spies = [
      vi.spyOn(fontManager(), 'getGroupedFontList').mockImplementation(async () => list),
      vi.spyOn(fontManager(), 'findFontsOf').mockImplementation(async () => void (list = newer)),
    ];
    await display.listDisplayFonts();
    await showCanvases({ canvas: [], version: '2.5.0', canvasId: editor.currentId });
    expect(display.fonts).toBe(newer);
    for (const spy of spies) spy.mockRestore();
  });

  // The order of the changes matters, since the last one restores the canvas that the one before
  // took away. The revision is read anew in each round, so every change has to raise it by itself.
  it('counts every change of the list of canvases as unsaved', async () => {
    const { id } = await editor.editorAddCanvas();
    for (const change of [
      () => editor.sortCanvas({ curIndex: 0, updateIndex: 1 }),
      () => editor.mutationRemoveCanvas({ canvasId: id, isDelete: false }),
      () => editor.actionRestoreCanvas(id),
    ]) {
      const before = projectRevision();
      await change();
      expect(projectRevision()).toBeGreaterThan(before);
    }
  });

  // Adding a canvas also shows it, which is why the guide has to lose its active state here
  // without a call that switches it off.
  it('gives the keys to what is selected on the next canvas, not to a guide of the one before', async () => {
    editor.updateRulerGuideActive(true);
    await editor.editorAddCanvas();
    expect(editor.rulerGuideActive).toBe(false);
  });

  it('joins elements once, however often it is asked, and shows how far it is', async () => {
    const client = {
      taskInfo: { percent: 40 },
      init: () => {},
      cancelTask: () => {},
      // The delay of 600 ms keeps the first task running while the second request comes in, and
      // leaves time for the progress of 40 to be read.
      runTask: async () => (await delay(600), { dPath: 'M10,10L50,10L50,20L10,20Z', fillRule: 'nonzero' }),
    };
    WorkerManager.provide({ bool: () => client as never });
    editor.canvas!.importDisplayJSON([rectangle('a'), rectangle('b', { x: 30 })], { createNewID: false });
    const percents = new Set<number>();
    // `flush: 'sync'` records each value as it is set; with the default, a percentage that is
    // replaced in the same tick would be missed.
    const stop = watch(
      () => editor.progressDialogOptions.percent,
      value => percents.add(value),
      { flush: 'sync' },
    );
    await Promise.all([editor.boolOperation('union'), editor.boolOperation('union')]);
    stop();
    expect(editor.canvas!.getInteractiveElements().map(({ type }) => type)).toEqual(['PATH']);
    expect(editor.progressDialogOptions.visible || editor.boolOpTipsModalOptions.visible).toBe(false);
    expect(percents).toContain(40);
  });

  // Requests that come while a picture is being made share it, so the first two calls draw once.
  // An empty list marks every picture as outdated, which makes the second drawing. The third fails
  // and gives an empty string; as a failure isn't kept, the next request draws a fourth time.
  it('makes one picture for each change of an element', async () => {
    const draw = vi.spyOn(editor.canvas!, 'exportObjThumbnail').mockResolvedValue({ data: '<svg/>' } as never);
    void editor.getThumbnail('a');
    expect(await editor.getThumbnail('a')).toMatch(/^data:image\/svg\+xml;base64,/);
    editor.setThumbnailsDirty([]);
    void editor.getThumbnail('a');
    expect(draw).toHaveBeenCalledTimes(2);
    draw.mockRejectedValue(new Error('lost'));
    editor.setThumbnailsDirty(['a']);
    expect(await editor.getThumbnail('a')).toBe('');
    void editor.getThumbnail('a');
    expect(draw).toHaveBeenCalledTimes(4);
  });

  // The question is closed without an answer from the user. Its promise must still settle, with
  // `false`, or the await below would hang until the test times out.
  it('answers whoever still waits for a question that is closed', async () => {
    const answer = editor.updateFitSizeVisible(true);
    editor.resetCurrentState();
    expect(await answer).toBe(false);
  });
});

describe('smaller stores', () => {
  it('names files that can’t be placed, and fails', async () => {
    const importing = useImportStore();
    await expect(importing.openImage({ file: new File([], 'notes.heic') })).rejects.toThrow('no supported file.');
    expect(useProjectStore().status).toBe('openError');
    // The first call hands the names over and empties the list, so the second one finds nothing.
    expect([importing.takeRefusedFiles(), importing.takeRefusedFiles()]).toEqual([['notes.heic'], []]);
    expect(importing.materialLoading).toBe(false);
  });

  it('withdraws the question about a large picture whose import is cancelled', async () => {
    const importing = useImportStore();
    const file = new File([], 'large.svg');
    // The finished drawing comes along in the map, with a size far too large for the canvas, so
    // the import gets as far as the question.
    const drawing = { name: file.name, data: { width: 1e6, height: 1e6 } };
    const arrival = importing.openImage({ file, fileToResMap: new Map([[file, drawing]]) } as never);
    await vi.waitUntil(() => editor.fitSizeModal.visible);
    importing.cancelReading();
    // Cancelling both hides the question and ends the import that waits for it, with an empty list
    // and not with an error.
    expect(editor.fitSizeModal.visible).toBe(false);
    expect(await arrival).toEqual([]);
  });

  it('asks once about large pictures that arrive together, and fits them all', async () => {
    const importing = useImportStore();
    const bring = vi.spyOn(editor.canvas!, 'loadResToViewport').mockResolvedValue([]);
    const arrivals = ['one.svg', 'two.svg'].map(name => {
      const file = new File([], name);
      const drawing = { name, data: { width: 1e6, height: 1e6 } };
      return importing.openImage({ file, fileToResMap: new Map([[file, drawing]]) } as never);
    });
    await vi.waitUntil(() => editor.fitSizeModal.visible);
    // Gives the second import time to reach the question as well. The single answer below must
    // then reach both, which shows in `fitToViewPort` being true for each.
    await delay(0);
    editor.fitSizeModal.promiseHandler!.resolve(true);
    void editor.updateFitSizeVisible(false);
    await Promise.all(arrivals);
    expect(bring.mock.calls.map(([, , options]) => options?.fitToViewPort)).toEqual([true, true]);
  });

  it('forgets files that are cancelled while they are read', async () => {
    const importing = useImportStore();
    // This read never ends, so only `cancelReading` can finish the import. Both ways of opening
    // are tried; `flat` evens out their results, as the list gives one inner list per file.
    const file = Object.assign(new File([], 'slow.svg'), { arrayBuffer: () => new Promise(() => {}) });
    for (const open of [() => importing.openImage({ file }), () => importing.openImageList([{ file }])]) {
      const arrival = open();
      await delay(100);
      expect(importing.materialLoading).toBe(true);
      importing.cancelReading();
      expect((await arrival).flat()).toEqual([]);
      expect(importing.materialLoading).toBe(false);
    }
  });

  // The failure is told twice: the promise rejects for the caller, and the status stays at
  // 'failed' for whoever shows it.
  it('says that a picture can’t be downloaded', async () => {
    const importing = useImportStore();
    await expect(importing.importImage({ url: 'https://elsewhere.example/a.png' })).rejects.toThrow();
    expect(importing.materialDownloadStatus).toBe('failed');
  });

  it('brings no pictures whose download was cancelled', async () => {
    const importing = useImportStore();
    const bring = vi.spyOn(editor.canvas!, 'replaceDisplayWithNewRes').mockResolvedValue([[]]);
    const drawing = '<svg xmlns="http://www.w3.org/2000/svg"><path d="M0 0H9V9Z"/></svg>';
    const arrival = importing.importImages([{ url: `data:image/svg+xml;base64,${btoa(drawing)}` }]);
    importing.cancelReading();
    expect(await arrival).toEqual([[]]);
    // The mock would also have given `[[]]`, so the result alone proves nothing; this is what
    // shows that the pictures were dropped.
    expect(bring).not.toHaveBeenCalled();
  });

  it('asks before it installs a dropped language pack', async () => {
    const install = vi.spyOn(useLocaleStore(), 'updateLanguageFileByDrag').mockResolvedValue(true);
    // A `File` made here has no `path`, so it is added by hand to resemble one dropped from the
    // disk.
    const pack = Object.assign(new File([], 'de.l10n'), { path: '/downloads/de.l10n' });
    for (const answer of ['no', 'yes'] as const) {
      const dropped = useProjectStore().dragDropFile({ files: [pack] });
      // In the second round this also proves that the answer 'no' installed nothing.
      expect(install).not.toHaveBeenCalled();
      useProjectState().confirmComp.confirm![answer]!();
      await dropped;
    }
    expect(install).toHaveBeenCalledOnce();
  });

  // Each row holds the call and what the store then says. Two starts need two ends: after the
  // first `false` one import is still open, so loading stays true. A plain flag would fail at the
  // third row.
  it('says that something is loading until the last of several imports has ended', async () => {
    const importing = useImportStore();
    for (const [isLoading, says] of [
      [true, true],
      [true, true],
      [false, true],
      [false, false],
    ] as const) {
      await importing.toggleMaterialLoading(isLoading);
      expect(importing.materialLoading).toBe(says);
    }
  });

  // Naming the open panel again closes it, unless the second argument is `true`, which keeps it
  // open.
  it('opens and closes the left panel', () => {
    const panel = useLeftPanelStore();
    panel.updateCurrentPanel('shapeList');
    panel.updateCurrentPanel('shapeList', true);
    expect(panel.leftSidePanelVisible).toBe(true);
    panel.updateCurrentPanel('shapeList');
    expect(panel).toMatchObject({ activePanel: '', leftSidePanelVisible: false });
  });

  it('shows the hover on a group once all of it is under the pointer', () => {
    const members = ['a', 'b'].map(id => ({ id, groupTag: 'g-1' }));
    const store = useCanvasStore();
    // The tree tells that the group has two members. With both hovered, the mark goes to the
    // shared tag 'g-1'; with only 'b' it goes to that member.
    store.updateTreeData([{ id: 'g', groupTag: 'g-1', children: members }]);
    const hovered = () => Object.keys(store.hoverData).filter(key => store.hoverData[key].isHover);
    store.updateHoverData([{ id: 'g', groupTag: 'g-1', children: members }]);
    expect(hovered()).toEqual(['g-1']);
    store.updateHoverData([{ id: 'g', groupTag: 'g-1', children: members.slice(1) }]);
    expect(hovered()).toEqual(['b']);
  });

  it('queues each error of the machine once, the newest first', () => {
    const store = useDeviceErrorStore();
    store.addErrorIgnoreList('C');
    // 'A' comes twice and keeps its place, so 'B' stays in front. 'C' is on the ignore list, and
    // an empty code is no error to show.
    for (const code of ['A', 'B', 'A', 'C', '']) store.pushDeviceError({ code });
    expect(store.errorModalList.map(({ code }) => code)).toEqual(['B', 'A']);
  });

  // `null` means that the store sets no limit. In the vector editor flipping is off and aligning
  // is on, until the mode 'ADD' turns that off too. The function is taken out once and still
  // follows the editor.
  it('restricts the arrange menu only while something is edited', () => {
    const { getEnabledByMenuKey } = useEditCapStore();
    expect(getEnabledByMenuKey('flipX')).toBeNull();
    editor.updateSubEditMode({ subEditModel: 'VECTOR_EDITOR' });
    expect([getEnabledByMenuKey('flipX'), getEnabledByMenuKey('alignToLeft')]).toEqual([false, true]);
    editor.updateSubEditMode({ subEditModel: 'VECTOR_EDITOR', otherData: { mode: 'ADD' } });
    expect(getEnabledByMenuKey('alignToLeft')).toBe(false);
  });

  it('goes back to the last language while another one is loading', () => {
    const load = vi.spyOn(localization, 'updateLocal').mockImplementation(async lang => lang);
    const store = useLocaleStore();
    const last = store.langKey;
    // Neither call is awaited, so the second asks for the language that was in use when the first
    // began. Skipping it as already current would let 'de' win.
    for (const lang of ['de', last]) void store.updateLangKey(lang);
    expect(load.mock.calls).toEqual([['de'], [last]]);
    load.mockRestore();
  });

  it('takes newer parameter schemes from a document, and only those', async () => {
    const saved: unknown[] = [];
    const localList = [{ id: 'old', updateAt: 1 }, { id: 'new', updateAt: 9 }, { id: 'undated' }, { id: 'same' }];
    const cloudList = [{ id: 'x', associationId: 'old' }, { id: 'y' }];
    // All of these are dated 5. 'old' (1) is replaced and 'new' (9) is kept; 'undated' has no date
    // to defend it and 'other' is unknown here, so both are taken. 'same' differs from the user's
    // own only in its date and isn't saved.
    const changed = ['old', 'new', 'undated', 'other'].map(id => ({ id, updateAt: 5, name: 'Changed' }));
    const schemes = [...changed, { id: 'same', updateAt: 5 }];
    host.answer = (event, data) => (event === 'SaveLocalParamScheme' ? saved.push(...data) : undefined);
    const store = useProcessingParamStore();
    // Who doesn't know the user's own replaces none of them.
    await store.importParamScheme(schemes);
    expect(saved).toEqual([]);
    // Taken out before `host.answer` is replaced: the new function passes other events on to the
    // old one, which still collects what is saved.
    const { answer } = host;
    host.answer = (event, data) =>
      event === 'UpdateParamSchemeList' ? { localList, cloudList } : (answer(event, data) as unknown);
    // The `null` must be skipped without stopping the schemes after it.
    await store.importParamScheme([null, ...schemes]);
    expect(saved).toMatchObject([{ id: 'old' }, { id: 'undated' }, { id: 'other' }]);
    // The cloud scheme 'x' is left out because it is associated with the local 'old', while 'y'
    // has no local partner and comes first.
    expect(store.paramSchemeList.map(({ id }) => id)).toEqual(['y', 'old', 'new', 'undated', 'same']);
  });
});
