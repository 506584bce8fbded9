/*
 * Checks how clicks select rows, how a pointer height becomes a move, and that list and canvas
 * agree on the order. The first two groups of tests write a tree as a short string, build rows
 * from it and compare the outcome as text. The last test drives a real test canvas with seeded
 * random selections and drags, and compares layers before and after each move.
 */
import { describe, expect, it } from 'vitest';
import type { MoveBeside } from '@/canvas/q-canvas/drawing-order';
import { createTestCanvas, shapeRecord } from '@/canvas/q-canvas/testing/test-canvas';
import { buildRows, isGroupRow, listRows } from './object-rows';
import { placeAt, planMove } from './row-drop';
import { selectByClick } from './row-selection';
import { inRandomRounds } from '../../../../tests/helpers/random';

/** "a b [c d] e" from the front to the back; what is selected stands in capitals. */
function treeOf(text: string) {
  const tokens = text.match(/\[|\]|\w+/g)!;
  // Counts down from the number of names, so the front-most gets the highest: "a b [c d]" gives a
  // 4, b 3, c 2 and d 1.
  let zOrder = tokens.filter(token => /\w/.test(token)).length;
  const tree: any[] = [];
  let group: any;
  for (const token of tokens) {
    if (token === '[') {
      // The tag is numbered by what already stands at the top level, so the group in "A b [c d]"
      // is g-2 and the one in "a [b c]" is g-1.
      tree.push((group = { groupTag: `g-${tree.length}`, type: 'GROUP', groupName: '', children: [] }));
      continue;
    }
    if (token === ']') {
      // A group counts as selected only when all its members are in capitals: "[C D]" is, "[B c]"
      // isn't.
      group.selected = group.children.every(({ selected }: any) => selected);
      group = undefined;
      continue;
    }
    const selected = token !== token.toLowerCase();
    const node = { id: token.toLowerCase(), type: 'RECT', zOrder: zOrder--, selected, children: null };
    (group?.children ?? tree).push(node);
  }
  return buildRows(tree);
}

describe('a click on a row', () => {
  const click = (text: string, key: string, kind: 'alone' | 'toggle' | 'range', anchor?: string) => {
    const rows = treeOf(text);
    const { elements, groups } = selectByClick(rows, rows.byKey.get(key)!, kind, anchor);
    // Sorting hides that the clicked row is put last among the elements, so these cases compare
    // only what is selected.
    return [...elements.sort(), ...groups].join(' ');
  };
  // In "A [b c] d e" the range from a to d spans 5 down to 2, and the group at 4 lies inside it.
  // In "a [B c] d" the range from b to c begins at 3, which is the group's own number too, so only
  // the members are taken.
  it.each([
    ['selects it alone', 'A b [c d]', 'b', 'alone', undefined, 'b'],
    ['selects a group with its members', 'A b [c d]', 'g-2', 'alone', undefined, 'c d g-2'],
    ['selects one member of a group', 'a [C D]', 'c', 'alone', undefined, 'c'],
    ['adds', 'A b [c d]', 'g-2', 'toggle', undefined, 'a c d g-2'],
    ['takes a group away', 'A [C D]', 'g-1', 'toggle', undefined, 'a'],
    ['leaves a group whole', 'A [C D]', 'c', 'toggle', undefined, 'a c d g-1'],
    ['takes all up to it', 'A b c d e', 'd', 'range', 'a', 'a b c d'],
    ['takes groups that lie between', 'A [b c] d e', 'd', 'range', 'a', 'a b c d g-1'],
    ['takes members, not their group', 'a [B c] d', 'c', 'range', 'b', 'b c'],
    ['selects it alone when the range has no beginning', 'A b c', 'c', 'range', 'gone', 'c'],
  ] as const)('%s', (_what, text, key, kind, anchor, wanted) => {
    expect(click(text, key, kind, anchor)).toBe(wanted);
  });
});

describe('a drop', () => {
  const drop = (text: string, key: string, height: number, open: string[] = []) => {
    const rows = treeOf(text);
    // Groups are closed unless named in "open", and a closed group takes up one row of the height.
    const place = placeAt(listRows(rows.top, new Set(open)), rows.top, height);
    const move = place && planMove(rows, rows.byKey.get(key)!, place);
    if (!move) return undefined;
    const { elements, target, inFront, joins } = move;
    return `${elements.join(' ')} ${inFront ? 'before' : 'behind'} ${target}${joins ? ' in its group' : ''}`;
  };
  // Heights 0.9 and 1.2 fall on different rows but mean the same gap: the lower half of a, and the
  // upper half of b, both give "below a". At 1.9 the pointer is in the last quarter of a closed
  // group, so the element goes behind the group, named by its first member b.
  it.each([
    ['goes above the first row', 'a b c', 'c', 0.2, 'c before a'],
    ['goes between two rows from either side', 'a b c', 'c', 0.9, 'c behind a'],
    ['goes between two rows from either side', 'a b c', 'c', 1.2, 'c behind a'],
    ['goes to the end below the last row', 'a b c', 'a', 7, 'a behind c'],
    ['changes nothing where the row lies', 'a b c', 'b', 1.8, undefined],
    ['changes nothing just behind its neighbour', 'a b c', 'b', 0.8, undefined],
    ['joins a group at its front', 'a [b c]', 'a', 1.5, 'a before b in its group'],
    ['stays outside at the edge of a closed group', 'a [b c] d', 'a', 1.9, 'a behind b'],
    ['takes along what is selected', 'A b C d', 'a', 3.9, 'a c behind d'],
    ['never goes into itself', 'a [b c]', 'g-1', 1.5, undefined],
  ] as const)('%s', (_what, text, key, height, wanted) => {
    expect(drop(text, key, height)).toBe(wanted);
  });
  it('joins an open group between its members, and leaves it', () => {
    // Open, the rows are a, g-1, b, c, d: 2.9 is the lower half of b and 4.9 that of d.
    expect(drop('a [b c] d', 'a', 2.9, ['g-1'])).toBe('a behind b in its group');
    expect(drop('a [b c] d', 'b', 4.9, ['g-1'])).toBe('b behind d');
  });
});

interface Layer {
  id: string;
  /** Empty for an element outside all groups. */
  group: string;
}

/** Layers are listed from the front to the back. */
function expectDropped(
  before: Layer[],
  after: Layer[],
  { elements, target, inFront, joins }: Required<MoveBeside>,
): void {
  const moved = new Set(elements);
  const formerGroups = new Map(before.map(({ id, group }) => [id, group]));
  const groupOfTarget = after.find(({ id }) => id === target)!.group;
  for (const { id, group } of after) {
    // What wasn't moved keeps its group, and what joins has the target's. Anything else either
    // keeps its group, as when a whole group moves, or ends up in none.
    if (!moved.has(id)) expect(group, `${id} was not moved`).toBe(formerGroups.get(id));
    else if (joins) expect(group, `${id} joins`).toBe(groupOfTarget);
    else if (group !== formerGroups.get(id)) expect(group, `${id} leaves`).toBe('');
  }

  // A target that moved along is no fixed point to measure the place from.
  if (moved.has(target)) return;
  const first = after.findIndex(({ id }) => moved.has(id));
  // The moved layers must lie together: with two of them at 3 and 4, the target is expected at 5
  // when they went in front of it, and at 2 when they went behind.
  const neighbour = inFront ? after[first + moved.size] : after[first - 1];
  // What doesn't join the target's group lies beside all of it.
  const isBesideGroup = !joins && groupOfTarget !== '' && neighbour?.group === groupOfTarget;
  expect(neighbour?.id === target || isBesideGroup, `the place beside ${target}`).toBe(true);
}

it('keeps the list and the canvas in one order through 500 drags', () =>
  inRandomRounds({ seed: 7, rounds: 1 }, random => {
    const canvas = createTestCanvas({ transformerConfig: { handleModes: { lock: {} } } });
    const ids = Array.from({ length: 24 }, (_, i) => `e${i}`);
    canvas.importDisplayJSON(ids.map((id, i) => shapeRecord(id, { x: i * 30 })));
    canvas.clearSelected();
    // Groups of four, three and six leave eleven elements loose, before, between and behind them.
    for (const members of [ids.slice(2, 6), ids.slice(9, 12), ids.slice(15, 21)]) canvas.createGroup(members);

    const elements = () => [...canvas.getInteractiveElements()].sort((one, other) => other.zOrder - one.zOrder);
    const layers = (): Layer[] =>
      elements().map(({ id, groupTag }) => ({ id, group: groupTag.startsWith('g-') ? groupTag : '' }));
    const rowsNow = () => buildRows(canvas.exportCanvasJSONTree());

    let drops = 0;
    // Turns that plan no move don't count as drops. The limit of 5000 ends the loop should moves
    // become rare, and the count at the end then fails.
    for (let turn = 0; drops < 500 && turn < 5000; turn++) {
      const before = rowsNow();
      const all = [...before.byKey.values()];
      const clicked = random.pick(all);
      const { elements: chosen, groups } = selectByClick(
        before,
        clicked,
        random.pick(['alone', 'toggle', 'range']),
        random.pick(all).key,
      );
      canvas.updateSelectedByIds(chosen, groups, true);

      // Read again after selecting, because a dragged row that is selected takes the other
      // selected ones along.
      const rows = rowsNow();
      const listed = listRows(rows.top, new Set([...rows.byKey.values()].filter(isGroupRow).map(({ key }) => key)));
      const dragged = random.pick(listed);
      // Heights past the last row are included, to reach the drop at the very end.
      const place = placeAt(listed, rows.top, random.between(0, listed.length + 1));
      const move = place && planMove(rows, dragged, place);
      if (!move) continue;
      drops++;
      const layersBefore = layers();
      canvas.updateDisplaysZOrderAfterZOrder(move);

      const layersAfter = layers();
      const shown = rowsNow();
      const inList = listRows(shown.top, new Set(shown.byKey.keys())).filter(row => !isGroupRow(row));
      expect(inList.map(({ key }) => key)).toEqual(layersAfter.map(({ id }) => id));
      expectDropped(layersBefore, layersAfter, move);

      if (random.chance(0.4)) {
        canvas.undo();
        expect(layers()).toEqual(layersBefore);
        canvas.redo();
        expect(layers()).toEqual(layersAfter);
        // Leaving some drops undone lets later drags start from an undone state as well.
        if (random.chance()) canvas.undo();
      }
    }
    expect(drops).toBe(500);
  }));
