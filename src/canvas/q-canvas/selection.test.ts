/*
 * Sends made-up pointer events and direct calls to a test canvas and checks what ends up selected,
 * hovered or drawn. Before each test a new canvas gets the same three shapes, so positions in the
 * tests refer to that layout: (15, 15) lies on a, (15, 55) on b, (105, 15) on c, and (300, 200) on
 * empty ground. The `pointer` helpers go through the interaction of the canvas app, while some
 * tests call the selection methods themselves to reach one rule without a gesture.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { CANVAS_EVENT, EDIT_MODE } from '../enums';
import type { ScenePointerEvent, SourcePointerEvent } from '../scene';
import type { QCanvas } from './q-canvas';
import { createTestCanvas, shapeRecord } from './testing/test-canvas';

let canvas: QCanvas;
/**
 * Sorted, so that the assertions don't depend on the order in which elements were selected.
 */
const selectedIds = () => canvas.selected.map(({ id }) => id).sort();

/** a and b in a group on the left, c alone on the right. */
beforeEach(() => {
  canvas = createTestCanvas();
  canvas.importDisplayJSON([
    shapeRecord('a', { x: 10, y: 10 }),
    shapeRecord('b', { x: 10, y: 50 }),
    shapeRecord('c', { x: 100, y: 10 }),
  ]);
  canvas.createGroup(['a', 'b']);
  // Drops whatever importing and grouping have selected; the tests count on an empty selection at
  // the start.
  canvas.clearSelected();
});

/**
 * Describes a mouse with its first button down and no modifier keys. `more` is spread last, so a
 * test names only what differs, such as `shiftKey` or `button`.
 */
function source(x: number, y: number, more: Partial<SourcePointerEvent> = {}): SourcePointerEvent {
  return {
    type: 'pointer',
    pointerId: 1,
    pointerType: 'mouse',
    button: 0,
    buttons: 1,
    shiftKey: false,
    ctrlKey: false,
    altKey: false,
    metaKey: false,
    clientX: x,
    clientY: y,
    timeStamp: 0,
    ...more,
  };
}

/** What a user's pointer does to the canvas. */
const pointer = {
  press: (x: number, y: number, more?: Partial<SourcePointerEvent>) =>
    canvas.app.interaction.pointerDown(source(x, y, more), { x, y }),
  move: (x: number, y: number, more?: Partial<SourcePointerEvent>) =>
    canvas.app.interaction.pointerMove(source(x, y, more), { x, y }),
  release: (x: number, y: number, more?: Partial<SourcePointerEvent>) =>
    canvas.app.interaction.pointerUp(source(x, y, more), { x, y }),
  // Calls its siblings through `this`, so it has to be called as `pointer.click` and not passed on
  // as a bare function.
  click(x: number, y: number, more?: Partial<SourcePointerEvent>) {
    this.press(x, y, more);
    this.release(x, y, more);
  },
  // There is a single move between press and release, straight to the end point.
  drag(x: number, y: number, toX: number, toY: number, more?: Partial<SourcePointerEvent>) {
    this.press(x, y, more);
    this.move(toX, toY, more);
    this.release(toX, toY, more);
  },
};

describe('clicking', () => {
  it('selects an element with its group, and nothing on empty ground', () => {
    pointer.click(15, 15);
    expect(selectedIds()).toEqual(['a', 'b']);
    // Two elements are selected but one tag, since the tags count groups and not members.
    expect(canvas.selectedGroupTags).toHaveLength(1);
    pointer.click(105, 15);
    expect(selectedIds()).toEqual(['c']);
    expect(canvas.selectedGroupTags).toEqual([]);
    pointer.click(300, 200);
    expect(selectedIds()).toEqual([]);
  });

  it('takes an element whose line is as near as the page allows, in pixels of the screen', () => {
    canvas.hitPadding = 3;
    canvas.viewport.scale.set(2);
    canvas.importDisplayJSON([shapeRecord('behind', { x: 90, y: 0, width: 100, height: 100 })]);
    const at = (x: number, y: number) => canvas.getPenetrableElement({ point: { x, y } })?.id;
    // The padding is in screen pixels, so at scale 2 the 3 pixels are 1.5 units. The edge of c at
    // 100 is therefore caught from 98.5 on: 98.6 finds c, 98.4 the shape behind it. That shape
    // begins at 90 and is caught from 88.5 on.
    expect([at(98.6, 15), at(98.4, 15), at(88.6, 50), at(88.4, 50)]).toEqual(['c', 'behind', 'behind', undefined]);
  });

  it('adds and removes whole groups while the multi-select key is held', () => {
    pointer.click(105, 15);
    pointer.click(15, 15, { shiftKey: true });
    expect(selectedIds()).toEqual(['a', 'b', 'c']);
    // For a grouped element the remembered key is the tag of its group, not the id that was
    // clicked.
    expect(canvas.lastSelectedKey).toBe(canvas.selectedGroupTags[0]);
    // This lands on b although the group was added through a; any member takes the whole group
    // out.
    pointer.click(15, 55, { shiftKey: true });
    expect(selectedIds()).toEqual(['c']);
  });

  it('passes the press on to the selection frame, so that the same press drags', () => {
    const pressed = vi.fn();
    canvas.transformer.on('pointerdown', pressed);
    pointer.press(105, 15);
    expect(pressed).toHaveBeenCalledOnce();
    expect(canvas.transformer.isPointDown).toBe(true);
    pointer.release(105, 15);
    expect(canvas.transformer.isPointDown).toBe(false);
  });

  it('clears by touch only when the finger has left, and not in multi-select mode after a move', () => {
    pointer.click(105, 15);
    // The press alone must leave the selection as it is, because a touch may still turn into
    // another gesture.
    pointer.press(300, 200, { pointerType: 'touch' });
    expect(selectedIds()).toEqual(['c']);
    pointer.release(300, 200, { pointerType: 'touch' });
    expect(selectedIds()).toEqual([]);

    canvas.isMultiSelectMode = true;
    pointer.click(105, 15);
    pointer.press(300, 200);
    // Moved by 5, the pointer no longer counts as clicking and the selection stays; moved by 4
    // further down, it still clears.
    pointer.release(305, 200);
    expect(selectedIds()).toEqual(['c']);
    pointer.press(300, 200);
    pointer.release(304, 200);
    expect(selectedIds()).toEqual([]);
  });

  it('takes another key when the page says so, and Shift for a name it does not know', () => {
    const byControl = createTestCanvas({ shortcutKeyConfig: { multiSelectKey: 'Control' } });
    expect(byControl.multiKey).toBe('ctrlKey');
    // Plain objects inherit `toString`, so a bare lookup in a table of key names would find a
    // function instead of nothing.
    expect(createTestCanvas({ shortcutKeyConfig: { multiSelectKey: 'toString' } }).multiKey).toBe('shiftKey');
  });

  it('lists what lies under a right click, locked elements too', () => {
    canvas.importDisplayJSON([shapeRecord('below', { x: 100, y: 10, lockState: true, enableTransform: false })]);
    pointer.click(105, 15);
    // The right press is emitted on the selection frame itself. `eventAt` is spread last and
    // supplies the scene's side of the event, with a position and button that match the source.
    canvas.transformer.emit('pointerdown', { ...source(105, 15, { button: 2 }), ...eventAt(105, 15, 2) });
    const ids = canvas.exportPenetrableJSONTree().map(({ id }) => id);
    expect(ids.sort()).toEqual(['below', 'c']);
  });
});

function eventAt(x: number, y: number, button = 0): Partial<ScenePointerEvent> {
  // Just enough of a scene event for the handlers: `clone` gives a plain point, and the local
  // position is the global one, whichever node is asked for.
  const global = { x, y, clone: () => ({ x, y }) } as ScenePointerEvent['global'];
  return { global, button, pointerId: 1, pointerType: 'mouse', getLocalPosition: (() => ({ x, y })) as never };
}

describe('selecting an area', () => {
  it('takes the whole group of whatever it touches', () => {
    // Dragged from the lower right to the upper left, so start and end come in reverse order. The
    // frame begins at y 45 and meets b at y 50; a comes along as a member of the same group.
    pointer.drag(200, 200, 5, 45);
    expect(selectedIds()).toEqual(['a', 'b']);
    expect(canvas.selectedGroupTags).toHaveLength(1);
    expect(canvas.isFrameSelectMode).toBe(true);
  });

  it('takes only the topmost element when the frame is as thin as a click', () => {
    canvas.importDisplayJSON([shapeRecord('on top', { x: 100, y: 10 })], { autoSelected: false });
    // The frame is 4 pixels wide and 200 high: one thin side is enough to make it a click. At 5
    // pixels, in the next call, it is a real frame and takes both shapes.
    canvas.selectAreaElements({ x: 105, y: 0 }, { x: 109, y: 200 });
    expect(selectedIds()).toEqual(['on top']);
    canvas.selectAreaElements({ x: 105, y: 0 }, { x: 110, y: 200 });
    expect(selectedIds()).toEqual(['c', 'on top']);
  });

  it('never takes locked or hidden elements, but clears what was selected', () => {
    canvas.updateSelectedByIds(['a']);
    canvas.toggleLockStateByIds(['c']);
    // The frame reaches c but not a. With c locked there is no hit, and a miss outside
    // multi-select mode clears the selection.
    canvas.selectAreaElements({ x: 95, y: 0 }, { x: 200, y: 200 });
    expect(selectedIds()).toEqual([]);
  });
});

describe('hovering', () => {
  it('reports each element with its group once, and the end', () => {
    const hovered = vi.fn();
    canvas.on(CANVAS_EVENT.DISPLAYS_HOVER_CHANGED, hovered);
    pointer.move(15, 15);
    // Still on a, so no second report may follow.
    pointer.move(16, 15);
    expect(hovered).toHaveBeenCalledOnce();
    // The first argument of the first call is a list, and its first entry is the group with its
    // members as children.
    expect(hovered.mock.calls[0][0][0].children.map(({ id }: { id: string }) => id).sort()).toEqual(['a', 'b']);
    pointer.move(300, 200);
    expect(hovered).toHaveBeenLastCalledWith([]);
  });
});

describe('drawing tools', () => {
  it('make an element from a drag, as one step, and give the select tool back', () => {
    const done = vi.fn();
    canvas.on(CANVAS_EVENT.DRAW_DISPLAY_DONE, done);
    const steps = canvas.operationStack.undoStack.length;
    canvas.updateEditMode(EDIT_MODE.RECT);
    pointer.drag(200, 100, 240, 130);
    expect(done).toHaveBeenCalledOnce();
    // The size is the distance of the drag: 240 − 200 = 40 wide and 130 − 100 = 30 high.
    expect(canvas.selected[0].toJSON(canvas.viewport)).toMatchObject({ x: 200, y: 100, width: 40, height: 30 });
    expect(canvas.operationStack.undoStack.length).toBe(steps + 1);
    // What was drawn has left the temporary layer once the element is finished.
    expect(canvas.tempLayer.children).toHaveLength(0);
  });

  // Buttons 1 and 2 are the middle and the right one; the first button is 0.
  it.each([1, 2])('take only the first mouse button, not number %i', button => {
    const count = canvas.getInteractiveElements().length;
    canvas.updateEditMode(EDIT_MODE.RECT);
    pointer.drag(200, 100, 240, 130, { button });
    canvas.updateEditMode(EDIT_MODE.TEXT);
    pointer.click(200, 100, { button });
    // The unchanged count covers both tools, and the missing sub-mode shows that the click didn't
    // start text editing either.
    expect([canvas.getInteractiveElements().length, canvas.subEditMode]).toEqual([count, undefined]);
  });

  it('are left with Escape', () => {
    canvas.updateEditMode(EDIT_MODE.RECT);
    canvas.onEsc();
    expect(canvas.editMode).toBe(EDIT_MODE.SELECT);
  });
});

describe('what is selected', () => {
  it('is summed up by groups', () => {
    canvas.updateSelectedByIds(['a', 'b']);
    // `selectedLength` counts distinct group tags, so a and b together make 1.
    expect(canvas.getSelectedData()).toMatchObject({ isGroup: true, groupNum: 1, selectedLength: 1 });
    expect(canvas.isSelectGroup()).toBe(true);
    canvas.updateSelectedByIds(['a']);
    // One member alone is not its group, even though it carries the tag.
    expect(canvas.isSelectGroup()).toBe(false);
    expect(canvas.getSelectedData().groupJSON).toMatchObject({ id: 'a', type: 'RECT' });
    // No selected element carries this tag, so it must be dropped rather than stored.
    canvas.executeSelect([], ['g-x']);
    expect(canvas.selectedGroupTags).toEqual([]);
  });

  it('holds everything but hidden and locked elements after "select all"', () => {
    canvas.toggleVisibleStateByIds(['c']);
    canvas.selectAll();
    expect(selectedIds()).toEqual(['a', 'b']);
    // Hidden elements come back in on request, although c is still invisible.
    canvas.selectAll({ includeHidden: true });
    expect(selectedIds()).toEqual(['a', 'b', 'c']);
  });
});
