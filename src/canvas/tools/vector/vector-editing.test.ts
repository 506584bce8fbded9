// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { getPathDomBBox } from '@/geometry/path-bounds';
import { inRandomRounds } from '../../../../tests/helpers/random';
import { getMatrixWithin } from '../../model/element-transform';
import { openCanvas } from '../testing/open-canvas';
import type { VectorPlugin } from './vector-plugin';

// The pen takes over a while after a release. With fake timers that happens only where a test
// moves the clock.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

type Place = [number, number];

/**
 * Opens a canvas and adds helpers that speak in coordinates and path strings, so that tests need
 * no generated ids.
 */
function open() {
  const page = openCanvas({ vectorEditorConfig: { enable: true } });
  const { canvas, drag, move } = page;
  // A function, not a value: entering the edit again, by undo or redo too, creates another plugin.
  const plugin = () => canvas.modeManager.curSubEditMode?.curPlugin as VectorPlugin;
  const elements = () => canvas.viewport.getInteractiveElements();
  // Removes floating point noise before strings are compared: 99.99999999 becomes 100. Whole
  // numbers do not match the pattern and stay as they are.
  const round = (text: string) => text.replace(/-?\d+\.\d+/g, value => String(Math.round(Number(value) * 1e6) / 1e6));
  return {
    ...page,
    plugin,
    elements,
    // A press and release on the same spot, which stays under the drag threshold.
    click: (...at: Place) => drag(at, at),
    hover: (...at: Place) => move(...at),
    path: () => round(plugin().path.toPathString()),
    /** The same elements of a path that is not being edited. */
    drawn: () =>
      elements().map(element =>
        round(element.toPathData().transform(element.localTransform).toString().replace(/\s/g, ' ')),
      ),
    // The first step of the pen has neither an action nor a type and shows up as 'start'.
    actions: () => canvas.operationStack.undoStack.map(({ action, type }) => action ?? type ?? 'start'),
    // Works for selected anchors only; a handle's tag is no node of the path, and the lookup would
    // fail.
    selected: () =>
      plugin().selectedTags.map(tag => {
        const { x, y } = plugin().path.node(tag)!.value.position;
        return { x: Math.round(x * 1e6) / 1e6, y: Math.round(y * 1e6) / 1e6 };
      }),
    // Refreshing the initial log makes the element part of the starting state, so undo steps in
    // the tests count from the edit on.
    add: (record: object) => {
      const [element] = canvas.addDisplayToContainerByJSON([record], { createNewGroupTag: false });
      canvas.updateInitLog();
      return element;
    },
    edit: (id: string) => {
      canvas.updateSubEditMode('VECTOR_EDITOR', { display: id });
      // Enough for timers without a real delay, and far below the 100 ms after which the pen takes
      // over.
      vi.advanceTimersByTime(1);
    },
    // The index follows the order of path.nodes(), which an insertion, a removal or a closing may
    // shift.
    place: (index: number): Place => {
      const { x, y } = [...plugin().path.nodes()][index].value.position;
      return [Math.round(x * 1e6) / 1e6, Math.round(y * 1e6) / 1e6];
    },
  };
}

/** Records name the corner of what they draw. */
const pathRecord = (dPath: string, id = 'a') => {
  const { x, y } = getPathDomBBox(dPath);
  return { id, type: 'PATH', dPath, x, y };
};
const square = pathRecord('M100,100L200,100L200,200L100,200Z');

describe('the pen', () => {
  it('draws anchor by anchor, closes at the other end and takes everything back', () => {
    const { canvas, click, drag, path, actions, elements, plugin, selected } = open();
    canvas.updateEditMode('PEN');
    click(50, 50);
    click(150, 50);
    // The pull goes 20 to the right, so the incoming handle is mirrored to (130,150) and shows in
    // the segment just drawn. The outgoing one at (170,150) shows only when the contour is closed.
    drag([150, 150], [170, 150]);
    expect(path()).toBe('M50,50L150,50Q130,150 150,150');
    // Hitting the first anchor adds no fourth one. It joins the ends and moves on to the node
    // editor.
    click(50, 50);
    expect([canvas.editMode, plugin().model, path()]).toEqual([
      'SELECT',
      'EDITOR',
      'M50,50L150,50Q130,150 150,150Q170,150 50,50Z',
    ]);
    // The closing press is recorded as CLOSE alone, without an ADD.
    expect(actions()).toEqual(['start', 'ADD', 'ADD', 'ADD', 'CLOSE']);

    canvas.undo();
    // Undoing the closing goes back to the pen, with the end selected that was being extended.
    expect([canvas.editMode, plugin().model, selected()]).toEqual(['PEN', 'ADD', [{ x: 150, y: 150 }]]);
    canvas.undo();
    expect([path(), selected()]).toEqual(['M50,50L150,50', [{ x: 150, y: 50 }]]);
    canvas.redo();
    canvas.redo();
    expect(path()).toBe('M50,50L150,50Q130,150 150,150Q170,150 50,50Z');

    // Ending the edit is a step as well, which makes six together with the five listed above.
    canvas.onEsc();
    const [drawing] = elements();
    expect([canvas.subEditMode, drawing.type, canvas.selected]).toEqual([undefined, 'PATH', [drawing]]);
    for (let i = 0; i < 6; i++) canvas.undo();
    expect([canvas.subEditMode, canvas.editMode, elements()]).toEqual([undefined, 'SELECT', []]);
    // Redo of the whole series ends outside the edit and with the same element id, not with a
    // newly numbered copy.
    for (let i = 0; i < 6; i++) canvas.redo();
    expect([canvas.subEditMode, elements().map(({ id }) => id)]).toEqual([undefined, [drawing.id]]);
  });

  // One case on either side of the 10 pixels from which a press pulls handles.
  it.each([
    [9, 'M50,50L90,50'],
    [11, 'M50,50Q79,50 90,50'],
  ])('pulls handles by a drag of %d pixels: %s', (pixels, expected) => {
    const { canvas, click, drag, path } = open();
    canvas.updateEditMode('PEN');
    click(50, 50);
    // Divided by the scale, so that the drag has the wanted length on screen whatever the zoom of
    // the test page.
    drag([90, 50], [90, 50 + pixels / canvas.viewport.scaled]);
    const by = pixels / canvas.viewport.scaled;
    // The 79,50 in the table is only a marker. The pull goes straight down, so the mirrored handle
    // lies the same distance above the anchor at x 90. The first case has no marker and is
    // compared as it stands.
    expect(path()).toBe(expected.replace('79,50', `90,${Math.round((50 - by) * 1e6) / 1e6}`));
  });

  it('tells meanwhile what it would leave behind', () => {
    const { canvas, click, elements } = open();
    const draft = () => canvas.modeManager.curSubEditMode!.draft!();
    canvas.updateEditMode('PEN');
    click(50, 50);
    // One anchor draws no line, so there is nothing to leave behind yet.
    expect(draft()).toBeUndefined();
    click(150, 50);
    const drawn = draft();
    // The first Escape leaves the pen for the node editor, the second one ends the edit.
    canvas.onEsc();
    canvas.onEsc();
    const [path] = canvas.exportCanvasJSON();
    // The draft's own id, order and group are filled in, so the comparison covers everything else.
    expect(drawn).toEqual({ ...path, id: drawn!.id, zOrder: drawn!.zOrder, groupTag: drawn!.groupTag });
    expect(elements()).toHaveLength(1);
  });

  it('leaves nothing behind when nothing was drawn', () => {
    const { canvas, elements, click } = open();
    canvas.updateEditMode('PEN');
    canvas.onEsc();
    expect([canvas.subEditMode, canvas.editMode, elements()]).toEqual([undefined, 'SELECT', []]);
    canvas.updateEditMode('PEN');
    // The second press on the same spot adds nothing, which leaves a single anchor, and that makes
    // no element.
    click(50, 50);
    click(50, 50);
    canvas.finishCurMode();
    expect(elements()).toEqual([]);
  });
});

describe('the node editor', () => {
  it('keeps short lines and loops of a single curve, however small they are seen', () => {
    const { canvas, add, edit, drawn, plugin } = open();
    add(pathRecord('M10,0L60,0L60,60ZM100,100L101,100M150,50C190,10 190,90 150,50'));
    const before = drawn();
    // At a quarter of the size, the one unit between 100 and 101 is tiny on screen, yet its two
    // ends must not be merged.
    canvas.viewport.scale.set(0.25);
    edit('a');
    plugin().vectorOperator.select([[...plugin().path.nodes()][0].value.id]);
    // Moving the first anchor from x 10 to 0 makes a real change, so that finishing writes the
    // path anew.
    plugin().translateSelected({ x: -10, y: 0 });
    canvas.finishCurMode();
    // A curve that starts and ends in the same point is split at its middle: x is (150 + 3*190 +
    // 3*190 + 150) / 8 = 180 and y is (50 + 3*10 + 3*90 + 50) / 8 = 50. That gives the anchor at
    // (180,50) and handles at half the length.
    const loop = 'C170,30 180,40 180,50C180,60 170,70 150,50Z';
    // The edited path also spells out the line back to the start, hence the added L0,0 before the
    // Z.
    const [expected] = before.map(text =>
      text.replace('M10', 'M0').replace('60,60Z', '60,60L0,0Z').replace(/C.*$/, loop),
    );
    expect(drawn()).toEqual([expected]);
  });

  it('puts the path in the place of the element and undoes into and out of the edit', () => {
    const { canvas, add, edit, elements, drag, drawn, path, actions } = open();
    add(square);
    // The stacking order is kept to show that the path takes over the rectangle's place and does
    // not land on top.
    const { zOrder } = add({ id: 'r', type: 'RECT', width: 100, height: 50, x: 20, y: 30, layerColor: '#ff0000' });
    edit('r');
    const before = path();
    drag([20, 30], [10, 10]);
    const after = path();
    expect([after === before, actions()]).toEqual([false, ['ENTER_VECTOR_EDIT', 'UPDATE']]);
    canvas.onEsc();
    // Fetched again by id: the rectangle has become a path, but id, order and colour stay.
    const edited = canvas.getElementById('r')!;
    expect([edited.id, edited.type, edited.zOrder, edited.layerColor, edited.alpha]).toEqual([
      'r',
      'PATH',
      zOrder,
      '#ff0000',
      1,
    ]);
    expect(drawn()).toContain(after);

    canvas.undo();
    // Undoing the end opens the edit again, and there the original element is hidden with an alpha
    // of 0.
    expect([canvas.subEditMode, path(), canvas.getElementById('r')!.alpha]).toEqual(['VECTOR_EDITOR', after, 0]);
    canvas.undo();
    expect(path()).toBe(before);
    canvas.undo();
    expect([canvas.subEditMode, elements().map(({ id, type }) => id + type)]).toEqual([undefined, ['aPATH', 'rRECT']]);
    // Entering, moving and ending are the three steps.
    for (let i = 0; i < 3; i++) canvas.redo();
    expect([canvas.subEditMode, drawn()[1], elements()[1].type]).toEqual([undefined, after, 'PATH']);
  });

  it('leaves a rectangle one whose nodes were only looked at', () => {
    const { canvas, add, edit, elements } = open();
    add({ id: 'r', type: 'RECT', width: 100, height: 50, x: 20, y: 30, angle: 15 });
    const state = () => [canvas.subEditMode, canvas.selected.map(({ id }) => id), elements().map(one => one.type)];
    edit('r');
    // This ends with saving switched on, but without a changed node the element is not turned into
    // a path.
    canvas.onEsc();
    expect([...state(), elements()[0].alpha]).toEqual([undefined, ['r'], ['RECT'], 1]);
    // Ending without a change is still a step, so the first undo leads back into the edit and the
    // second one out of it.
    canvas.undo();
    expect(canvas.subEditMode).toBe('VECTOR_EDITOR');
    canvas.undo();
    expect(state()).toEqual([undefined, [], ['RECT']]);
    canvas.redo();
    canvas.redo();
    expect([...state(), elements()[0].alpha]).toEqual([undefined, ['r'], ['RECT'], 1]);
  });

  it.each([
    ['turned and stretched', { angle: 30, scale: { x: 2, y: 0.5 } }],
    ['mirrored and skewed', { angle: 180, skew: { x: Math.PI - 0.3, y: 0 } }],
  ])('leaves a path that is %s where it is', (_name, transform) => {
    const { canvas, add, edit, elements } = open();
    add({ ...pathRecord('M10,10C10,30 40,30 40,10L60,40Z'), ...transform, x: 150, y: 120 });
    // Compares nodes in viewport coordinates, because the saved element may reach the same place
    // with a different transform and different local numbers.
    const outline = () => {
      const [element] = elements();
      const matrix = getMatrixWithin(element, canvas.viewport);
      const nodes = element.toPathData().transform(matrix).toPathEditData().contours[0];
      return nodes.map(({ position: { x, y } }) => [x.toFixed(6), y.toFixed(6)]);
    };
    const before = outline();
    edit('a');
    canvas.onEsc();
    expect(outline()).toEqual(before);
  });

  it('inserts an anchor on a segment and drags it in one go', () => {
    const { canvas, add, edit, drag, path, selected } = open();
    add(square);
    edit('a');
    // The press inserts the anchor at (150,100), and the rest of the same drag moves it up to
    // (150,60).
    drag([150, 100], [150, 100], [150, 60]);
    expect(path()).toBe('M100,100L150,60L200,100L200,200L100,200L100,100Z');
    // One undo for the drag and one for the insertion.
    canvas.undo();
    canvas.undo();
    // The selection falls back to the start of the split segment, which the ADD step names as
    // selected before.
    expect([path(), selected()]).toEqual(['M100,100L200,100L200,200L100,200L100,100Z', [{ x: 100, y: 100 }]]);
  });

  it('lets a finger grip the anchor beside it', () => {
    const { canvas, add, edit, send, path } = open();
    add(square);
    edit('a');
    const pixel = 1 / canvas.viewport.scaled;
    const touch = { pointerType: 'touch' };
    // The finger lands 10 pixels left of the anchor and right on the upper side. That is within
    // the finger's reach of 14, so the anchor is gripped and no new one is inserted.
    send('pointerdown', 200 - 10 * pixel, 100, touch);
    send('pointermove', 230 - 10 * pixel, 90, touch);
    send('pointerup', 230 - 10 * pixel, 90, touch);
    // The grip is kept: the finger moves 30 to the right and 10 up, and so does the anchor, from
    // (200,100) to (230,90). It does not jump under the finger.
    expect(path()).toBe('M100,100L230,90L200,200L100,200L100,100Z');
  });

  it('takes a tap on a segment, and a drag only from a distance', () => {
    const { canvas, add, edit, send, move, path } = open();
    add(square);
    edit('a');
    const touch = { pointerType: 'touch' };
    send('pointerdown', 150, 100, touch);
    send('pointerup', 150, 100, touch);
    // The tap leaves one new anchor, and the canvas knows it as selected.
    expect([path(), canvas.selected.length]).toEqual(['M100,100L150,100L200,100L200,200L100,200L100,100Z', 1]);
    // A finger has to travel more than 15 pixels to drag. Half of this distance is 10 and moves
    // nothing; the full 20 does.
    const far = 20 / canvas.viewport.scaled;
    for (const [distance, y] of [
      [far / 2, 100],
      [far, 100 + far],
    ]) {
      send('pointerdown', 150, 100, touch);
      send('pointermove', 150, 100 + distance, touch);
      canvas.app.interaction.flushMove();
      send('pointerup', 150, 100 + distance, touch);
      // Reads the height of the anchor at x 150, which the drag moves only downwards.
      expect([...path().matchAll(/150,([\d.]+)/g)].map(([, text]) => Number(text))[0]).toBeCloseTo(y, 4);
    }
    move(0, 0);
  });

  it('selects with Shift, moves together, and a click leaves one', () => {
    const { add, edit, click, drag, send, selected, place, path } = open();
    add(square);
    edit('a');
    click(100, 100);
    send('pointerdown', 200, 100, { shiftKey: true });
    send('pointerup', 200, 100, { shiftKey: true });
    expect(selected()).toHaveLength(2);
    // Gripping one of the two selected anchors moves both by (10,-10).
    drag([200, 100], [210, 90]);
    expect([place(0), place(1), selected().length]).toEqual([[110, 90], [210, 90], 2]);
    // Without a drag, a plain click on a selected anchor reduces the selection to it.
    click(210, 90);
    expect(selected()).toEqual([{ x: 210, y: 90 }]);
    expect(path()).toBe('M110,90L210,90L200,200L100,200L110,90Z');
  });

  it('takes back what the arrow keys did, step by step', () => {
    const { canvas, add, edit, click, path, place, actions } = open();
    add(square);
    edit('a');
    const before = path();
    click(...place(0));
    // Counted after the click, so that the difference below covers the arrow keys alone.
    const steps = actions().length;
    canvas.modeManager.curSubEditMode!.curPlugin.translateSelected({ x: 5, y: 0 });
    canvas.modeManager.curSubEditMode!.curPlugin.translateSelected({ x: 0, y: 3 });
    const after = path();
    // Two moves make two steps; they are not joined into one although they follow each other
    // directly.
    expect([place(0), actions().length - steps]).toEqual([[105, 103], 2]);
    canvas.undo();
    expect(place(0)).toEqual([105, 100]);
    canvas.undo();
    expect(path()).toBe(before);
    canvas.redo();
    canvas.redo();
    expect(path()).toBe(after);
  });

  it.each([
    [1, true],
    [20, false],
  ])('joins ends 2 mm apart at zoom %d: %s', (zoom, joins) => {
    const { canvas, add, edit, drag, path } = open();
    add(pathRecord('M100,100L110,100L110,120L100,120'));
    edit('a');
    // The gap stays 2 units in the path, but the merge distance is in screen pixels, so at zoom 20
    // the same gap is too wide to join.
    canvas.viewport.setZoom(zoom, { x: 105, y: 110 });
    drag([100, 120], [100, 110], [100, 102]);
    // Only a closed contour is written with a Z at its end.
    expect(path().endsWith('Z')).toBe(joins);
  });

  it('takes back typed coordinates, whatever was met while they were typed', () => {
    const { canvas, add, edit, click, path, place } = open();
    add(square);
    edit('a');
    const before = path();
    click(100, 100);
    const type = (x: number, needRecord: boolean) => canvas.updateSelectedAttributes({ x }, 'selected', { needRecord });
    // At x 200 the anchor lies exactly on its neighbour (200,100). A value met while typing must
    // not merge the two, or the next one would move the wrong node.
    for (const x of [2, 200, 150]) type(x, false);
    // Only the last entry is recorded, and its undo has to go back past the unrecorded ones to the
    // path before them.
    type(150, true);
    expect(place(0)).toEqual([150, 100]);
    canvas.undo();
    expect([path(), canvas.subEditMode]).toEqual([before, 'VECTOR_EDITOR']);
    canvas.redo();
    expect(place(0)).toEqual([150, 100]);
  });

  it('keeps the neighbours of an anchor whose place is typed, or that is aligned, however far away they are seen', () => {
    const { canvas, add, edit, click, path } = open();
    add(pathRecord('M100,100L101,100.5L200,200L100,200Z'));
    edit('a');
    click(200, 200);
    // This anchor is only about one unit away from the first, close enough on screen for a drop to
    // merge them.
    click(101, 100.5);
    // A typed place is taken literally: the anchor goes to x 102 and its neighbour remains.
    canvas.updateSelectedAttributes({ x: 102 }, 'selected', { needRecord: true });
    expect(path()).toBe('M100,100L102,100.5L200,200L100,200L100,100Z');
    const { vectorOperator, path: nodes } = canvas.modeManager.curSubEditMode!.curPlugin as VectorPlugin;
    vectorOperator.select([...nodes.nodes()].slice(0, 2).map(({ value }) => value.id));
    // Aligning brings the two anchors to the same height, 2 units apart, and still keeps both.
    canvas.align('alignToTop');
    expect(path()).toBe('M100,100L102,100L200,200L100,200L100,100Z');
  });

  it('closes a contour whose end gets the numbers that its beginning shows', () => {
    const { canvas, add, edit, click, path } = open();
    add(pathRecord('M100.004,100.004L200,100L200,200L150,150'));
    edit('a');
    click(150, 150);
    // The beginning lies at 100.004, not at the typed 100, so the ends meet although their
    // coordinates are not equal.
    canvas.updateSelectedAttributes({ x: 100, y: 100 }, 'selected', { needRecord: true });
    // The joined anchor takes the typed place exactly, and the contour now starts at the node
    // after the old beginning.
    expect(path()).toBe('M200,100L200,200L100,100L200,100Z');
  });

  it('merges an anchor with the neighbour it is dropped on', () => {
    const { canvas, add, edit, drag, path } = open();
    add(square);
    edit('a');
    const before = [...path()].join('');
    // Dropped one unit beside the neighbour at (100,100). The merged anchor stays where it was
    // dropped, at (101,100), and the square becomes a triangle.
    drag([200, 100], [150, 100], [101, 100]);
    expect(path()).toBe('M101,100L200,200L100,200L101,100Z');
    canvas.undo();
    expect(path()).toBe(before);
  });

  it.each([
    {
      from: 'M100,100C110,50 190,50 200,100C210,150 110,150 120,120',
      way: [
        [120, 120],
        [110, 110],
        [100, 100],
      ] satisfies Place[],
      to: 'M200,100C210,150 90,130 100,100C110,50 190,50 200,100Z',
    },
    {
      from: 'M100,100C110,50 190,50 200,100L200,150L100,150',
      way: [
        [200, 150],
        [190, 120],
        [200, 100],
      ] satisfies Place[],
      to: 'M100,100C110,50 190,50 200,100L100,150',
    },
  ])('keeps the curves of an anchor that another one takes the place of: $from', ({ from, way, to }) => {
    // In the first case the end moves by (-20,-20) and takes its handle along, from (110,150) to
    // (90,130), while the curve leaving the beginning keeps its handle at (110,50). In the second
    // the curve arriving at (200,100) stays, and the straight line to (100,150) goes on from
    // there.
    const { add, edit, drag, path } = open();
    add(pathRecord(from));
    edit('a');
    drag(way[0], way[1], way[2]);
    expect(path()).toBe(to);
  });

  it('draws on from a free end, and comes back', () => {
    const { canvas, add, edit, click, plugin, path } = open();
    add(pathRecord('M100,100L200,100L200,200'));
    edit('a');
    click(100, 100);
    // Past the 100 ms after the release, so the pen takes over from the clicked free end.
    vi.advanceTimersByTime(120);
    expect([plugin().model, canvas.editMode]).toEqual(['ADD', 'PEN']);
    click(50, 150);
    // The clicked anchor is the first of the contour, so the new one is put in front of it.
    expect(path()).toBe('M50,150L100,100L200,100L200,200');
    // The first undo takes back the anchor, the second one the change from node editor to pen,
    // which is a step of its own.
    canvas.undo();
    canvas.undo();
    expect([plugin().model, path()]).toEqual(['EDITOR', 'M100,100L200,100L200,200']);
  });

  it('makes anchors smooth and sharp by double click', () => {
    const { canvas, add, edit, click, plugin, path } = open();
    add(square);
    edit('a');
    const sharp = path();
    click(100, 100);
    const anchor = plugin().view.graphic(plugin().selectedTags[0])!;
    // Sent straight to the anchor's graphic, so this covers the change of type and not the
    // recognition of a double click.
    anchor.emit('DOUBLE_CLICK');
    expect(path()).not.toBe(sharp);
    expect(plugin().path.node(anchor.name)!.value.cpType).toBe('MIRROR_ANGLE_AND_LENGTH');
    anchor.emit('DOUBLE_CLICK');
    // Going back to a corner removes both handles, which gives the very same path string as
    // before.
    expect(path()).toBe(sharp);
    // Two changes of type made two steps: the first undo makes the anchor smooth again, the second
    // one sharp.
    canvas.undo();
    canvas.undo();
    expect(path()).toBe(sharp);
  });

  // The four outcomes of a cut: a closed contour opens, an inner segment leaves two contours, an
  // end segment takes its lone anchor along, and a contour of two anchors vanishes. The last two
  // remove nodes and are recorded as DELETE.
  it.each([
    ['M100,100L200,100L200,200L100,200Z', 'M200,100L200,200L100,200L100,100', 'CUTTING_LINE'],
    ['M50,100L100,100L200,100L200,200', 'M50,100L100,100M200,100L200,200', 'CUTTING_LINE'],
    ['M100,100L200,100L200,200', 'M200,100L200,200', 'DELETE'],
    ['M100,100L200,100', '', 'DELETE'],
  ])('cuts the upper side of %s', (dPath, expected, action) => {
    const { canvas, add, edit, click, path, actions } = open();
    add(pathRecord(dPath));
    edit('a');
    const before = path();
    canvas.toggleVectorEditorTool({ name: 'Cutting', args: { available: true } });
    // The point (150,100) is the middle of the segment from (100,100) to (200,100), which is part
    // of every path in the table.
    click(150, 100);
    expect([path(), actions().at(-1)]).toEqual([expected, action]);
    canvas.undo();
    expect(path()).toBe(before);
    canvas.redo();
    expect(path()).toBe(expected);
  });

  it('removes the element when all its anchors are gone, and brings it back', () => {
    const { canvas, add, edit, elements, drawn } = open();
    add(square);
    const before = drawn();
    edit('a');
    // During the edit this selects the anchors of the path, not the elements of the canvas.
    canvas.selectAll();
    canvas.removeSelected();
    canvas.onEsc();
    expect([canvas.subEditMode, elements()]).toEqual([undefined, []]);
    // Entering, deleting and ending are three steps; after them the untouched element is back.
    for (let i = 0; i < 3; i++) canvas.undo();
    expect([canvas.subEditMode, drawn()]).toEqual([undefined, before]);
    for (let i = 0; i < 3; i++) canvas.redo();
    expect(elements()).toEqual([]);
  });

  it('keeps the anchors from before a simplification', () => {
    const { canvas, add, edit, plugin } = open();
    add(pathRecord('M100,100L150,101L200,100L200,200'));
    edit('a');
    const { contours } = plugin().committed;
    // The call answers the number of anchors in the new path. With needRecord it becomes a step
    // that can be undone.
    expect(canvas.updateCurEditorPath({ path: 'M100,100L200,100L200,200' }, { needRecord: true })).toBe(3);
    canvas.undo();
    // Compared with the contours as they were committed before, so handles and ids count too, not
    // just the drawn shape.
    expect(plugin().path.snapshot()).toEqual(contours);
  });

  it('stores no simplification that is only tried', () => {
    const { canvas, add, edit } = open();
    add(pathRecord('M100,100L150,101L200,100L200,200'));
    edit('a');
    const stored = () => canvas.exportCanvasProjectJSON().displays.map(({ dPath }) => dPath);
    const before = stored();
    // Without needRecord the simpler path is only tried in the editor and must not reach the
    // stored project.
    canvas.updateCurEditorPath({ path: 'M100,100L200,100L200,200' });
    expect(stored()).toEqual(before);
  });

  it('dims the other elements, and lets only the edited path be touched', () => {
    const { canvas, add, edit, elements } = open();
    add(square);
    add({ ...square, id: 'b' });
    edit('a');
    const alpha = () => Object.fromEntries(elements().map(element => [element.id, element.alpha]));
    // The edited element is fully hidden, as the editor shows its path, and the other one is
    // dimmed to 0.3.
    expect([alpha(), canvas.transformer.visible]).toEqual([{ a: 0, b: 0.3 }, false]);
    canvas.onEsc();
    expect([alpha(), canvas.transformer.visible]).toEqual([{ a: 1, b: 1 }, true]);
  });

  it('stays while a change of another element is undone', () => {
    const { canvas, add, edit, drag, elements, path } = open();
    add(square);
    const other = add(pathRecord('M10,10L50,10L50,50', 'b'));
    edit('a');
    drag([100, 100], [90, 90]);
    const edited = path();
    const { x } = other;
    other.x += 10;
    // The change of the other element is the latest step, so the undo concerns it alone and the
    // drag before it stays.
    canvas.recordOperationLog([other]);
    canvas.undo();
    expect([canvas.subEditMode, path(), elements().length]).toEqual(['VECTOR_EDITOR', edited, 2]);
    expect(other.x).toBeCloseTo(x);
  });

  it('undoes any sequence of changes to the same anchors, order and handles', () =>
    inRandomRounds({ rounds: 12 }, random => {
      const { canvas, add, edit, drag, click, plugin, place } = open();
      add(pathRecord('M40,40C40,10 120,10 120,40L200,60Q220,120 160,160L80,150ZM250,50L330,60L320,150L260,140'));
      edit('a');
      // The stack already holds the step of entering, so the state at index i belongs to a stack
      // of i + 1 steps.
      const states = [plugin().path.snapshot()];
      // Stops early when the random changes have removed all nodes, as there is no index left to
      // pick then.
      for (let step = 0; step < 25 && plugin().path.nodeCount; step++) {
        const { path, view } = plugin();
        const index = random.below(path.nodeCount);
        const lines = [...view.lineGraphics.values()];
        const line = lines[random.below(lines.length)];
        const kind = random.below(6);
        if (kind === 0) drag(place(index), [random.below(380) + 10, random.below(280) + 10]);
        else if (kind === 1 && line) {
          const points = line.getPoints();
          // Points are stored as x, y, x, y. The shift makes the index even, so it names an x: for
          // 10 numbers it is 4, and the click goes halfway between the second and the third point.
          const middle = (points.length >> 2) << 1;
          click(points[middle] * 0.5 + points[middle - 2] * 0.5, points[middle + 1] * 0.5 + points[middle - 1] * 0.5);
        } else if (kind === 2) {
          click(...place(index));
          canvas.removeSelected();
        } else if (kind === 3) {
          click(...place(index));
          canvas.updateAnchorType(['STRAIGHT', 'NO_MIRRORING', 'MIRROR_ANGLE_AND_LENGTH'][random.below(3)]);
        } else if (kind === 4 && line) {
          canvas.toggleVectorEditorTool({ name: 'Cutting', args: { available: true } });
          const points = line.getPoints();
          // Cuts at the middle of the line's first drawn piece, which lies on the line even when
          // the segment is curved.
          click((points[0] + points[2]) / 2, (points[1] + points[3]) / 2);
          canvas.toggleVectorEditorTool({ name: 'Cutting', args: { available: false } });
        } else if (kind === 5) vi.advanceTimersByTime(120);
        // Adds one snapshot per new step. An action without a step adds none, and one with two
        // steps adds the same snapshot twice.
        while (states.length < canvas.operationStack.undoStack.length) states.push(plugin().path.snapshot());
      }
      const last = states.length - 1;
      // A press on a segment makes one step and its drag another: compare only where both lists agree.
      const after = plugin().path.snapshot();
      // Stops short of the first step, since undoing that would leave the edit.
      for (let i = last; i > 0; i--) canvas.undo();
      expect(plugin().path.snapshot()).toEqual(states[0]);
      for (let i = last; i > 0; i--) canvas.redo();
      expect(plugin().path.snapshot()).toEqual(after);
      // Neighbours must point at each other after the replay; a node without a successor is
      // compared with itself and passes.
      for (const node of plugin().path.nodes()) expect(node.next ? node.next.prev : node).toBe(node);
      // Several rounds run within one test, so the page of a round is removed here and not by
      // afterEach.
      document.body.replaceChildren();
    }));
});
