/*
 * Checks how a canvas orders, groups, locks, hides, copies and places its elements. Before each
 * test `draw` puts four shapes, a to d, on a new canvas, and the tests change them through the
 * canvas's own operations. Drawing order is read as a string of ids from back to front, so 'abcd'
 * has d in front. Several tests call `draw` again to start over, which replaces the shared
 * `canvas`; elements fetched before that belong to the old one.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { BUILD_IN_PLUGIN_EVENT, CANVAS_EVENT, CHANGE_LAYER_TYPE } from '../enums';
import type { QCanvas } from './q-canvas';
import { createTestCanvas, shapeRecord } from './testing/test-canvas';

let canvas: QCanvas;
/**
 * Sorts by zOrder from the back to the front, so the last letter is the front-most element.
 */
const order = () =>
  canvas
    .getInteractiveElements()
    .sort((one, other) => one.zOrder - other.zOrder)
    .map(({ id }) => id)
    .join('');

/**
 * One letter makes one element, 30 to the right of the one before: a at 0, b at 30, c at 60. The
 * selection is emptied so that tests choose their own. The empty `lock` entry gives the
 * transformer a handle mode of that name, which a test of groups looks for.
 */
function draw(ids: string): void {
  canvas = createTestCanvas({ transformerConfig: { handleModes: { lock: {} } } });
  canvas.importDisplayJSON([...ids].map((id, index) => shapeRecord(id, { x: index * 30 })));
  canvas.clearSelected();
}
beforeEach(() => draw('abcd'));

// Four ways for a and b to lose the group that hid and locked them. What the group imposed has to
// stay with them afterwards.
it.each([
  ['joins another group', () => canvas.createGroup(['a', 'b', 'c'])],
  ['is broken', () => canvas.breakGroup(['a', 'b'])],
  ['loses a member', () => canvas.updateDisplaysZOrderAfterZOrder({ elements: ['a'], target: 'd', inFront: true })],
  [
    'is dropped into another group',
    () => {
      canvas.createGroup(['c', 'd']);
      canvas.updateDisplaysZOrderAfterZOrder({
        elements: ['a', 'b'],
        target: 'd',
        inFront: true,
        joins: true,
        isGroupMove: true,
      });
    },
  ],
])('keeps hidden and locked what a group has hidden and locked when it %s', (_name, leave) => {
  // The new group is selected, so both toggles below act on it.
  canvas.createGroup(['a', 'b']);
  canvas.toggleVisibleState();
  canvas.toggleLockState();
  canvas.clearSelected();
  leave();
  const stateOf = (id: string) => [canvas.getElementById(id)!.visible, canvas.getElementById(id)!.enableTransform];
  // c was never in the hidden group. It stays visible and free, also in the case where it is
  // grouped with a and b.
  expect(['a', 'b', 'c'].map(stateOf)).toEqual([
    [false, false],
    [false, false],
    [true, true],
  ]);
});

it('keeps hidden what was copied with a hidden group and is pasted into another one', () => {
  canvas.createGroup(['a', 'b']);
  canvas.toggleVisibleState();
  const records = canvas.exportSelectedJSON();
  // Collected while the hidden group is still selected; making the next group changes the
  // selection.
  const group = { groupTags: [...canvas.selectedGroupTags], pasteGroupMap: canvas.getPasteGroupMap() };
  canvas.createGroup(['c', 'd']);
  // d belongs to the visible group, so the copies go into that one and could take over its state.
  // They have to stay hidden all the same.
  canvas.updateSelectedByIds(['d'], []);
  const copies = canvas.importCopyPasteData(records, group);
  expect(copies.map(({ id }) => canvas.getElementById(id!)!.visible)).toEqual([false, false]);
});

it('keeps hidden and locked on another canvas what a layer has hidden and a group has locked', () => {
  const layer = { layerTag: '#ff0000', layerColor: '#ff0000' };
  canvas.updateDisplayObjectsAttributes(layer, { displayObjectsQuery: ['a'] });
  const layerAttributes = { layerTag: layer.layerTag, visible: false };
  canvas.updateDisplayObjectsAttributes({ layerAttributes }, { displayObjectsQuery: ['a'] });
  canvas.createGroup(['b', 'c']);
  canvas.toggleLockState();
  // a is hidden by its layer, b is locked by its group, and d has neither. c is left out, so the
  // group is copied only in part.
  canvas.updateSelectedByIds(['a', 'b', 'd'], []);
  const records = canvas.exportSelectedJSON();
  // The new canvas is empty and knows neither the layer's nor the group's state, so the records
  // have to carry them.
  draw('');
  const copies = canvas.importCopyPasteData(records).map(({ id }) => canvas.getElementById(id!)!);
  // Copies get new ids, so they are recognised by `sourceId`, which names the element they were
  // made from.
  const states = copies.map(({ sourceId, visible, enableTransform }) => [sourceId, visible, enableTransform]);
  expect(states.sort()).toEqual([
    ['a', false, true],
    ['b', true, false],
    ['d', true, true],
  ]);
});

it('aligns upright boxes, also when the frame around them is turned', () => {
  canvas.selectAll();
  canvas.updateSelectedAttributes({ angle: 30 });
  // Takes the upright box around each element by itself, not the turned frame around the
  // selection.
  const left = () => canvas.selected.map(element => canvas.getDisplaysBounds([element]).x);
  const first = Math.min(...left());
  canvas.align('alignToLeft');
  for (const x of left()) expect(x).toBeCloseTo(first, 6);
});

describe('drawing order', () => {
  // Columns: name, elements from back to front, members of a group, selection, kind of move,
  // expected order. Moving a up past the group bcd gives 'bcda', since a step goes over the whole
  // group and not into it.
  it.each([
    ['one element forward', 'abcd', '', 'b', 'UP', 'acbd'],
    ['the front-most stays', 'abcd', '', 'd', 'UP', 'abcd'],
    ['neighbours keep their order', 'abcd', '', 'bc', 'UP', 'adbc'],
    ['over a whole group', 'abcd', 'bcd', 'a', 'UP', 'bcda'],
    ['one element backward', 'abcd', '', 'c', 'DOWN', 'acbd'],
    ['backward over a whole group', 'abcd', 'abc', 'd', 'DOWN', 'dabc'],
    ['to the front', 'abcd', '', 'ac', 'TOP', 'bdac'],
    ['to the back', 'abcd', '', 'bd', 'END', 'bdac'],
  ])('moves %s', (_name, ids, group, selected, type, expected) => {
    draw(ids);
    if (group) canvas.createGroup([...group]);
    canvas.updateSelectedByIds([...selected]);
    canvas.changeSelectedLayer(type);
    expect(order()).toBe(expected);
    // The numbers are whole and without gaps after a move, also for members of a group, whose
    // numbers have fractions when the group is made.
    expect(canvas.getInteractiveElements().map(({ zOrder }) => zOrder)).toEqual([1, 2, 3, 4]);
  });

  it('keeps a member of a partly selected group within it', () => {
    canvas.createGroup(['a', 'b', 'c']);
    canvas.updateSelectedByIds(['a']);
    // The front-most place for a is the one within its group, so d stays in front of it. One more
    // step up finds no place left in the group and changes nothing.
    canvas.changeSelectedLayer(CHANGE_LAYER_TYPE.TOP);
    expect(order()).toBe('bcad');
    canvas.changeSelectedLayer(CHANGE_LAYER_TYPE.UP);
    expect(order()).toBe('bcad');
  });

  it('drops elements in front of or behind another one, and takes them out of a group they leave', () => {
    canvas.updateDisplaysZOrderAfterZOrder({ elements: ['a', 'b'], target: 'd', inFront: true });
    expect(order()).toBe('cdab');
    canvas.createGroup(['a', 'b']);
    canvas.clearSelected();
    // Without `inFront` the element goes behind the target, and without `joins` it leaves its
    // group: its tag no longer starts with g-.
    canvas.updateDisplaysZOrderAfterZOrder({ elements: ['a'], target: 'c' });
    expect(order()).toBe('acdb');
    expect(canvas.getElementById('a')!.groupTag).not.toMatch(/^g-/);
  });

  it('drops and pastes next to a member of a group that has just been made', () => {
    // Members of a new group have fractional numbers, here 3.1, 3.2 and 3.3. A newcomer has to fit
    // between two of them, behind b, in front of b, or pasted in front of the selected b.
    canvas.createGroup(['a', 'b', 'c']);
    canvas.updateDisplaysZOrderAfterZOrder({ elements: ['d'], target: 'b', joins: true });
    expect(order()).toBe('adbc');
    draw('abcd');
    canvas.createGroup(['a', 'b', 'c']);
    canvas.updateDisplaysZOrderAfterZOrder({ elements: ['d'], target: 'b', inFront: true, joins: true });
    expect(order()).toBe('abdc');
    draw('abcd');
    canvas.createGroup(['a', 'b', 'c']);
    canvas.updateSelectedByIds(['b']);
    const [{ id }] = canvas.importCopyPasteData(canvas.getMultiDisplayJSON(['d']));
    expect(order()).toBe(`ab${id}cd`);
  });

  it('pastes directly in front of the selection, else in front of everything', () => {
    const [record] = canvas.getMultiDisplayJSON(['a']);
    canvas.updateSelectedByIds(['b']);
    const [{ id: first }] = canvas.importCopyPasteData([record]);
    // b has number 2, so the copy takes 3 and c and d move up to 4 and 5. With nothing selected,
    // the second copy lands in front of all five, at 6.
    expect(canvas.getElementById(first!)!.zOrder).toBe(3);
    expect(canvas.getElementById(first!)!.sourceId).toBe('a');
    canvas.clearSelected();
    const [{ id: second }] = canvas.importCopyPasteData([record]);
    expect(canvas.getElementById(second!)!.zOrder).toBe(6);
    expect(canvas.importCopyPasteData([])).toEqual([]);
  });
});

describe('locked elements', () => {
  // Functions, not results: they run inside the tests and so use the canvas that beforeEach has
  // made for them.
  const changes: Record<string, () => void> = {
    'typed place and size': () => canvas.updateSelectedAttributes({ x: 5, y: 7, width: 9 }, ['a', 'b']),
    'typed angle': () => canvas.updateSelectedAttributes({ angle: 30 }, ['a', 'b']),
    align: () => canvas.align('alignToLeft'),
    mirror: () => canvas.flipSelected({ flipX: true }),
    delete: () => canvas.removeSelected(),
  };
  // The whole exported record as text, so that a change of any exported field shows.
  const state = (id: string) => JSON.stringify(canvas.getMultiDisplayJSON([id]));

  it.each(Object.entries(changes))('stay as they are, though what is free changes: %s', (_name, change) => {
    // First round: a is locked and b is free. The same change is then made again with both locked.
    canvas.updateSelectedAttributes({ y: 50 }, ['b']);
    canvas.toggleLockStateByIds(['a']);
    canvas.updateSelectedByIds(['a', 'b']);
    const [locked, free] = [state('a'), state('b')];
    change();
    expect(state('a')).toBe(locked);
    // Without this line a change that does nothing at all would pass.
    expect(state('b')).not.toBe(free);
    canvas.toggleLockStateByIds(['b']);
    canvas.updateSelectedByIds(['a', 'b']);
    const all = [state('a'), state('b')];
    // Now nothing may change. For 'delete', b has already gone in the first round, so this part
    // tells only about a.
    change();
    expect([state('a'), state('b')]).toEqual(all);
  });
});

describe('groups', () => {
  it('number their members side by side from the front-most one', () => {
    const [b, , d] = canvas.getInteractiveElements().slice(1);
    canvas.createGroup(['b', 'd']);
    // The whole part is the number of the front-most member, d with 4; the fraction counts from
    // the back, so b gets 4.1 and d 4.2. c, which lay between them, is now behind both.
    expect([b.zOrder, d.zOrder]).toEqual([4.1, 4.2]);
    const [tag] = canvas.selectedGroupTags;
    expect(canvas.groupMap[tag]).toEqual({
      groupTag: tag,
      groupName: '',
      visible: true,
      enableTransform: true,
      zOrder: 4.2,
    });
    // Without ids it breaks what is selected. The members stay selected but no longer share a tag.
    canvas.breakGroup();
    expect(canvas.groupMap).toEqual({});
    expect(b.groupTag).not.toBe(d.groupTag);
    expect(canvas.selected).toHaveLength(2);
  });

  it('are copied with an entry of their own', () => {
    canvas.createGroup(['a', 'b']);
    const [tag] = canvas.selectedGroupTags;
    canvas.editGroupById(tag, { groupName: 'Emblem' });
    const records = canvas.exportSelectedJSON()!;
    // With the tags and the group map the copies form a group of their own, with a new tag and the
    // old name.
    canvas.importCopyPasteData(records, { groupTags: [tag], pasteGroupMap: canvas.getPasteGroupMap() });
    const [copy] = canvas.selectedGroupTags;
    expect(copy).not.toBe(tag);
    expect(canvas.groupMap[copy].groupName).toBe('Emblem');
    // The same records without that information give loose copies, so no group is selected.
    canvas.importCopyPasteData(records);
    expect(canvas.selectedGroupTags).toEqual([]);
  });

  it('hide and lock their members without touching what those wish themselves', () => {
    canvas.createGroup(['a', 'b']);
    const [tag] = canvas.selectedGroupTags;
    const a = canvas.getElementById('a')!;
    canvas.editGroupById(tag, { visible: false, enableTransform: false });
    // `visible` and `enableTransform` are what results from group and element together;
    // `visibleState` and `lockState` are the element's own wishes, which stay shown and not
    // locked. That is why showing the group again is enough to bring a back.
    expect([a.visible, a.visibleState, a.enableTransform, a.lockState]).toEqual([false, true, false, false]);
    expect(canvas.transformer.handleMode).toBe('lock');
    canvas.editGroupById(tag, { visible: true, enableTransform: true });
    expect([a.visible, a.enableTransform]).toEqual([true, true]);
  });

  it('show everything at once when one of the selected is hidden', () => {
    canvas.createGroup(['a', 'b']);
    canvas.editGroupById(canvas.selectedGroupTags[0], { visible: false });
    canvas.updateSelectedByIds(['a', 'b', 'c']);
    // a and b are hidden and c is not. In such a mix the toggle shows everything and returns true;
    // only the next call hides all three and returns false.
    expect(canvas.toggleVisibleState()).toBe(true);
    expect(canvas.getInteractiveElements().every(({ visible }) => visible)).toBe(true);
    expect(canvas.toggleVisibleState()).toBe(false);
    expect(canvas.getElementById('c')!.visible).toBe(false);
  });

  it('stand once in the tree, where their front-most member is', () => {
    canvas.createGroup(['a', 'c']);
    const tree = canvas.exportCanvasJSONTree();
    // The tree runs from front to back. The group stands where c, its front-most member, lies, and
    // a is listed under it although b lies between them.
    expect(tree.map(({ type, id }) => (type === 'GROUP' ? 'group' : id))).toEqual(['d', 'group', 'b']);
    expect(tree[1].children!.map(({ id }) => id)).toEqual(['c', 'a']);
    expect(tree[1]).toMatchObject({ selected: true, isLastSelected: false });
  });
});

describe('layers', () => {
  it('come and go with their elements and keep the name that the user gave', () => {
    // All four shapes lie on one layer, so there is a single entry.
    expect(canvas.layerMap).toEqual({ '#00befe': { name: '{Cyan}', order: 1, visible: true } });
    canvas.updateDisplayObjectsAttributes(
      { layerTag: '#fe0002', layerColor: '#fe0002' },
      { displayObjectsQuery: ['a'] },
    );
    expect(canvas.layerMap['#fe0002']).toEqual({ name: '{Red}', order: 2, visible: true });
    canvas.updateDisplayObjectsAttributes({ layerAttributes: { layerTag: '#fe0002', name: 'Cut' } });
    // a was the only element on the layer, so its entry goes with it. The name given by the user
    // has to outlast that and return with the next element of this tag.
    canvas.removeElements(['a']);
    expect(canvas.layerMap['#fe0002']).toBeUndefined();
    canvas.importDisplayJSON([shapeRecord('e', { layerTag: '#fe0002' })]);
    expect(canvas.layerMap['#fe0002'].name).toBe('Cut');
  });

  it('hide all that lies on them', () => {
    const hide = { layerAttributes: { layerTag: '#00befe', visible: false } };
    canvas.updateDisplayObjectsAttributes(hide, { displayObjectsQuery: ['a', 'b', 'c', 'd'] });
    // The layer hides a without touching its own wish, just as a group does.
    expect(canvas.getElementById('a')).toMatchObject({ visible: false, visibleState: true });
  });
});

describe('attributes', () => {
  it('place elements one by one, or the selection as a block', () => {
    // Given by query, x applies to each element alone, so both end at 100.
    canvas.updateDisplayObjectsAttributes({ x: 100 }, { displayObjectsQuery: ['a', 'b'] });
    expect(canvas.getElementById('a')!.x).toBeCloseTo(100);
    expect(canvas.getElementById('b')!.x).toBeCloseTo(100);
    // For the selection, x is the left edge of the block: c goes from 60 to 0, and d keeps its
    // distance of 30.
    canvas.updateSelectedAttributes({ x: 0 }, ['c', 'd']);
    expect(canvas.getElementById('c')!.x).toBeCloseTo(0);
    expect(canvas.getElementById('d')!.x).toBeCloseTo(30);
  });

  it('tell plug-ins, editor and history in one action', () => {
    const messages: any[] = [];
    const history = vi.fn();
    canvas.on(BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_PLUGIN, message => messages.push(message));
    canvas.on(CANVAS_EVENT.HISTORY_ADD, history);
    canvas.updateSelectedAttributes({ name: 'Plate' }, ['a']);
    const changed = messages.find(({ eventName }) => eventName === CANVAS_EVENT.DISPLAY_ATTR_CHANGED);
    expect(changed.data.displayInfo).toEqual([{ id: 'a', attr: { name: 'Plate' } }]);
    // The shared tag lets listeners tell that the message and the history entry come from the same
    // action.
    expect(history.mock.calls[0][0].actionTag).toBe(changed.data.options.actionTag);
  });

  it('record nothing when they are a preview', () => {
    const steps = canvas.operationStack.undoStack.length;
    canvas.updateSelectedAttributes({ name: 'Plate' }, ['a'], { needRecord: false });
    expect(canvas.operationStack.undoStack.length).toBe(steps);
  });
});

it('keeps what was to fit within the work area, also when the view shows another part of it', () => {
  const { worldContentWidth: width, worldContentHeight: height, worldPadding } = canvas.viewport;
  const [picture] = canvas.getInteractiveElements();
  // Three times as wide as the work area, so it has to shrink to fit.
  const wide = { query: [picture], width: width * 3, fitToViewPort: true, alignMode: 'center' as const };
  // The offset asks for a place a whole work area further down. The box has to end on the lower
  // edge instead, and against the left one.
  canvas.placeDisplay({ ...wide, offsetX: 5, offsetY: height });
  const box = canvas.getDisplaysBounds([picture]);
  expect(box.x).toBeCloseTo(worldPadding.left);
  expect(box.y + box.height).toBeCloseTo(worldPadding.top + height);
  // The larger of the two ratios is 1: the picture fills the area in one direction and is not made
  // smaller than needed, whichever side sets the limit.
  expect(Math.max(box.width / width, box.height / height)).toBeCloseTo(1);
});
