/*
 * Checks the operation stack by itself and then undo and redo on a whole test canvas. The canvas
 * tests import shapes, act on them, and compare ids, selection, groups or full states after
 * stepping back and forth. The largest one runs random user actions and compares a rounded
 * snapshot at every step. Many tests hinge on the difference between changes that add a step and
 * those made with `needRecord: false`, and on updateInitLog, which sets the state that lies
 * beneath the first step.
 */
import { cloneDeep } from 'lodash-es';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { inRandomRounds, type Random } from '../../../tests/helpers/random';
import { CANVAS_EVENT, CHANGE_LAYER_TYPE, UNDO_HISTORY_EVENT } from '../enums';
import type { PaintRecord } from '../model/record';
import { OperationStack } from './operation-stack';
import type { QCanvas } from './q-canvas';
import { createTestCanvas, shapeRecord } from './testing/test-canvas';

let canvas: QCanvas;
// Each test starts with an empty canvas and history; helpers read the shared variable when called,
// so they follow a replacement too.
beforeEach(() => {
  canvas = createTestCanvas();
});

const ids = () => canvas.getInteractiveElements().map(({ id }) => id);

describe('OperationStack', () => {
  it('keeps the newest records of its capacity and says when undo and redo change', () => {
    // With room for 3, the fourth push drops record 1. The four pushes give a single event, since
    // undo becomes possible at the first and nothing changes after that.
    const stack = new OperationStack<number>(3);
    const said = vi.fn();
    stack.on(UNDO_HISTORY_EVENT.CAN_DO_CHANGE, said);
    for (const record of [1, 2, 3, 4]) stack.push(record);
    expect(stack.undoStack).toEqual([2, 3, 4]);
    expect(said.mock.calls).toEqual([[true, false]]);
    // The first undo makes redo possible, the second changes neither answer, and the third empties
    // the undo side: two events for three calls.
    for (let i = 0; i < 3; i++) stack.undo();
    expect(said.mock.calls.slice(1)).toEqual([
      [true, true],
      [false, true],
    ]);
    // With nothing left to undo, `top` falls back to the initial operation.
    stack.initOperation = 0;
    expect(stack.top).toBe(0);
    stack.clear();
    expect(said).toHaveBeenLastCalledWith(false, false);
  });
});

const stops = [{ color: 0xff, alpha: 1, offset: 0 }];
const PAINTS: PaintRecord[] = [
  { paintType: 'color', color: 0x123456 },
  { paintType: 'gradient', gradient: { type: 'linear', angle: 30, stops } },
  { paintType: 'gradient', gradient: { type: 'radial', cx: 0.5, r: 0.4, stops } },
];

const LAYERS = ['#fe0002', '#00befe', '#2366ff'];

/**
 * Takes each element with a chance of one in three. If none is hit, the first element is selected,
 * so that the next action has something to work on; an empty canvas gives an empty selection.
 */
function selectSome(random: Random): void {
  const elements = canvas.getInteractiveElements();
  const some = elements.filter(() => random.below(3) === 0);
  canvas.updateSelectedByIds(some.length ? some : elements.slice(0, 1));
}

/**
 * An action may find nothing to do and add no step; the caller copes with that by watching the
 * length of the stack. Removal waits until there are more than six elements, which keeps the
 * canvas from running empty again and again.
 */
const whatUsersDo = (random: Random): (() => unknown)[] => [
  () =>
    canvas.importDisplayJSON(
      [shapeRecord('', { x: random.below(300), angle: random.below(360), layerTag: random.pick(LAYERS) })],
      { createNewID: true, autoSelected: random.below(2) === 0 },
    ),
  () => canvas.updateSelectedAttributes({ x: random.below(300), y: random.below(200) }),
  () => canvas.updateSelectedAttributes({ width: 5 + random.below(60) }),
  () => canvas.updateSelectedAttributes({ layerTag: random.pick(LAYERS), layerColor: random.pick(LAYERS) }),
  () => canvas.updateSelectedAttributes({ name: `Part ${random.below(9)}`, customData: { [random.below(3)]: 1 } }),
  () => canvas.updateSelectedAttributes({ fill: random.pick<PaintRecord>(PAINTS) }),
  () => canvas.translateSelected({ x: random.below(9), y: -random.below(9) }),
  () => canvas.createGroup(),
  () => canvas.breakGroup(),
  () => canvas.makeCompoundPath(),
  () => canvas.releaseCompoundPath(),
  () => canvas.toggleVisibleState(),
  () => canvas.toggleLockState(),
  () => canvas.changeSelectedLayer(random.pick(Object.values(CHANGE_LAYER_TYPE))),
  () =>
    canvas.importCopyPasteData(canvas.exportSelectedJSON({ texture: true })?.slice(0, 3), {
      groupTags: [...canvas.getSelectedGroupTags()],
      pasteGroupMap: canvas.getPasteGroupMap(),
    }),
  () => canvas.getInteractiveElements().length > 6 && canvas.removeSelected(),
];

describe('undo and redo', () => {
  /** Everything a user would miss; angles and places rounded to what can be seen. */
  function state() {
    // Undo may rebuild a number by another calculation, so tiny differences must not count:
    // 0.30000000000000004 and 0.3 both become 0.3.
    const round = (_key: string, value: unknown) => (typeof value === 'number' ? Number(value.toFixed(6)) + 0 : value);
    const elements = canvas.getInteractiveElements().map(element => element.toJSON(canvas.viewport, { texture: true }));
    // Sorting makes the comparison independent of the order in which the canvas lists its
    // elements. The check below demands distinct orders, as a tie would leave both this sorting
    // and the drawing order open.
    elements.sort((one, other) => one.zOrder! - other.zOrder!);
    expect(new Set(elements.map(({ zOrder }) => zOrder)).size).toBe(elements.length);
    const { layerMap, groupMap } = canvas;
    // The trip through JSON detaches the snapshot from the live maps, which later steps change,
    // and drops keys whose value is undefined.
    return JSON.parse(JSON.stringify({ elements, layerMap, groupMap }, round));
  }

  // The stored size already includes the scale: the circle measures 30 by 20 at either scale, and
  // tripling the scale gives 90 by 60.
  it.each([0.01, 1])('gives a circle stored at scale %d its size back, at any zoom', scale => {
    const record = shapeRecord('round', { type: 'CIRCLE', width: 30, height: 20, scale: { x: scale, y: scale } });
    canvas.importDisplayJSON([record]);
    const [circle] = canvas.getInteractiveElements();
    const sizes = () => [circle.width, circle.height].map(size => Number(size.toFixed(9)));
    canvas.setZoom(10);
    // The state is logged before and after the change, so one undo leads from the second record
    // back to the first.
    canvas.recordOperationLog([circle]);
    circle.scale.set(scale * 3);
    circle.transformUpdate!();
    canvas.recordOperationLog([circle]);
    canvas.undo();
    expect(sizes()).toEqual([30, 20]);
    canvas.redo();
    expect(sizes()).toEqual([90, 60]);
  });

  it('gives equal elements, groups and layers at every one of 200 random steps, back and forth', () =>
    inRandomRounds({ seed: 7, rounds: 1 }, random => {
      canvas = createTestCanvas();
      canvas.importDisplayJSON([shapeRecord('a'), shapeRecord('b', { x: 50, angle: 30 })], { needRecord: false });
      // Makes the two imported shapes the state beneath the first step; it is the first entry of
      // `states`.
      canvas.updateInitLog();

      const operations = whatUsersDo(random);
      // `states[n]` is the canvas with n steps on the undo stack, so the list is one longer than
      // the stack.
      const states = [state()];
      // Counts steps, not actions, as some actions add none. The stack must have room for 200, or
      // this loop would not end.
      while (canvas.operationStack.undoStack.length < 200) {
        const before = canvas.operationStack.undoStack.length;
        selectSome(random);
        random.pick(operations)();
        if (canvas.operationStack.undoStack.length > before) states.push(state());
      }
      // Fails if one action has added two steps: just one state would have been noted for them.
      expect(canvas.operationStack.undoStack.length).toBe(states.length - 1);
      // The last state is the present one. With 200 steps there are 201 states, and the first undo
      // must give `states[199]`.
      for (let step = states.length - 2; step >= 0; step--) {
        canvas.undo();
        expect(state(), `undone to step ${step}`).toEqual(states[step]);
      }
      for (let step = 1; step < states.length; step++) {
        canvas.redo();
        expect(state(), `redone to step ${step}`).toEqual(states[step]);
      }
    }));

  // Three steps are made: import, group and removal. The first undo brings the elements back, and
  // the other two undo the grouping and the import.
  it('removes what was drawn and brings back what was deleted, with its id, group and selection', () => {
    canvas.importDisplayJSON([shapeRecord('a'), shapeRecord('b')]);
    canvas.createGroup();
    const [tag] = canvas.selectedGroupTags;
    canvas.removeSelected();
    expect(ids()).toEqual([]);
    canvas.undo();
    expect(ids()).toEqual(['a', 'b']);
    expect(canvas.getElementsByGroupTag(tag)).toHaveLength(2);
    expect(canvas.selected).toHaveLength(2);
    expect(canvas.selectedGroupTags).toEqual([tag]);
    canvas.undo();
    canvas.undo();
    expect(ids()).toEqual([]);
    expect(canvas.canUndo).toBe(false);
  });

  it('keeps elements that came without a step of their own, whatever is undone', () => {
    canvas.importDisplayJSON([shapeRecord('opened', { x: 5 })], { needRecord: false });
    canvas.updateInitLog();
    canvas.importDisplayJSON([shapeRecord('pasted')], { needRecord: false });
    // The only step in this test. `pasted` came after updateInitLog and without a step, yet the
    // undo must not take it away.
    canvas.removeElements(['opened'], true);
    canvas.undo();
    expect(ids().sort()).toEqual(['opened', 'pasted']);
    expect(canvas.getElementById('opened')!.x).toBe(5);
    canvas.redo();
    expect(ids()).toEqual(['pasted']);
  });

  it('forgets what came and went without steps, whatever is undone', () => {
    canvas.importDisplayJSON([shapeRecord('opened')], { needRecord: false });
    canvas.updateInitLog();
    canvas.importDisplayJSON([shapeRecord('kept'), shapeRecord('dropped')], { needRecord: false });
    // Removal records nothing by default, so `dropped` leaves without a step. The change of x is
    // what undo and redo go through, and neither may bring `dropped` back.
    canvas.removeElements(['dropped']);
    canvas.recordOperationLog([], { needRecord: false });
    canvas.updateSelectedAttributes({ x: 50 }, ['opened']);
    canvas.undo();
    expect(ids().sort()).toEqual(['kept', 'opened']);
    canvas.redo();
    expect(ids().sort()).toEqual(['kept', 'opened']);
  });

  it('keeps what came without a step above what it lies on, in every state', () => {
    const upwards = () => [...canvas.getInteractiveElements()].sort((a, b) => a.zOrder - b.zOrder).map(({ id }) => id);
    canvas.importDisplayJSON([shapeRecord('a'), shapeRecord('b')], { needRecord: false });
    canvas.updateInitLog();
    canvas.importDisplayJSON([shapeRecord('c')]);
    canvas.removeElements(['a'], true);
    canvas.importDisplayJSON([shapeRecord('new')], { needRecord: false });
    // Two steps exist, the import of `c` and the removal of `a`; `new` came last without one.
    // Undoing gives `a` back, then takes `c` away, and `new` stays on top throughout.
    const states = [upwards()];
    while (canvas.canUndo) {
      canvas.undo();
      states.push(upwards());
    }
    while (canvas.canRedo) canvas.redo();
    expect([...states, upwards()].map(String)).toEqual(['b,c,new', 'a,b,c,new', 'a,b,new', 'b,c,new']);
  });

  it('brings an element back with what was changed without a step before it was deleted', () => {
    canvas.importDisplayJSON([shapeRecord('a')]);
    // The name is set on the element directly and logged without a step. The undo must therefore
    // restore the element as it was just before its removal, not as it was imported.
    canvas.getElementById('a')!.name = 'New';
    canvas.recordOperationLog([canvas.getElementById('a')!], { needRecord: false });
    canvas.removeElements(['a'], true);
    canvas.undo();
    expect(canvas.getElementById('a')!.name).toBe('New');
  });

  it('selects a group as a group again, and no group that is gone', () => {
    canvas.importDisplayJSON([shapeRecord('a'), shapeRecord('b')]);
    canvas.createGroup();
    const groups = [...canvas.selectedGroupTags];
    canvas.toPath();
    expect(canvas.selected.map(({ type }) => type)).toEqual(['PATH', 'PATH']);
    expect(canvas.selectedGroupTags).toEqual(groups);
    canvas.undo();
    expect(canvas.selectedGroupTags).toEqual(groups);
    // breakGroup records the tags of the broken groups as the next selected ones. After redo those
    // groups no longer exist, so both elements are selected but no group tag is.
    canvas.breakGroup();
    canvas.undo();
    canvas.redo();
    expect(canvas.selected).toHaveLength(2);
    expect(canvas.selectedGroupTags).toEqual([]);
  });

  it('shares the text of pictures between records', () => {
    const base64 = `data:image/png;base64,${'A'.repeat(10)}`;
    canvas.importDisplayJSON([shapeRecord('a', { customData: { picture: base64 } })]);
    const [first] = canvas.operationStack.undoStack;
    // cloneDeep returns a plain string as it is, so cloning a record makes no second copy of the
    // picture data.
    expect(cloneDeep(first.curAttributes!.get('a')!.customData!.picture)).toBe(base64);
  });

  it('leaves the elements alone when a record undoes itself', () => {
    canvas.importDisplayJSON([shapeRecord('a')]);
    const onUndo = vi.fn(() => ({ skipRedraw: true }));
    canvas.recordOperationLogWithProps(canvas.selected, { onUndo });
    // Changed after the record was made: if the undo redrew the elements from records, 77 would be
    // lost. `skipRedraw` in the answer of `onUndo` prevents that.
    canvas.getElementById('a')!.x = 77;
    canvas.undo();
    expect(onUndo).toHaveBeenCalledOnce();
    expect(canvas.getElementById('a')!.x).toBe(77);
  });

  it('gives one action one id and tells the editor of each step', () => {
    const tags: unknown[] = [];
    // Plays the part of the editor, which answers a new step through the callback; the answer must
    // reach the callback given to recordOperationLog.
    canvas.on(CANVAS_EVENT.HISTORY_ADD, ({ actionTag, callback }) => {
      tags.push(actionTag);
      callback('entry');
    });
    const tag = canvas.generatorRecordId();
    // The id stays the same until a step has used it, so several calls within one action agree.
    // After the step the next call gives a new one.
    expect(canvas.generatorRecordId()).toBe(tag);
    const callback = vi.fn();
    canvas.recordOperationLog([], { actionTag: tag, callback });
    expect(tags).toEqual([tag]);
    expect(callback).toHaveBeenCalledWith('entry');
    expect(canvas.generatorRecordId()).not.toBe(tag);
  });
});
