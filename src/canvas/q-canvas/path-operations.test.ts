/*
 * Checks path operations on a real test canvas: boolean results, compound paths, outlines, split
 * text, arrays, traced strokes, fitting and the central axis. Most tests build a canvas from
 * records, run one operation on the selection and read back ids, boxes or selection. Many then
 * undo, since an operation has to come back in one step. The geometry library is loaded once
 * before all of them.
 */
import { beforeAll, describe, expect, it, vi } from 'vitest';
import { loadPathKitForTests } from '../../../tests/helpers/load-path-kit';
import { PathData } from '@/geometry/path-data';
import { signedPolygonArea } from '@/geometry/points-and-rects';
import { splitIntoSubPaths, splitTextToCharacters } from './boolean-operations';
import type { QCanvas } from './q-canvas';
import { createTestCanvas, shapeRecord } from './testing/test-canvas';

beforeAll(loadPathKitForTests);

/**
 * Sorted, so that the comparison does not depend on stacking. Expected lists have to be in sorted
 * order as well.
 */
const ids = (canvas: QCanvas) =>
  canvas
    .getInteractiveElements()
    .map(({ id }) => id)
    .sort();

/**
 * Everything imported is selected at once, so operations that work on the selection need no
 * further preparation. The import asks for no record, and an undo in the tests leads back to these
 * elements.
 */
function canvasWith(...records: ReturnType<typeof shapeRecord>[]): QCanvas {
  const canvas = createTestCanvas();
  canvas.importDisplayJSON(records, { needRecord: false, autoSelected: false });
  canvas.selected = canvas.getInteractiveElements();
  return canvas;
}

/**
 * Rounded to four decimals, because `toEqual` would fail on the tiny errors of floating-point
 * geometry.
 */
const boxes = (canvas: QCanvas) =>
  canvas.getInteractiveElements().map(element => {
    const { x, y, width, height } = canvas.getDisplaysBounds([element]);
    return [x, y, width, height].map(value => Math.round(value * 1e4) / 1e4);
  });

/** As the tool does it, once the outline is known. */
function unite(canvas: QCanvas): void {
  // The two methods spell the id list differently, hence the renaming; the remaining attributes
  // pass through unchanged.
  const { selectedIds, ...info } = canvas.getBoolEleInfo('union');
  canvas.drawBoolResult('union', 'M5,5L25,5L25,25Z', { ...info, selectedIDs: selectedIds });
}

describe('boolean operations', () => {
  it('describe the elements from the lowest up, in millimetres', () => {
    // The record with the higher `zOrder` comes first on purpose: the result must follow the
    // stacking and not the order of import. The expected fill and colour are those of the lower
    // one.
    const canvas = canvasWith(
      shapeRecord('high', { x: 10, y: 20, zOrder: 5 }),
      shapeRecord('low', { type: 'CIRCLE', zOrder: 1, isFill: true, layerColor: '#ff0000' }),
    );
    // Zoom must leave no trace in the result: the matrix below has to say 10 and 20, not 30 and
    // 60.
    canvas.viewport.scale.set(3);
    const input = canvas.getBoolEleInfo('difference', canvas.selected, { mode: 'skia' });
    expect(input).toMatchObject({ isFill: true, layerColor: '#ff0000', inheritAttr: { isFill: true } });
    const [low, high] = input.skiaData!.pathInfos;
    expect(low[0]).toContain('C');
    // Nine numbers of a 3 by 3 matrix, row by row; the shift stands at the end of the first two
    // rows.
    expect(high[1].map(value => Math.round(value * 1e9) / 1e9)).toEqual([1, 0, 10, 0, 1, 20, 0, 0, 1]);
    expect(input.inheritAttr).not.toHaveProperty('sourceId');
  });

  it('put the result in the place of its sources, in one step', () => {
    const canvas = canvasWith(shapeRecord('a'), shapeRecord('b', { x: 30, isFill: true }));
    const heard = vi.fn();
    // Other messages pass through the same event, so the name is tested before the phase is noted.
    canvas.on('MESSAGE_TO_PLUGIN', message => message.eventName === 'OPERATION_EXEC' && heard(message.data.phase));
    unite(canvas);
    expect(boxes(canvas)).toEqual([[5, 5, 20, 20]]);
    expect(canvas.selected).toHaveLength(1);
    // Each call is a list of arguments, which `flat` turns into a plain list of phases. Exactly
    // one pair shows that the whole replacement is a single operation.
    expect(heard.mock.calls.flat()).toEqual(['before', 'after']);
    canvas.undo();
    expect(ids(canvas)).toEqual(['a', 'b']);
    canvas.redo();
    expect(boxes(canvas)).toEqual([[5, 5, 20, 20]]);
  });

  it('leave nothing of an empty result, and can be undone', () => {
    const canvas = canvasWith(shapeRecord('a'), shapeRecord('b', { x: 100 }));
    // The shapes lie apart, and a lone move is how an empty intersection arrives. Both sources go
    // and no empty element may take their place.
    canvas.drawBoolResult('intersection', 'M0,0', { selectedIDs: ['a', 'b'] });
    expect(ids(canvas)).toEqual([]);
    canvas.undo();
    expect(ids(canvas)).toEqual(['a', 'b']);
  });
});

// Both ways of making a path run through the same check, with the name filling the placeholder in
// the title.
it.each<[string, (canvas: QCanvas) => unknown]>([
  ['compound path', canvas => canvas.makeCompoundPath('all')],
  ['union', unite],
])('leave on a hidden layer what is made there: a %s', (_, make) => {
  const layer = { layerTag: '#ff0000', layerColor: '#ff0000' };
  const canvas = canvasWith(shapeRecord('a', layer), shapeRecord('b', layer));
  const layerAttributes = { layerTag: layer.layerTag, visible: false };
  canvas.updateDisplayObjectsAttributes({ layerAttributes }, { displayObjectsQuery: 'all' });
  make(canvas);
  // The new element is the last in the list. It has to take over the hidden state of its layer, or
  // it would show up alone there.
  expect(canvas.getInteractiveElements().at(-1)).toMatchObject({ layerTag: '#ff0000', visible: false });
});

it('make nothing of the hidden members of a selected group, and leave them there', () => {
  const canvas = canvasWith(shapeRecord('hidden'), shapeRecord('a', { x: 30 }), shapeRecord('b', { x: 40 }));
  canvas.createGroup();
  // Hidden after grouping, so it is still a member of the selected group when the operations read
  // the selection.
  canvas.toggleVisibleStateByIds(['hidden']);
  const { selectedIds, visible } = canvas.getBoolEleInfo('union');
  // The hidden member counts neither as a source nor for the visibility of the result.
  expect([selectedIds.sort(), visible]).toEqual([['a', 'b'], true]);
  const path = canvas.makeCompoundPath()!;
  expect(path.visible).toBe(true);
  // The id of the path is made at run time, so the expected list is sorted too.
  expect(ids(canvas)).toEqual(['hidden', path.id].sort());
  expect([canvas.selected, canvas.selectedGroupTags]).toEqual([[path], []]);
  canvas.undo();
  expect(ids(canvas)).toEqual(['a', 'b', 'hidden']);
});

describe('compound paths', () => {
  it('join shapes where they stand and release them again', () => {
    // The turned shape shows that rotation survives the way into the path and out again: its box
    // must be the same afterwards.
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
    // Two steps were taken, releasing and joining, so it takes two undos to get the shapes back.
    canvas.undo();
    canvas.undo();
    expect(ids(canvas)).toEqual(['a', 'b']);
  });

  it('need two shapes', () => {
    const canvas = canvasWith(shapeRecord('a'));
    // One shape is refused with null and stays selected, which is why `toPath` can convert it
    // right after.
    expect(canvas.makeCompoundPath()).toBeNull();
    expect(canvas.toPath()).toMatchObject([{ type: 'PATH', sourceId: 'a' }]);
  });
});

it('leave a layer in its place when all that lies on it is made anew', () => {
  const layer = (color: string) => ({ layerTag: color, layerColor: color });
  const canvas = canvasWith(
    shapeRecord('a', layer('#fe0002')),
    shapeRecord('b', { x: 10, ...layer('#fe0002') }),
    shapeRecord('c', { x: 50, ...layer('#00befe') }),
  );
  // Joining, releasing and uniting each replace all elements of the first layer. The layer must
  // not lose its order in the moment between removal and adding.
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
  // Once the layer is really empty its old place is given up: the same colour comes back behind
  // the second layer, with order 3 and not 1.
  canvas.importDisplayJSON([shapeRecord('d', layer('#fe0002'))]);
  expect(canvas.layerMap['#fe0002'].order).toBe(3);
});

// An offset of 2 moves each side by 2. Outward the 40 square grows to 44 and its hole of 20
// shrinks to 16, which leaves 1936 - 256 = 1680; inward it is 36 and 24, so 1296 - 576 = 720.
it.each([
  ['external', 44 ** 2 - 16 ** 2],
  ['inner', 36 ** 2 - 24 ** 2],
] as const)('follow the holes of a compound path by an %s outline', async (direction, area) => {
  const canvas = canvasWith(
    shapeRecord('a', { width: 40, height: 40 }),
    shapeRecord('hole', { x: 10, y: 10, width: 20, height: 20 }),
  );
  canvas.makeCompoundPath();
  const { outlinePath } = await canvas.generateOutline({ offset: 2, join: 'miter', dir: [direction] });
  const contours = [...new PathData().addString(outlinePath[0]).iterateContoursAsPathData()];
  // A hole runs the other way round and has a negative area, so the plain sum already subtracts
  // it. The miter join keeps the corners square, as the expected areas need.
  expect(contours.reduce((sum, contour) => sum + signedPolygonArea(contour.getPoints()), 0)).toBeCloseTo(area, 2);
});

it('adds no outline that an undo has taken away', async () => {
  const canvas = canvasWith(shapeRecord('a'));
  canvas.updateInitLog();
  // Gives the undo below a step to take back while the outline is only being shown.
  canvas.translateSelected({ x: 5, y: 0 });
  await canvas.generateOutline({ offset: 2 });
  canvas.undo();
  // The undo has already destroyed the preview, so confirming finds nothing to add.
  canvas.confirmOutline();
  expect(ids(canvas)).toEqual(['a']);
});

it('splits a text into its letters, each where it stood, whatever the font lacks', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const canvas = canvasWith(
    shapeRecord('text', { type: 'TEXT', text: 'H?E', x: 20, y: 30, angle: 20, width: undefined, height: undefined }),
  );
  const [text] = canvas.getInteractiveElements();
  // Measured before the release, which replaces the text. The question mark gives no glyph here,
  // so the second child is the E.
  const [a, b] = [...text.children].map(glyph => glyph.getBounds());
  const parts = canvas.releaseObject([text], splitTextToCharacters);
  expect(parts.map(part => (part as unknown as { text: string }).text)).toEqual(['H', 'E']);
  [a, b].forEach((box, i) => {
    const { x, y, width } = parts[i].children[0].getBounds();
    // Compared as strings with four decimals, to leave room for rounding in the placement.
    expect([x, y, width].map(value => value.toFixed(4))).toEqual([box.x, box.y, box.width].map(v => v.toFixed(4)));
  });
});

describe('reading outlines', () => {
  it('finds the contour under the pointer', () => {
    const canvas = canvasWith(
      shapeRecord('path', { type: 'PATH', x: 10, y: 0, dPath: 'M0 0L10 0L10 10Z M40 0L50 0L50 10Z' }),
    );
    const [path] = canvas.getInteractiveElements();
    canvas.viewport.scale.set(2);
    // The second contour ends at x = 50 in the path and at 60 with the element's own shift of 10.
    // A point 1.5 beside that edge still finds it, and one 3 beside it does not.
    expect(canvas.getSubPathIndexByPoint({ x: 61.5, y: 5 }, path)).toMatchObject({ index: 1, closestPoint: { x: 60 } });
    expect(canvas.getSubPathIndexByPoint({ x: 63, y: 5 }, path)).toBeUndefined();
  });

  it('answers one path for one element, and a list for a list', () => {
    const canvas = canvasWith(shapeRecord('a', { x: 5 }));
    expect(canvas.getDisplayBoundsPath('a')).toBe('M5,0L25,0L25,10L5,10Z');
    expect(canvas.getDisplayBoundsPath(['a'])).toHaveLength(1);
  });
});

describe('arrays', () => {
  // Replaces the real generator by one that makes three copies, 30 apart. It runs twice, as when a
  // setting is changed, so a second preview over a first is always part of the test.
  const preview = (canvas: QCanvas) => {
    canvas.batchCreate.create = (_type, [record]) =>
      [0, 30, 60].map(dx => [{ ...record, id: `copy${dx}`, x: record.x! + dx, sourceId: record.id }]);
    canvas.batchCreateOnTemp('createLinerArrays', {});
    canvas.batchCreateOnTemp('createLinerArrays', {});
  };

  it('take the place of their source, as one group, in one step', () => {
    const canvas = canvasWith(shapeRecord('a'));
    preview(canvas);
    // During the preview the source is hidden, since the first copy lies exactly on it.
    expect([canvas.editing, canvas.getElementById('a')!.visible]).toEqual([true, false]);
    canvas.batchCreate.temp = canvas.batchCreate.temp.slice(-3);
    const { res } = canvas.finishBatchCreate({ cancel: false, groupTogether: true });
    expect(res.map(({ id, visible }) => [id, visible])).toEqual([
      ['copy0', true],
      ['copy30', true],
      ['copy60', true],
    ]);
    expect([canvas.editing, canvas.selectedGroupTags.length, canvas.selected.length]).toEqual([false, 1, 3]);
    // One undo must remove the copies and also make the source visible again.
    canvas.undo();
    expect([ids(canvas), canvas.getElementById('a')!.visible]).toEqual([['a'], true]);
  });

  it('leave a hidden source hidden when they are given up', () => {
    const canvas = canvasWith(shapeRecord('a', { visible: false, visibleState: false }));
    preview(canvas);
    // Called without options, finishing means giving up: no copies remain, and the source returns
    // to the state it had before, not simply to visible.
    expect(canvas.finishBatchCreate().res).toEqual([]);
    expect([ids(canvas), canvas.getElementById('a')!.visible]).toEqual([['a'], false]);
  });

  it('change nothing that is saved while they are tried out, and end with an undo', () => {
    const canvas = canvasWith(shapeRecord('a'));
    canvas.updateInitLog();
    canvas.translateSelected({ x: 10, y: 0 });
    preview(canvas);
    // A preview has to continue without a selection, so the source must be remembered from the
    // first run.
    canvas.clearSelected();
    preview(canvas);
    expect(canvas.batchCreate.temp).not.toEqual([]);
    // The source is hidden on the canvas but must be exported as visible, and the copies must not
    // be exported.
    expect(canvas.exportCanvasProjectJSON().displays.map(({ visible }) => visible)).toEqual([true]);
    canvas.undo();
    expect([canvas.editing, canvas.tempLayer.children.length]).toEqual([false, 0]);
    // The same undo ends the preview and takes back the move, so x is 0 again.
    expect([canvas.getElementById('a')!.visible, canvas.getElementById('a')!.x]).toEqual([true, 0]);
  });
});

it('lays traced strokes over their text and groups them', () => {
  const canvas = canvasWith(shapeRecord('text', { type: 'TEXT', text: 'HE', x: 20, y: 30, width: undefined }));
  const [text] = canvas.getInteractiveElements();
  const { width } = text.getLocalBounds();
  // Traced paths are enlarged four times and shifted by the padding. The point 10 + 4 × width
  // therefore leads back to width, and 10 to the edge of the text.
  const traced = { id: 'text', scale: { x: 4, y: 4 }, padding: 10 };
  canvas.addSingleLineTextToVp([
    { ...traced, path: `M10 10L${10 + width * 4} 10` },
    { ...traced, path: 'M10 10L10 20' },
    { ...traced, path: ' ' },
  ]);
  // The blank path yields no element, so two of the three remain.
  expect(canvas.selected).toHaveLength(2);
  expect(canvas.selectedGroupTags).toHaveLength(1);
  const line = canvas.getDisplaysBounds([canvas.selected[0]]);
  const box = canvas.getDisplaysBounds([text]);
  expect([line.x, line.y, line.width].map(v => v.toFixed(3))).toEqual([box.x, box.y, box.width].map(v => v.toFixed(3)));
});

it('fits new content into the box of the old', () => {
  const canvas = canvasWith(shapeRecord('a', { x: 10, y: 10, width: 200, height: 100 }));
  const size = { sourceSize: { width: 200, height: 100 }, targetSize: { width: 50, height: 50 } };
  canvas.adjustDisplay(canvas.selected, size);
  // The smaller ratio counts, 50 / 200 = 0.25, which gives 50 by 25. The 25 left over in height is
  // halved, so y is 10 + 12.5 = 22.5.
  expect(boxes(canvas)).toEqual([[10, 22.5, 50, 25]]);
});

it('keeps the central axis over its place in the work area', () => {
  const canvas = createTestCanvas();
  expect(canvas.centralAxisPosition).toBe(0);
  canvas.createCentralAxis(10);
  // Creating a second axis replaces the first, hence the count of one below.
  canvas.createCentralAxis(50);
  canvas.viewport.scale.set(2);
  // The axis is a child of the stage and not of the viewport, so it has to be moved on zoom: 50 in
  // the work area is 100 on screen. The event is sent by hand here.
  canvas.viewport.emit('zoomed', {});
  const axes = () => canvas.app.stage.children.filter(({ name }) => name === 'CENTRAL_AXIS');
  expect([axes().length, axes()[0]?.x, canvas.centralAxisPosition]).toEqual([1, 100, 50]);
  canvas.destroyCentralAxis();
  expect([axes().length, canvas.centralAxisPosition]).toEqual([0, 0]);
});
