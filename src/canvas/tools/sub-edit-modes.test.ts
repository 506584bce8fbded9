// @vitest-environment happy-dom
import EventEmitter from 'eventemitter3';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { PathElement } from '../model/path-element';
import { COMPOUND_PATH_EDIT_PLUGIN_CONFIG } from './settings';
import { openCanvas } from './testing/open-canvas';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
  // The settings are one object shared by all tests, so a hook left in it would be called in the
  // next one.
  delete COMPOUND_PATH_EDIT_PLUGIN_CONFIG.lifecycle;
});

/**
 * Three separate triangles, each 40 high, together from 10 to 50 in height; the tests on heights
 * below count from this.
 */
const dPath = 'M10,10L50,10L50,50ZM100,10L150,10L150,50ZM200,10L250,10L250,50Z';

describe('editing a compound path', () => {
  function open() {
    const page = openCanvas();
    const { canvas } = page;
    canvas.addDisplayToContainerByJSON([
      { id: 'a', type: 'PATH', dPath, x: 10, y: 10, isFill: true },
      { id: 'b', type: 'RECT', x: 5, y: 100, width: 10, height: 10 },
    ]);
    canvas.updateInitLog();
    const target = () => canvas.getElementById('a') as unknown as PathElement;
    const contours = () => canvas.getSelectionActiveTargets() as unknown as PathElement[];
    // A step goes by its cmd, or by its type where it has no cmd.
    const steps = () => canvas.operationStack.undoStack.map(({ cmd, type }) => cmd ?? type);
    const edit = () => canvas.updateSubEditMode('COMPOUND_PATH_EDIT', { target: 'a' });
    return { ...page, target, contours, steps, edit };
  }

  it('keeps its place in the drawing order when later steps are undone', () => {
    const { canvas, edit } = open();
    const order = () => canvas.exportCanvasJSON().map(({ id, zOrder }) => `${id}${zOrder}`);
    canvas.updateSelectedByIds(['a']);
    canvas.changeSelectedLayer('TOP');
    edit();
    canvas.onEsc();
    const before = order();
    canvas.updateSelectedByIds(['b']);
    canvas.importDisplayJSON([{ id: 'c', type: 'RECT', width: 10, height: 10 }]);
    // The new rectangle lands right above the selected b, at 2, with the path over it at 3.
    // Undoing the import must then find the path where the finished edit had put it back.
    expect(order()).toEqual(['a3', 'c2', 'b1']);
    canvas.undo();
    expect(order()).toEqual(before);
  });

  it('takes it apart and leaves it as it was', () => {
    const { canvas, target, contours, edit } = open();
    // The transform is cloned, since a live one could change along with the element and would then
    // equal itself whatever happened.
    const before = { d: target().dPath, zOrder: target().zOrder, place: target().localTransform.clone() };
    const hook = vi.fn();
    COMPOUND_PATH_EDIT_PLUGIN_CONFIG.lifecycle = { onStartEdit: hook };
    edit();
    // The contours become elements of their own, stacked from 1 in their order in the path, each
    // named after the first eight characters of its id.
    expect(contours().map(({ name, id, zOrder }) => [name === `Contour ${id.slice(0, 8)}`, zOrder])).toEqual([
      [true, 1],
      [true, 2],
      [true, 3],
    ]);
    // During the edit the path itself lies below everything at -1, and the display layer is
    // dimmed.
    expect([target().zOrder, canvas.viewport.displayLayer.alpha]).toEqual([-1, 0.3]);
    expect(hook).toHaveBeenCalledWith({ type: 'startedit', id: 'a', contourNum: 3, isByHistory: false });
    canvas.onEsc();
    expect([canvas.subEditMode, canvas.viewport.displayLayer.alpha]).toEqual([undefined, 1]);
    expect({ d: target().dPath, zOrder: target().zOrder, place: target().localTransform }).toEqual(before);
    // The path and the rectangle: the three contours must not stay behind as elements.
    expect(canvas.viewport.getInteractiveElements()).toHaveLength(2);
  });

  it('moves one contour, and undoes into and out of the edit', () => {
    const { canvas, target, contours, steps, edit, drag } = open();
    const before = target().dPath;
    edit();
    const ids = contours().map(({ id }) => id);
    // Takes the second triangle, whose upper right corner is at 150, 10, and moves it down by 50.
    // It then reaches from 60 to 100, which makes the whole path 90 high instead of 40.
    drag([145, 15], [145, 40], [145, 65]);
    canvas.onEsc();
    const after = target().dPath;
    expect(after).not.toBe(before);
    expect(target().getLocalBounds().height).toBeCloseTo(90);
    expect(steps()).toEqual(['StartCompoundPathEdit', 'translate', 'EndCompoundPathEdit']);

    canvas.undo();
    // Undoing the end opens the edit again, and the contours come back under the ids they had
    // before.
    expect([canvas.subEditMode, contours().map(({ id }) => id)]).toEqual(['COMPOUND_PATH_EDIT', ids]);
    canvas.undo();
    // The edit is still open here, yet the path already has its old height: it follows its
    // contours at each step, not just at the end.
    expect(target().getLocalBounds().height).toBeCloseTo(40);
    canvas.undo();
    expect([canvas.subEditMode, target().dPath]).toEqual([undefined, before]);
    expect(canvas.viewport.getInteractiveElements()).toHaveLength(2);
    // Start, move and end once more, which must lead to the same path as the first time.
    for (let i = 0; i < 3; i++) canvas.redo();
    expect(target().getLocalBounds().height).toBeCloseTo(90);
    expect(canvas.viewport.getInteractiveElements()).toHaveLength(2);
  });

  it('removes and pastes contours, one step each', () => {
    const { canvas, contours, steps, edit, target } = open();
    edit();
    const [first] = contours();
    const copy = first.toJSON(canvas.viewport);
    canvas.selected = [first] as never;
    canvas.removeSelected();
    expect(contours()).toHaveLength(2);
    // The same JSON twice must give two contours, both selected, in one step.
    canvas.onPaste([copy, copy]);
    expect([contours().length, canvas.selected.length]).toEqual([4, 2]);
    expect(steps()).toEqual(['StartCompoundPathEdit', 'CompoundPathEditRemovePaths', 'CompoundPathEditAddPaths']);
    // Takes back the paste, then the removal, so the first contour returns under its old id.
    canvas.undo();
    canvas.undo();
    expect(contours().map(({ id }) => id)).toContain(first.id);
    expect(contours()).toHaveLength(3);
    canvas.redo();
    canvas.redo();
    canvas.onEsc();
    // Three contours, less the removed one, plus the two pasted.
    expect([...target().pathData.iterateContours()]).toHaveLength(4);
  });

  it('removes a path without contours, and brings it back', () => {
    const { canvas, edit, target, contours } = open();
    edit();
    // During the edit this takes the contours only; the rectangle survives the removal, as the
    // check below shows.
    canvas.selectAll();
    canvas.removeSelected();
    // With no contour left there is nothing to put together, and the path goes from the canvas
    // altogether.
    canvas.onEsc();
    expect(canvas.viewport.getInteractiveElements().map(({ id }) => id)).toEqual(['b']);
    // The first undo reopens the edit without contours, the second brings the three back.
    canvas.undo();
    canvas.undo();
    expect(contours()).toHaveLength(3);
    canvas.onEsc();
    expect([...target().pathData.iterateContours()]).toHaveLength(3);
  });
});

describe('the tool for lead-in lines', () => {
  // Stands in for the tool of a device extension. It has to be an emitter, since the mode listens
  // to it from start to end, and it has to keep `mode` up to date, because the steps record what
  // they read there after each change.
  class Tool extends EventEmitter {
    readonly name = 'TangentLineEditPlugin';
    mode = '';
    updateMode = vi.fn((mode: string) => void (this.mode = mode));
    onEsc = vi.fn();
    /**
     * The snapshot carries the mode at the moment it is taken, which shows below that it was taken
     * before the change.
     */
    dataBeforeExitToStable = () => ({ lines: this.mode });
  }

  it('comes from the device extension; undo brings back its mode', () => {
    const tool = new Tool();
    const { canvas } = openCanvas({ extConfig: { getPlugin: () => tool } });
    // Without a mode the tool starts in DRAW. The second call finds the mode already open and only
    // updates it.
    canvas.updateSubEditMode('TANGENT_LINE_EDIT', {});
    canvas.updateSubEditMode('TANGENT_LINE_EDIT', { mode: 'CLEAR' });
    canvas.finishCurMode();
    expect(canvas.operationStack.undoStack.map(({ action }) => action)).toEqual([
      'EnterTangentLineMode',
      'UpdateTangentLineMode',
      'ExitTangentLineMode',
    ]);
    canvas.undo();
    // The step of the exit noted CLEAR before the tool was let go, so undo enters with that and
    // not with DRAW.
    expect([canvas.subEditMode, tool.mode]).toEqual(['TANGENT_LINE_EDIT', 'CLEAR']);
    canvas.undo();
    // Undoing the update hands the tool its former mode together with the snapshot from that time.
    expect(tool.updateMode).toHaveBeenLastCalledWith('DRAW', expect.objectContaining({ modeInfo: { lines: 'DRAW' } }));
    canvas.undo();
    expect([canvas.subEditMode, canvas.operationStack.redoStack.length]).toEqual([undefined, 3]);
    for (let i = 0; i < 3; i++) canvas.redo();
    // Leaving does not touch the mode of the tool, so CLEAR from the second redo remains.
    expect([canvas.subEditMode, tool.mode, canvas.canRedo]).toEqual([undefined, 'CLEAR', false]);
  });

  it('is not entered without an extension', () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const { canvas } = openCanvas();
    canvas.updateSubEditMode('TANGENT_LINE_EDIT', {});
    // The failed start goes back to selecting without a record, so there is nothing to undo.
    expect([canvas.subEditMode, canvas.canUndo]).toEqual([undefined, false]);
  });
});
