import { beforeAll, describe, expect, it, vi } from 'vitest';
import { loadPathKitForTests } from '../../../tests/helpers/load-path-kit';
import type { QCanvas } from './q-canvas';
import { splitIntoSubPaths, splitTextToCharacters } from './split-elements';
import { canvasWith, idsOn, shapeRecord } from './testing/test-canvas';

beforeAll(loadPathKitForTests);

const boxes = (canvas: QCanvas) =>
  canvas.getInteractiveElements().map(element => {
    const { x, y, width, height } = canvas.getDisplaysBounds([element]);
    return [x, y, width, height].map(value => Math.round(value * 1e4) / 1e4);
  });

/** As the tool does it, once the outline is known. */
function unite(canvas: QCanvas): void {
  const { selectedIds, ...info } = canvas.getBoolEleInfo('union');
  canvas.drawBoolResult('union', 'M5,5L25,5L25,25Z', { ...info, selectedIDs: selectedIds });
}

describe('boolean operations', () => {
  it('describe the elements from the lowest up, in millimetres', () => {
    const canvas = canvasWith(
      shapeRecord('high', { x: 10, y: 20, zOrder: 5 }),
      shapeRecord('low', { type: 'CIRCLE', zOrder: 1, isFill: true, layerColor: '#ff0000' }),
    );
    canvas.viewport.scale.set(3);
    const input = canvas.getBoolEleInfo('difference', canvas.selected, { mode: 'skia' });
    expect(input).toMatchObject({ isFill: true, layerColor: '#ff0000', inheritAttr: { isFill: true } });
    const [low, high] = input.skiaData!.pathInfos;
    expect(low[0]).toContain('C');
    expect(high[1].map(value => Math.round(value * 1e9) / 1e9)).toEqual([1, 0, 10, 0, 1, 20, 0, 0, 1]);
    expect(input.inheritAttr).not.toHaveProperty('sourceId');
  });

  it('put the result in the place of its sources, in one step', () => {
    const canvas = canvasWith(shapeRecord('a'), shapeRecord('b', { x: 30, isFill: true }));
    const heard = vi.fn();
    canvas.on('MESSAGE_TO_PLUGIN', message => message.eventName === 'OPERATION_EXEC' && heard(message.data.phase));
    unite(canvas);
    expect(boxes(canvas)).toEqual([[5, 5, 20, 20]]);
    expect(canvas.selected).toHaveLength(1);
    expect(heard.mock.calls.flat()).toEqual(['before', 'after']);
    canvas.undo();
    expect(idsOn(canvas)).toEqual(['a', 'b']);
    canvas.redo();
    expect(boxes(canvas)).toEqual([[5, 5, 20, 20]]);
  });

  it('leave nothing of an empty result, and can be undone', () => {
    const canvas = canvasWith(shapeRecord('a'), shapeRecord('b', { x: 100 }));
    canvas.drawBoolResult('intersection', 'M0,0', { selectedIDs: ['a', 'b'] });
    expect(idsOn(canvas)).toEqual([]);
    canvas.undo();
    expect(idsOn(canvas)).toEqual(['a', 'b']);
  });
});

it.each<[string, (canvas: QCanvas) => unknown]>([
  ['compound path', canvas => canvas.makeCompoundPath('all')],
  ['union', unite],
])('leaves on a hidden layer what is made there: a %s', (_, make) => {
  const layer = { layerTag: '#ff0000', layerColor: '#ff0000' };
  const canvas = canvasWith(shapeRecord('a', layer), shapeRecord('b', layer));
  const layerAttributes = { layerTag: layer.layerTag, visible: false };
  canvas.updateDisplayObjectsAttributes({ layerAttributes }, { displayObjectsQuery: 'all' });
  make(canvas);
  expect(canvas.getInteractiveElements().at(-1)).toMatchObject({ layerTag: '#ff0000', visible: false });
});

it('makes nothing of the hidden members of a selected group, and leaves them there', () => {
  const canvas = canvasWith(shapeRecord('hidden'), shapeRecord('a', { x: 30 }), shapeRecord('b', { x: 40 }));
  canvas.createGroup();
  canvas.toggleVisibleStateByIds(['hidden']);
  const { selectedIds, visible } = canvas.getBoolEleInfo('union');
  expect([selectedIds.sort(), visible]).toEqual([['a', 'b'], true]);
  const path = canvas.makeCompoundPath()!;
  expect(path.visible).toBe(true);
  expect(idsOn(canvas)).toEqual(['hidden', path.id].sort());
  expect([canvas.selected, canvas.selectedGroupTags]).toEqual([[path], []]);
  canvas.undo();
  expect(idsOn(canvas)).toEqual(['a', 'b', 'hidden']);
});

describe('compound paths', () => {
  it('join shapes where they stand and release them again', () => {
    const canvas = canvasWith(shapeRecord('a', { x: 10, y: 5 }), shapeRecord('b', { x: 50, y: 5, angle: 90 }));
    const before = boxes(canvas);
    const path = canvas.makeCompoundPath()!;
    expect(path).toMatchObject({ type: 'PATH', fillRule: 'evenodd', isCompoundPath: true });
    expect(canvas.selected).toEqual([path]);
    const parts = canvas.releaseObject([path], splitIntoSubPaths);
    expect(parts.map(({ type, sourceId }) => [type, sourceId])).toEqual([
      ['PATH', path.id],
      ['PATH', path.id],
    ]);
    expect(boxes(canvas)).toEqual(before);
    canvas.undo();
    canvas.undo();
    expect(idsOn(canvas)).toEqual(['a', 'b']);
  });

  it('need two shapes', () => {
    const canvas = canvasWith(shapeRecord('a'));
    expect(canvas.makeCompoundPath()).toBeNull();
    expect(canvas.toPath()).toMatchObject([{ type: 'PATH', sourceId: 'a' }]);
  });
});

it('leaves a layer in its place when all that lies on it is made anew', () => {
  const layer = (color: string) => ({ layerTag: color, layerColor: color });
  const canvas = canvasWith(
    shapeRecord('a', layer('#fe0002')),
    shapeRecord('b', { x: 10, ...layer('#fe0002') }),
    shapeRecord('c', { x: 50, ...layer('#00befe') }),
  );
  const layers = { ...canvas.layerMap };
  expect(layers).toMatchObject({ '#fe0002': { order: 1 }, '#00befe': { order: 2 } });
  canvas.selected = canvas.getViewportDisplayObjects(['a', 'b']);
  canvas.makeCompoundPath();
  expect(canvas.layerMap).toEqual(layers);
  canvas.releaseCompoundPath();
  expect(canvas.layerMap).toEqual(layers);
  const { selectedIds: selectedIDs, inheritAttr } = canvas.getBoolEleInfo('union');
  canvas.drawBoolResult('union', 'M5,5L25,5L25,25Z', { selectedIDs, inheritAttr });
  expect(canvas.layerMap).toEqual(layers);
  // Whoever draws on it later begins a new one.
  canvas.removeSelected();
  canvas.importDisplayJSON([shapeRecord('d', layer('#fe0002'))]);
  expect(canvas.layerMap['#fe0002'].order).toBe(3);
});

it('splits a text into its letters, each where it stood, whatever the font lacks', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const canvas = canvasWith(
    shapeRecord('text', { type: 'TEXT', text: 'H?E', x: 20, y: 30, angle: 20, width: undefined, height: undefined }),
  );
  const [text] = canvas.getInteractiveElements();
  const [a, b] = [...text.children].map(glyph => glyph.getBounds());
  const parts = canvas.releaseObject([text], splitTextToCharacters);
  expect(parts.map(part => (part as unknown as { text: string }).text)).toEqual(['H', 'E']);
  [a, b].forEach((box, i) => {
    const { x, y, width } = parts[i].children[0].getBounds();
    expect([x, y, width].map(value => value.toFixed(4))).toEqual([box.x, box.y, box.width].map(v => v.toFixed(4)));
  });
});

it('adds a path drawn in millimetres where it was drawn, and takes compound paths apart', () => {
  const canvas = canvasWith();
  const path = canvas.addPathToViewport('M10,10L20,10L20,20Z M40,40L50,40L50,50Z', '#fe0002', '#fe0002')!;
  expect(canvas.getDisplaysBounds([path])).toMatchObject({ x: 10, y: 10, width: 40, height: 40 });
  canvas.updateSelectedByIds([path.id]);
  const parts = canvas.releaseCompoundPath();
  expect(parts.map(part => canvas.getDisplaysBounds([part]).x)).toEqual([10, 40]);
});
