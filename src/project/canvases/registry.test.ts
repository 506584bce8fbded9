// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { CanvasRendererLike } from '@/canvas/contracts';
import { CANVAS_EVENT, MODE_EVENT, SUB_EDIT_MODE, TRANSFORMER_EVENT } from '@/canvas/enums';
import { shapeRecord } from '@/canvas/q-canvas/testing/test-canvas';
import { WorkerManager } from '@/canvas/q-canvas/worker-manager';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { useEditorStore } from '../stores/editor-store';
import { openEditor } from '../testing/open-editor';
import { provideDrawingParts } from './drawing-parts';
import { GlobalCanvasEventHandlers } from './event-manager';
import { QCanvasManager } from './registry';

const renderer = { attach: vi.fn(), show: vi.fn(), release: vi.fn(), resize: vi.fn(), extract: vi.fn() };
/**
 * Set anew before each test, as the spies are restored after each.
 */
let host: ReturnType<typeof watchStores>;

/** What the canvases tell the project's stores. */
function watchStores() {
  // `setThumbnailsDirty` is only watched and still does its work; the other spies replace the
  // methods, so neither the tree nor the recovery records are really touched.
  const [editor, recorder] = [useEditorStore(), useCloudStorageActionStore()];
  return {
    editor,
    updateTree: vi.spyOn(editor, 'updateTree').mockReturnValue(),
    handleNewDisplayAdd: vi.spyOn(editor, 'handleNewDisplayAdd').mockResolvedValue(undefined as never),
    setThumbnailsDirty: vi.spyOn(editor, 'setThumbnailsDirty'),
    recordDisplayAddAction: vi.spyOn(recorder, 'recordDisplayAddAction').mockReturnValue(),
    recordDisplayRemoveAction: vi.spyOn(recorder, 'recordDisplayRemoveAction').mockReturnValue(),
    recordDisplayUpdateAction: vi.spyOn(recorder, 'recordDisplayUpdateAction').mockReturnValue(),
  };
}

beforeEach(async () => {
  // Awaited before the fake timers start, since nothing would advance a timer it might wait for.
  await openEditor('test-project', false);
  provideDrawingParts({ renderer: renderer satisfies CanvasRendererLike });
  // Comes after the editor has been opened, so the calls made while opening aren't counted.
  host = watchStores();
  vi.useFakeTimers();
});
afterEach(() => {
  // The canvases go while time is still faked, so a debounced reaction left over from a test can't
  // run in the next one.
  QCanvasManager.destroyAll();
  QCanvasManager.id = '';
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe('the canvases of a project', () => {
  it('are drawn one at a time by one renderer, which outlives them', () => {
    // Adding doesn't start a canvas. Setting the manager's `id` does, and it stops the one before.
    const [front, back] = [QCanvasManager.add('front'), QCanvasManager.add('back')];
    QCanvasManager.id = 'front';
    expect([front.started, back.started]).toEqual([true, false]);
    QCanvasManager.id = 'back';
    expect([front.started, back.started]).toEqual([false, true]);
    expect(renderer.show).toHaveBeenLastCalledWith(back.app.stage);
    expect(front.viewport.pause).toBe(true);
    QCanvasManager.delete('front');
    // Only the stage of the deleted canvas is released; the renderer itself goes on with the
    // other.
    expect(renderer.release).toHaveBeenCalledWith(front.app.stage);
    expect(QCanvasManager.getAllCanvasIds()).toEqual(['back']);
  });

  it('are opened from the document and counted', () => {
    const displays = [shapeRecord('a'), shapeRecord('b')];
    QCanvasManager.deserialize([{ id: 'one', title: 'One', layerData: {}, groupData: {}, displays }]);
    // `toMatchObject` checks the single M and leaves the other commands of the shape open.
    expect(QCanvasManager.getDisplaysInfo(['a'], 'one').commandInfo).toMatchObject({ M: 1 });
    expect(QCanvasManager.getDisplaysInfo('all', 'gone')).toEqual({ totalPoints: 0, commandInfo: {} });
  });

  it('repeat their events for the whole page', () => {
    const heard = vi.fn();
    // The emitter is shared by the whole page and outlives the test, so `once` keeps the listener
    // from hearing later tests.
    GlobalCanvasEventHandlers.getInstance().once(CANVAS_EVENT.ZOOMED, heard);
    QCanvasManager.add('one').emit(CANVAS_EVENT.ZOOMED, 2);
    expect(heard).toHaveBeenCalledWith(2);
  });
});

describe('the editor', () => {
  it('hears of every addition at once, and refreshes its tree twice for a burst', () => {
    const canvas = QCanvasManager.add('one');
    for (const id of ['a', 'b', 'c']) canvas.importDisplayJSON([shapeRecord(id)], { autoSelected: false });
    expect(host.handleNewDisplayAdd).toHaveBeenCalledTimes(3);
    // Forgets the refreshes made during the burst, so the one counted below is the one that ends
    // it. The 2000 ms exceed both `SHORT` and `LONG`.
    host.updateTree.mockClear();
    vi.advanceTimersByTime(2000);
    expect(host.updateTree).toHaveBeenCalledTimes(1);
  });

  it('hears once of a drawing, however many elements it has', () => {
    QCanvasManager.add('one').importDisplayJSON([shapeRecord('a'), shapeRecord('b')]);
    expect(host.handleNewDisplayAdd).toHaveBeenCalledOnce();
    // Both elements arrive in the one call, in the order of the drawing.
    const { data } = host.handleNewDisplayAdd.mock.calls[0][0];
    expect(data.map(({ id }) => id)).toEqual(['a', 'b']);
  });

  it('misses no element of a burst of changes', () => {
    const canvas = QCanvasManager.add('one');
    canvas.importDisplayJSON([shapeRecord('a'), shapeRecord('b')]);
    // Lets the reactions to the import pass, so that only the changes below are counted.
    vi.advanceTimersByTime(2000);
    host.recordDisplayUpdateAction.mockClear();
    // Fake time stands still between these calls, so they form one burst. The selection moves from
    // `a` to `b` meanwhile, and a reaction that read only the final selection would lose `a`.
    canvas.updateSelectedAttributes({ name: 'first' }, ['a']);
    canvas.updateSelectedAttributes({ name: 'second' }, ['b']);
    canvas.updateSelectedByIds(['a']);
    canvas.translateSelected({ x: 5, y: 0 });
    canvas.updateSelectedByIds(['b']);
    // Just beyond the 150 ms of `SHORT`.
    vi.advanceTimersByTime(200);
    expect(host.recordDisplayUpdateAction).toHaveBeenCalledOnce();
    const { data } = host.recordDisplayUpdateAction.mock.calls[0][0];
    // Sorted, because the order of the records doesn't matter here.
    expect(data.map(({ id, name }) => [id, name]).sort()).toEqual([
      ['a', 'first'],
      ['b', 'second'],
    ]);
    // The move came after the renaming of `a`, so this shows that the record holds its latest
    // state and not that of the first event.
    expect(data.find(({ id }) => id === 'a')?.x).toBeCloseTo(5);
  });

  it('keeps changes inside an edited element from the cloud, but for additions', () => {
    const canvas = QCanvasManager.add('one');
    // In this mode `ableToSyncCloudStorage` lets only the action 'add' through, so the addition is
    // recorded and the plain removal is not.
    host.editor.subOpMode = SUB_EDIT_MODE.COMPOUND_PATH_EDIT;
    canvas.importDisplayJSON([shapeRecord('a')]);
    canvas.removeElements(['a']);
    expect(host.recordDisplayAddAction).toHaveBeenCalledOnce();
    expect(host.recordDisplayRemoveAction).not.toHaveBeenCalled();
    canvas.importDisplayJSON([shapeRecord('b')]);
    // `forceUploadCloud` has the removal recorded even in this mode.
    canvas.removeElements(['b'], false, true, { forceUploadCloud: true });
    expect(host.recordDisplayRemoveAction).toHaveBeenCalledWith({ id: 'one', displayIds: ['b'] });
  });

  it('has the recovery copy follow a text while it is typed', () => {
    const canvas = QCanvasManager.add('one');
    canvas.importDisplayJSON([shapeRecord('a')]);
    canvas.updateSelectedByIds(['a']);
    vi.advanceTimersByTime(2000);
    host.recordDisplayUpdateAction.mockClear();
    host.editor.subOpMode = SUB_EDIT_MODE.TEXT_EDIT;
    // The key `text` makes `changesText` true, and the change then counts as an 'add', which text
    // editing lets through. With another key, such as `name`, nothing would be recorded.
    canvas.transformer.emit(TRANSFORMER_EVENT.TRANSFORM_CHANGE, { text: 'Dear' });
    vi.advanceTimersByTime(200);
    expect(host.recordDisplayUpdateAction).toHaveBeenCalledOnce();
  });

  it('refreshes all thumbnails when a mode is left, not for lead-in lines', () => {
    const canvas = QCanvasManager.add('one');
    // The sub mode does change here, but entering this one is exempt from marking thumbnails.
    canvas.emit(MODE_EVENT.CHANGE, 'SELECT', SUB_EDIT_MODE.TANGENT_LINE_EDIT);
    expect(host.setThumbnailsDirty).not.toHaveBeenCalled();
    // Compared with the mode that the first event stored, this is a change again. The empty list
    // names no single element.
    canvas.emit(MODE_EVENT.CHANGE, 'SELECT', SUB_EDIT_MODE.TEXT_EDIT);
    expect(host.setThumbnailsDirty).toHaveBeenCalledWith([]);
  });
});

describe('outlines', () => {
  it('treat closed shapes without an area as lines, and let the polygon worker go', async () => {
    // Texts serve as point lists here, and only 'flat' has the area 0.
    const clipper = {
      area: vi.fn(async ({ points }) => (points === 'flat' ? 0 : 4)),
      scaleOffsetPoints: vi.fn(async () => 'grown'),
      boolCalculate: vi.fn(),
      destroy: vi.fn(),
    };
    const outline = { genOutline: vi.fn(async () => 'M0,0'), destroy: vi.fn() };
    WorkerManager.provide({ clipper: () => clipper as never, outline: () => outline });
    const vectorData = { openPathPointsList: ['open'], closePathPointsList: ['flat', 'square'] } as never;
    expect(await QCanvasManager.getOutlinePath({ vectorData }, 2)).toBe('M0,0');
    // `getOutlinePath` changes the object it is given: 'flat' has moved behind 'open', and
    // 'square' alone stays closed.
    expect(vectorData).toMatchObject({ openPathPointsList: ['open', 'flat'], closePathPointsList: ['square'] });
    expect(clipper.destroy).toHaveBeenCalledOnce();
    clipper.scaleOffsetPoints.mockClear();
    // The same info again, but an offset of 0 leaves the clipper out.
    await QCanvasManager.getOutlinePath({ vectorData }, 0);
    expect(clipper.scaleOffsetPoints).not.toHaveBeenCalled();
  });
});
