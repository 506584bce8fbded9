// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { beforeEach, expect, it, vi } from 'vitest';
import { isGroupTag } from '@/canvas/grouping';
import { neighbours } from '@/project/neighbours';
import type { EditorStore } from '@/project/stores/editor-store';
import type { DeviceExtension } from '@/project/device-extension';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import type { SmartComposingPlacement } from './apply-placements';
import { useSmartComposingStore } from './smart-composing-store';

let editor: EditorStore;
/** What the computation answers, and what it was asked. */
let answer: (request: any) => SmartComposingPlacement[] | null;
/**
 * Keeps each request, so that a test can look at what was sent. It is reset before each test,
 * which makes the first recorded call the present test's own.
 */
const asked = vi.fn();

beforeEach(async () => {
  editor = await openEditor();
  asked.mockReset();
  // Stands in for the global through which the store starts and stops the computation. The answer
  // is looked up at the call, so a test can set it after this setup has run.
  vi.stubGlobal('kvq', {
    execFxAlgorithmAction: async (_mode: number, request: any) => {
      asked(request);
      return answer(request);
    },
    killSomeWorker: vi.fn(),
  });
  const { canvas } = editor;
  canvas!.importDisplayJSON([rectangle('a'), rectangle('b', { x: 40 }), rectangle('c', { x: 80 })], {
    createNewID: false,
  });
  // Two parts in a group and one alone give the store two items to place, with two displays and
  // one.
  canvas!.createGroup(['a', 'b']);
});

const params = () => ({ ...useSmartComposingStore().config, regionsFile: '' });
/**
 * Positions are rounded so that tiny differences from matrix arithmetic don't count. The flag
 * tells whether the element carries a group's tag.
 */
const places = (): Record<string, [x: number, y: number, isGrouped: boolean]> =>
  Object.fromEntries(
    editor
      .canvas!.getInteractiveElements()
      .map(({ id, x, y, groupTag }) => [id, [Math.round(x), Math.round(y), isGroupTag(groupTag)]]),
  );
const steps = () => editor.canvas!.operationStack.undoStack.length;
/**
 * A pure shift: the other four numbers are those of the identity matrix, so neither size nor angle
 * changes.
 */
const moveBy = (tx: number, ty = 0) => ({ a: 1, b: 0, c: 0, d: 1, tx, ty });

it('places groups as one and all others alone, and takes everything back in one step', async () => {
  const [before, stepsBefore] = [places(), steps()];
  // Every member of an item gets the item's matrix: the first item moves by 100, the second by
  // 200. That is why the distance between a and b must stay the same below.
  answer = ({ element }) =>
    element.flatMap(({ id, displays }: any, i: number) =>
      displays.map(({ displayId }: any) => ({ id, displayId, matrix: moveBy(100 * (i + 1)), ratio: 0.5 })),
    );
  expect(await useSmartComposingStore().startSmartComposing(['a', 'b', 'c'], params())).toEqual({
    success: true,
    ratio: 0.5,
  });
  const { element } = asked.mock.calls[0][0];
  // Sorted because the order in which the items are sent isn't part of what is checked.
  expect(element.map(({ displays }: any) => displays.length).sort()).toEqual([1, 2]);
  expect(element.find(({ displays }: any) => displays.length === 1).id).toBe('c');
  const after = places();
  expect(after.b[0] - after.a[0]).toBe(before.b[0] - before.a[0]);
  expect(after).not.toEqual(before);
  expect(steps()).toBe(stepsBefore + 1);
  editor.canvas!.undo();
  expect(places()).toEqual(before);
});

it('brings dissolved groups back in the same step', async () => {
  const before = places();
  // Each part comes back under its own id. Though a and c share the matrix with 10, their ids
  // differ, so they aren't joined into a new group.
  const part = (id: string, tx: number) => ({ id, displayId: id, matrix: moveBy(tx) });
  answer = () => [part('a', 10), part('b', 200), part('c', 10)];
  await useSmartComposingStore().startSmartComposing(['a', 'b', 'c'], { ...params(), breakUp: true });
  const after = places();
  expect(after).toMatchObject({
    a: [before.a[0] + 10, before.a[1], false],
    b: [before.b[0] + 200, before.b[1], false],
  });
  // One undo must bring back both the places and the group of a and b, since breaking the group is
  // recorded with the move.
  editor.canvas!.undo();
  expect(places()).toEqual(before);
  editor.canvas!.redo();
  expect(places()).toEqual(after);
});

it('leaves locked parts where they are', async () => {
  const { canvas } = editor;
  canvas!.refreshLockState(['c'], true);
  const before = places();
  // Moves whatever it is asked about, so c can only stay in place if it was left out of the
  // request.
  answer = ({ element }) =>
    element.flatMap(({ id, displays }: any) =>
      displays.map(({ displayId }: any) => ({ id, displayId, matrix: moveBy(100) })),
    );
  await useSmartComposingStore().startSmartComposing(['a', 'b', 'c'], params());
  const after = places();
  expect([after.a[0] - before.a[0], after.c]).toEqual([100, before.c]);
  asked.mockReset();
  // With nothing but locked parts the store returns before it asks for a computation.
  expect(await useSmartComposingStore().startSmartComposing(['c'], params())).toBeUndefined();
  expect(asked).not.toHaveBeenCalled();
});

it('changes nothing when the parts don’t fit, and after a cancel', async () => {
  const before = places();
  // An errorMode in the first record means that the parts don't fit, which the store reports as
  // false.
  answer = () => [{ id: '', matrix: moveBy(0), errorMode: true }];
  expect(await useSmartComposingStore().startSmartComposing(['c'], params())).toBe(false);
  answer = () => {
    // The store forgets its current run before it first waits, so the answer returned on the next
    // line already counts as late and is dropped.
    void useSmartComposingStore().stopSmartComposing();
    return [{ id: 'c', displayId: 'c', matrix: moveBy(50) }];
  };
  expect(await useSmartComposingStore().startSmartComposing(['c'], params())).toBeUndefined();
  expect(places()).toEqual(before);
});

it('has a sheet that this machine can reach, unless somebody has given it a size', () => {
  const store = useSmartComposingStore();
  const sizeAt = (width: number, height: number) => {
    store.followReach({ width, height });
    return [store.config.width, store.config.height];
  };
  expect(sizeAt(400, 420)).toEqual([400, 420]);
  expect(sizeAt(300, 200)).toEqual([300, 200]);
  store.updateConfig('height', 120);
  // The width still follows the machine and grows from 300 to 600, the default that caps it. The
  // height of 120 differs from the last followed 200, so it stays.
  expect(sizeAt(1200, 900)).toEqual([600, 120]);
});

it('begins where a printer can print', async () => {
  neighbours.device = {
    ext: { config: {}, getPrintAvailableArea: () => ({ x: 20, y: 30 }) } as unknown as DeviceExtension,
  };
  const store = useSmartComposingStore();
  store.followMachine(true);
  expect(store.config).toMatchObject({ width: 356, space: 10, sheetType: 'NORMAL' });
  // A shift of nothing, so that the whole movement of 20 and 30 comes from the printable area's
  // start.
  answer = () => [{ id: 'c', displayId: 'c', matrix: moveBy(0) }];
  const [x, y] = places().c;
  await store.startSmartComposing(['c'], params());
  expect(places().c).toEqual([x + 20, y + 30, false]);
  store.followMachine(false);
  expect(store.config.width).toBe(600);
});
