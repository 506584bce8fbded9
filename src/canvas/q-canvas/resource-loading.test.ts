// @vitest-environment happy-dom
import { afterEach, expect, it } from 'vitest';
import type { SceneElement } from '../contracts';
import { registerResourceLoader } from '../formats/resource-loaders';
import { createDisplayByType } from '../model/kinds';
import '../tools/compound-path';
import { openCanvas } from '../tools/testing/open-canvas';
import type { QCanvas } from './q-canvas';
import { canvasWith, idsOn, shapeRecord } from './testing/test-canvas';

afterEach(() => document.body.replaceChildren());

/**
 * The source becomes the id, so that the assertions can name each loaded element.
 */
const shapeOf = (source: unknown) => createDisplayByType<SceneElement>('RECT', shapeRecord(String(source))) ?? null;

it('keeps the first of several files when something else is undone before the last one is read', async () => {
  const canvas = canvasWith(shapeRecord('a'));
  canvas.updateInitLog();
  // The promise runs its callback at once, so `readLast` is the real release before the loader can
  // wait for it.
  let readLast = () => {};
  const lastIsRead = new Promise<void>(resolve => (readLast = resolve));
  registerResourceLoader('file', async ({ source }) => {
    if (source === 'last') await lastIsRead;
    return { result: shapeOf(source) };
  });
  const files = ['first', 'last'].map(source => ({ sourceData: { name: 'file', data: { source } } }));
  const importing = canvas.replaceDisplayWithNewRes({ originIds: [], resArr: files });
  // One turn of the event loop lets the first file be read and leaves the import waiting for the
  // last.
  await new Promise(resolve => setTimeout(resolve));
  canvas.translateSelected({ x: 5, y: 0 });
  // Takes back the move just made, while the import is still pending.
  canvas.undo();
  readLast();
  await importing;
  expect(idsOn(canvas)).toEqual(['a', 'first', 'last']);
  // A single undo removes both files, which shows that they came as one step.
  canvas.undo();
  expect(idsOn(canvas)).toEqual(['a']);
});

it.each([
  ['a file', canvas => canvas.loadResToViewport('file', { source: 'new' })],
  ['a result', canvas => canvas.importDisplayJSON([shapeRecord('new')])],
  ['a copy', canvas => canvas.importCopyPasteData([shapeRecord('new')])],
] satisfies [string, (canvas: QCanvas) => unknown][])('undoes %s that came during a drag', async (_, bring) => {
  registerResourceLoader('file', async ({ source }) => ({ result: shapeOf(source) }));
  const { canvas, send, move } = openCanvas();
  canvas.importDisplayJSON([shapeRecord('a', { x: 50, y: 50 })], { createNewID: false });
  canvas.updateInitLog();
  move(60, 55);
  send('pointerdown', 60, 55);
  // The drag moves a by 30, from x 50 to 80, and is still held when the new element arrives.
  move(90, 85);
  await bring(canvas);
  send('pointerup', 90, 85);
  expect(idsOn(canvas)).toHaveLength(2);
  // The arrival is undone first and leaves a at 80; the drag is a step of its own below it.
  canvas.undo();
  expect([idsOn(canvas), canvas.getElementById('a')!.x]).toEqual([['a'], 80]);
  canvas.undo();
  expect(canvas.getElementById('a')!.x).toBe(50);
});

it('brings a file back that came while contours were edited', async () => {
  registerResourceLoader('file', async ({ source }) => ({ result: shapeOf(source) }));
  const { canvas } = openCanvas();
  const dPath = 'M0,0L30,0L30,20ZM40,0L60,0L60,20Z';
  canvas.importDisplayJSON([{ id: 'path', type: 'PATH', dPath, x: 50, y: 50 }], { createNewID: false });
  canvas.updateInitLog();
  // Loading starts before the contours are opened and ends while they are being edited.
  const loading = canvas.loadResToViewport('file', { source: 'new' });
  canvas.updateSubEditMode('COMPOUND_PATH_EDIT', { target: 'path' });
  await loading;
  canvas.finishCurMode();
  // Running to both ends of the history keeps the test independent of how many steps the editing
  // made.
  while (canvas.canUndo) canvas.undo();
  expect(idsOn(canvas)).toEqual(['path']);
  while (canvas.canRedo) canvas.redo();
  expect(idsOn(canvas)).toEqual(['new', 'path']);
});
