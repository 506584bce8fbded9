// @vitest-environment happy-dom
import '../../testing/fake-host';
import '../../testing/database';
import { beforeEach, expect, it, vi } from 'vitest';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { ShapeMatchHelper } from '@/workers/clients/shapes';
import { useOperationStore } from '../../history/operation-store';
import { openEditor, rectangle } from '../../testing/open-editor';
import type { EditorStore } from '../editor-store';

let editor: EditorStore;
let canvas: QCanvas;
/** The camera has seen an empty bed. */
beforeEach(async () => {
  editor = await openEditor();
  canvas = editor.canvas!;
  const getContext = () => ({ getImageData: () => ({ data: [] }) });
  vi.spyOn(canvas, 'takeBackgroundPicture').mockReturnValue({ width: 400, height: 300, getContext } as never);
});

it('puts copies where the camera saw a place, and takes back those that reach over the edge', async () => {
  canvas.setZoom(2);
  canvas.importDisplayJSON([rectangle('a'), rectangle('b', { x: 40, y: 10 })], { createNewID: false });
  canvas.selectSpecDisplays(['a', 'b']);
  const shapeMatchData = await editor.getShapeMatchData();
  const { scaleW, scaleH } = shapeMatchData;
  const points = [
    [200, 100, 90],
    [376, 100, 0],
    [900, 100, 0],
  ].map(([x, y, angle]) => ({ point_x: x * scaleW, point_y: y * scaleH, angle: angle }));
  const request = { resultPoints: { points }, shapeMatchData, overflowHandling: true };
  const { removeIds } = await editor.smartFillToCanvas(request);
  expect(removeIds).toHaveLength(2);
  const copies = canvas.getInteractiveElements().filter(({ id }) => !['a', 'b'].includes(id));
  const { x, y, width, height } = canvas.getDisplaysBounds(copies);
  expect([x, y, width, height].map(Math.round)).toEqual([195, 75, 10, 50]);
  await editor.updateDisplayAttr({ x: 20 }, {}, ['a']);
  await useOperationStore().undo();
  expect(copies.map(({ id }) => canvas.getElementById(id)?.id)).toEqual(copies.map(({ id }) => id));
});

it('burns nothing twice when somebody fills once more', async () => {
  vi.stubGlobal('Worker', EventTarget);
  vi.spyOn(ShapeMatchHelper.prototype, 'destroy').mockReturnValue();
  // One piece lies the other way round, and no picture is quite like the one before.
  const places = [
    { x: 200, y: 100, turn: 180 },
    { x: 60, y: 200, turn: 0 },
  ];
  let shift = 0;
  const match = vi
    .spyOn(ShapeMatchHelper.prototype, 'shapeMatch')
    .mockImplementation(async given =>
      places.map(({ x, y, turn }) =>
        (given as ReturnType<typeof rectangle>[]).map(record => ({ ...record, x: x + shift, y, angle: turn })),
      ),
    );
  canvas.importDisplayJSON([rectangle('a')], { createNewID: false });
  canvas.selectSpecDisplays(['a']);
  await editor.shapeMatch();
  expect(canvas.getInteractiveElements()).toHaveLength(3);
  places.push({ x: 300, y: 200, turn: 0 });
  shift = 0.5;
  await editor.shapeMatch();
  expect(canvas.getInteractiveElements()).toHaveLength(4);

  match.mockImplementation(async () => {
    canvas.removeElements(['a'], true);
    return [[rectangle('a', { x: 350 })]];
  });
  await editor.shapeMatch();
  expect(canvas.getInteractiveElements()).toHaveLength(3);
  vi.unstubAllGlobals();
});
