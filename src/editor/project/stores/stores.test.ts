// @vitest-environment happy-dom
import '../testing/fake-host';
import '../testing/database';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { host } from '../testing/fake-host';
import { openEditor, rectangle } from '../testing/open-editor';
import { useDeviceErrorStore, useEditCapStore } from './device-stores';
import type { EditorStore } from './editor-store';
import { useCanvasStore, useLeftPanelStore } from './panel-stores';
import { useProcessingParamStore } from './processing-param-store';

let editor: EditorStore;
beforeEach(async () => {
  // Put back before the editor opens, so that an answer set by one test doesn't reach the next.
  host.answer = () => undefined;
  editor = await openEditor();
});

describe('the editor’s store', () => {
  it('names new canvases by how many are shown, and shows the nearest one when one goes', async () => {
    const [first] = editor.canvasIds;
    const second = await editor.editorAddCanvas();
    const third = await editor.editorAddCanvas();
    // The third canvas is shown since it was added last, so removing the second must leave it
    // shown.
    await editor.editorRemoveCanvas({ id: second.id });
    expect(editor.currentId).toBe(third.id);
    // Two canvases are left at this point, so the new one gets number 3 although it is the fourth
    // to be made.
    expect((await editor.editorAddCanvas()).title).toBe('{panel}3');
    await editor.editorChangeCanvas(third.id);
    // The first canvas and the newest are left after this, and the first is expected to be shown.
    await editor.editorRemoveCanvas({ id: third.id });
    expect(editor.currentId).toBe(first);
  });

  // The step changes at 10: it is 2 above and 0.25 below. From 10 itself the direction decides,
  // which gives 12 or 9.75, and both ways lead back to 10.
  it.each([
    [10, true, 12],
    [12, false, 10],
    [10, false, 9.75],
    [9.75, true, 10],
  ])('zooms from %d', (scaled, zoomIn, expected) => {
    // Replaced by an empty function: only the requested zoom is checked, and the canvas stays as
    // it is.
    const setZoom = vi.spyOn(editor.canvas!, 'setZoom').mockImplementation(() => {});
    editor.updateCurrentEditorState({ scaled });
    editor.editorIncreaseScaled(zoomIn);
    expect(setZoom).toHaveBeenCalledWith(expected);
  });

  it('follows the selection of the shown canvas only', () => {
    const data = [{ ...rectangle('a'), type: 'PATH', isCompoundPath: true }];
    // The same data is reported twice. Coming from another canvas it must leave the count at 0;
    // coming from the shown one it must be taken over.
    editor.editorOnSelected({ canvasId: 'other', selectedJSON: data, selectedLength: 1 });
    expect(editor.selected.num).toBe(0);
    editor.editorOnSelected({ canvasId: editor.currentId, selectedJSON: data, groupJSON: data[0], selectedLength: 1 });
    expect(editor.selected).toMatchObject({ num: 1, hasCompoundPath: true });
  });

  it('makes one picture for each change of an element', async () => {
    // The number of calls to this spy tells whether a picture was drawn anew or an earlier one was
    // used.
    const draw = vi.spyOn(editor.canvas!, 'exportObjThumbnail').mockResolvedValue({ data: '<svg/>' } as never);
    void editor.getThumbnail('a');
    // Asked while the first request is still under way, this one must share its drawing: one call
    // so far.
    expect(await editor.getThumbnail('a')).toMatch(/^data:image\/svg\+xml;base64,/);
    // An empty list marks the pictures of all elements as outdated, so the next request draws for
    // the second time.
    editor.setThumbnailsDirty([]);
    void editor.getThumbnail('a');
    expect(draw).toHaveBeenCalledTimes(2);
    draw.mockRejectedValue(new Error('lost'));
    editor.setThumbnailsDirty(['a']);
    // A drawing that fails gives an empty text instead of an error, and that result isn't kept:
    // the request after it draws again, which makes the fourth call.
    expect(await editor.getThumbnail('a')).toBe('');
    void editor.getThumbnail('a');
    expect(draw).toHaveBeenCalledTimes(4);
  });

  it('answers whoever still waits for a question that is closed', async () => {
    // Not awaited yet, as the promise stays open until the question is answered. If the reset
    // forgot it, the await below would hang until the test runs out of time.
    const answer = editor.updateFitSizeVisible(true);
    editor.resetCurrentState();
    expect(await answer).toBe(false);
  });
});

describe('smaller stores', () => {
  it('opens and closes the left panel', () => {
    const panel = useLeftPanelStore();
    panel.updateCurrentPanel('shapeList');
    // The second argument keeps the panel open when it is already active. Without it, as in the
    // last call, the same key closes the panel.
    panel.updateCurrentPanel('shapeList', true);
    expect(panel.leftSidePanelVisible).toBe(true);
    panel.updateCurrentPanel('shapeList');
    expect(panel).toMatchObject({ activePanel: '', leftSidePanelVisible: false });
  });

  it('shows the hover on a group once all of it is under the pointer', () => {
    const members = ['a', 'b'].map(id => ({ id, groupTag: 'g-1' }));
    const store = useCanvasStore();
    // The store learns from the tree which members a group has. Only then can it tell a group that
    // is wholly under the pointer from a part of it.
    store.updateTreeData([{ id: 'g', groupTag: 'g-1', children: members }]);
    const hovered = () => Object.keys(store.hoverData).filter(key => store.hoverData[key]!.isHover);
    store.updateHoverData([{ id: 'g', groupTag: 'g-1', children: members }]);
    // A group is found by its tag and a single element by its id. While the group is hovered, its
    // members are not.
    expect(hovered()).toEqual(['g-1']);
    // With only "b" left under the pointer, the hover has to pass from the group to that member.
    store.updateHoverData([{ id: 'g', groupTag: 'g-1', children: members.slice(1) }]);
    expect(hovered()).toEqual(['b']);
  });

  it('queues each error of the machine once, the newest first', () => {
    const store = useDeviceErrorStore();
    store.addErrorIgnoreList('C');
    // A is queued, then B goes before it. The second A changes nothing, not even the order; C is
    // ignored and the empty code is dropped.
    for (const code of ['A', 'B', 'A', 'C', '']) store.pushDeviceError({ code });
    expect(store.errorModalList.map(({ code }) => code)).toEqual(['B', 'A']);
  });

  it('restricts the arrange menu only while something is edited', () => {
    const { getEnabledByMenuKey } = useEditCapStore();
    // Null means that this store has no say about the entry, unlike false, which disables it.
    expect(getEnabledByMenuKey('flipX')).toBeNull();
    editor.updateSubEditMode({ subEditModel: 'VECTOR_EDITOR' });
    // While vectors are edited, flipping is off but aligning stays on. The mode "ADD" turns
    // aligning off as well.
    expect([getEnabledByMenuKey('flipX'), getEnabledByMenuKey('alignToLeft')]).toEqual([false, true]);
    editor.updateSubEditMode({ subEditModel: 'VECTOR_EDITOR', otherData: { mode: 'ADD' } });
    expect(getEnabledByMenuKey('alignToLeft')).toBe(false);
  });

  it('takes newer parameter schemes from a document, and only those', async () => {
    const saved: unknown[] = [];
    // Keeps what the store sends to be saved, so that the test can see which schemes were
    // accepted.
    host.answer = (event, data) => (event === 'SaveLocalParamScheme' ? saved.push(...data) : undefined);
    const store = useProcessingParamStore();
    const localList = [{ id: 'old', updateAt: 1 }, { id: 'new', updateAt: 9 }, { id: 'undated' }];
    store.updateParamSchemeList({ localList, cloudList: [{ id: 'x', associationId: 'old' }, { id: 'y' }] });
    // The cloud's "x" belongs to the local "old" and doesn't appear as an entry of its own. "y"
    // has no local partner and comes before the local ones.
    expect(store.paramSchemeList.map(({ id }) => id)).toEqual(['y', 'old', 'new', 'undated']);
    // All four come with the date 5. "old" has 1 and is replaced, "new" has 9 and stays, "undated"
    // counts as older, and "other" is unknown and therefore added.
    await store.importParamScheme(['old', 'new', 'undated', 'other'].map(id => ({ id, updateAt: 5 })));
    expect(saved).toMatchObject([{ id: 'old' }, { id: 'undated' }, { id: 'other' }]);
  });
});
