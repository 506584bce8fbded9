// @vitest-environment happy-dom
import { describe, expect, it } from 'vitest';
import { GuideLinePlugin } from '../../plugins/guide-line-plugin';
import { GraphicsNode, LabelNode } from '../../scene';
import { openCanvas } from '../testing/open-canvas';
import { createGuideLineCoordinate, handleCoordinate } from './guide-lines';
import { SnapIndex } from './snap-index';

/** Rectangles of 20 by 10, by their top-left corners; the view at one pixel for each unit, so things snap within 4. */
function openWithGuides(...corners: [number, number][]) {
  const opened = openCanvas({ viewportConfig: { worldWidth: 4000, worldHeight: 3000 } });
  const { canvas } = opened;
  const plugin = new GuideLinePlugin();
  canvas.registerPlugin(plugin);
  // At zoom 1 the places in the tests are screen pixels as well, so every distance below can be
  // held against the 4 directly.
  canvas.viewport.setZoom(1);
  canvas.importDisplayJSON(
    corners.map(([x, y], i) => ({
      id: `e${i}`,
      type: 'RECT',
      x,
      y,
      width: 20,
      height: 10,
      scale: { x: 1, y: 1 },
      layerTag: '#00befe',
      layerColor: '#00befe',
      isFill: true,
    })),
  );
  // Each test starts with nothing selected and picks its element by pressing on it.
  canvas.clearSelected();
  const elements = corners.map((_, i) => canvas.viewport.getInteractiveElements({ ids: [`e${i}`] })[0]);
  const place = (index: number) => {
    const { x, y } = elements[index].toJSON(canvas.viewport);
    // Rounds to six decimals, so that the sums of a long drag can be compared exactly.
    return [x, y].map(value => Math.round(value! * 1e6) / 1e6);
  };
  const shown = () => {
    const nodes = plugin.guideLine.container.children;
    return {
      lines: nodes.filter(node => node instanceof GraphicsNode).length,
      labels: nodes.filter(node => node instanceof LabelNode).map(label => label.text),
    };
  };
  return { ...opened, plugin, elements, place, shown };
}

describe('smart guides', () => {
  it('pull the selection onto an edge, show the gap, and let go', () => {
    // Both rectangles are pressed and moved by their place at the start: the press at 205, 205
    // lies 5 inside the second one.
    const { send, move, place, shown } = openWithGuides([100, 100], [200, 200]);
    move(205, 205);
    send('pointerdown', 205, 205);
    // Puts the rectangle at 145, 175, far from every edge of the first one: no line may show.
    move(150, 180);
    expect([place(0), shown().lines]).toEqual([[100, 100], 0]);
    // The left edges are 3 apart.
    move(108, 205);
    expect(place(1)).toEqual([100, 200]);
    // The label gives the free space between the two: the first ends at 110, the second begins at
    // 200.
    expect(shown()).toEqual({ lines: 1, labels: ['90.0 mm'] });
    // The pointer is now 94 left of the press, so the left edge belongs at 106. That is 6 from the
    // edge at 100, and the earlier pull of 3 must not linger in the result.
    move(111, 205);
    expect(place(1)).toEqual([106, 200]);
    expect(shown().lines).toBe(0);
    send('pointerup', 111, 205);
  });

  it('add nothing up, however many of them are crossed', () => {
    // Ten rectangles in a slanting row, from 300, 100 to 633, 307, so that the drag meets new
    // edges on both axes all the way.
    const columns = Array.from({ length: 10 }, (_, i): [number, number] => [300 + i * 37, 100 + i * 23]);
    const { send, move, place, canvas } = openWithGuides([200, 70], ...columns);
    move(205, 75);
    send('pointerdown', 205, 75);
    // There and back with different steps, 1.7 and 1.3, so the way back stops at other places than
    // the way out. If a pull were added to the next move, the errors would pile up here.
    for (let x = 206; x < 700; x += 1.7) move(x, 75 + (x - 205) * 0.6);
    for (let x = 700; x > 206; x -= 1.3) move(x, 75 + (x - 205) * 0.6);
    move(205 + 9, 75 + 9);
    move(205, 75);
    // With the pointer back where it was pressed, the element must be back too.
    expect(place(0)).toEqual([200, 70]);
    send('pointerup', 205, 75);
    expect(canvas.selected).toHaveLength(1);
  });

  it('move nothing when a press only trembles', () => {
    // The left edges are only 2 apart, so a real drag would pull the second rectangle to 100; a
    // move of one pixel must not count as one.
    const { send, move, place } = openWithGuides([100, 100], [102, 200]);
    send('pointerdown', 110, 205);
    move(111, 205);
    send('pointerup', 111, 205);
    expect(place(1)).toEqual([102, 200]);
  });

  it('follow the model that the canvas works in', () => {
    const { canvas, plugin, elements } = openWithGuides([100, 100], [200, 200]);
    const toggle = (data: object) => plugin.onMessage({ eventName: 'TOGGLE_MODEL', data });
    toggle({ model: 'vectorEdit', selected: [elements[0]] });
    expect(plugin.guideLine).toMatchObject({ name: 'VECTOR_EDITOR', triggerModel: 'down' });
    // The toggle above told only the plugin. This message makes it go by the canvas again, which
    // is in no vector editing.
    canvas.emit('MESSAGE_TO_MAIN', { eventName: 'UPDATE_INTERNAL_DATA' });
    expect(plugin.guideLine.name).toBe('NORMAL');
    expect(plugin.guideLine.container.parent).toBe(canvas.viewport);
  });
});

describe('guide lines', () => {
  // Each row has the lists of targets, the expected hits and the signed way to the nearest target.
  // 12 is 2 beyond 10 and gives 2, 8 gives -2; at equal distance the earlier list wins. A hit
  // names the index of its list, and 10.0005 still hits 10 within the tolerance of 0.001, which
  // leaves 0 as the way.
  it.each([
    [[[12, 30]], [], 2],
    [[[8, 12]], [], -2],
    [[[12], [8]], [], 2],
    [[[8], [12]], [], -2],
    [[[18]], [], 8],
    [[[11], [10.0005, 3]], [[10, 1]], 0],
    [
      [[5, 10], [], [0]],
      [
        [5, 0],
        [10, 0],
        [0, 2],
      ],
      0,
    ],
  ])('find the way from 0, 5 and 10 to %j', (targets, hits, min) => {
    const result = new SnapIndex(targets).compare([0, 5, 10], 8, 0.001);
    expect(result.hits.map(({ coordinate, target }) => [coordinate, target])).toEqual(hits);
    expect(result.min).toBe(min);
  });

  it('measures a gap that two guides share only once', () => {
    // Two parallel guides from 0 to 20, with the moved box from 50 to 60. The gap from 20 to 50
    // gets colour 2 on the first guide; on the second it is part of the plain line from 0 to 50.
    const found = [0, 10].map(coordinate => ({ coordinate, min: 0, max: 20 }));
    const segments = createGuideLineCoordinate(handleCoordinate(found, [50, 55, 60]), 1, 2);
    expect(segments.map(({ min, max, coordinate, color }) => [coordinate, min, max, color])).toEqual([
      [0, 0, 20, 1],
      [0, 20, 50, 2],
      [0, 50, 60, 1],
      [10, 0, 50, 1],
      [10, 50, 60, 1],
    ]);
  });
});

it('takes the lead-in lines of an extension along with their elements', async () => {
  const { canvas, plugin, elements } = openWithGuides([100, 100], [200, 200], [300, 100], [400, 200]);
  // No element has the id 'gone': such an entry must drop out without harm.
  const tangentLineData = [{ id: 'e2' }, { id: 'gone' }];
  const extension = {
    name: 'TangentLineViewPlugin',
    onMessage: ({ eventName, data }: { eventName: string; data?: any }) => {
      if (eventName === 'GET_TANGENT_LINE_DATA')
        data.cb([
          { id: 'e0', tangentLineData },
          { id: 'e1', tangentLineData: [{ id: 'e3' }] },
        ]);
    },
  };
  canvas.registerPlugin(extension);
  canvas.emit('MESSAGE_TO_MAIN', { eventName: 'UPDATE_INTERNAL_DATA' });
  canvas.selected = [elements[0]];
  // Lets one round of microtasks pass before the lists of the guide lines are read.
  await Promise.resolve();
  expect(plugin.guideLine.selected.map(({ id }) => id)).toEqual(['e0', 'e2']);
  // Sorted, because the order of the others does not matter here.
  expect(plugin.guideLine.unSelected.map(({ id }) => id).sort()).toEqual(['e1', 'e3']);
});
