/*
 * Checks that an array being tried out replaces its source only once it is accepted. The tests
 * cover accepting, giving up, undoing during the trial, and a file that arrives meanwhile.
 * `preview` starts a trial with a fixed set of copies, so most tests don't depend on how arrays
 * are computed.
 */
import { expect, it } from 'vitest';
import { BATCH_CREATE_TYPE } from '../enums';
import type { QCanvas } from './q-canvas';
import { canvasWith, idsOn, shapeRecord } from './testing/test-canvas';

/** Tried out twice, as by a form in which a value changes. */
const preview = (canvas: QCanvas) => {
  // Stands in for the real computation: a source at x 0 gives three copies at 0, 30 and 60, each
  // in a list of its own.
  canvas.batchCreate.create = (_type, [record]) =>
    [0, 30, 60].map(dx => [{ ...record, id: `copy${dx}`, x: record.x! + dx, sourceId: record.id }]);
  canvas.batchCreateOnTemp('createLinerArrays', {});
  canvas.batchCreateOnTemp('createLinerArrays', {});
};

it('puts an array in the place of its source, as one group, in one step', () => {
  const canvas = canvasWith(shapeRecord('a'));
  preview(canvas);
  expect([canvas.editing, canvas.getElementById('a')!.visible]).toEqual([true, false]);
  // Keeps the last three entries, which are the copies of the second trial.
  canvas.batchCreate.temp = canvas.batchCreate.temp.slice(-3);
  const { res } = canvas.finishBatchCreate({ cancel: false, groupTogether: true });
  expect(res.map(({ id, visible }) => [id, visible])).toEqual([
    ['copy0', true],
    ['copy30', true],
    ['copy60', true],
  ]);
  expect([canvas.editing, canvas.selectedGroupTags.length, canvas.selected.length]).toEqual([false, 1, 3]);
  // One undo has to remove all three copies and bring the source back visible.
  canvas.undo();
  expect([idsOn(canvas), canvas.getElementById('a')!.visible]).toEqual([['a'], true]);
});

it('leaves a hidden source hidden when its array is given up', () => {
  // The source starts hidden, so showing it after the trial would be wrong.
  const canvas = canvasWith(shapeRecord('a', { visible: false, visibleState: false }));
  preview(canvas);
  // Without arguments the call cancels, hence the empty result.
  expect(canvas.finishBatchCreate().res).toEqual([]);
  expect([idsOn(canvas), canvas.getElementById('a')!.visible]).toEqual([['a'], false]);
});

it('changes nothing that is saved while an array is tried out, which an undo ends', () => {
  const canvas = canvasWith(shapeRecord('a'));
  canvas.updateInitLog();
  canvas.translateSelected({ x: 10, y: 0 });
  preview(canvas);
  // The selection is empty for the second trial, yet copies appear, because the sources noted at
  // the first trial are still used.
  canvas.clearSelected();
  preview(canvas);
  expect(canvas.batchCreate.temp).not.toEqual([]);
  // The hidden source is exported as visible, and the copies are not exported at all.
  expect(canvas.exportCanvasProjectJSON().displays.map(({ visible }) => visible)).toEqual([true]);
  // The same undo also takes back the move by 10, so x is 0 again.
  canvas.undo();
  expect([canvas.editing, canvas.tempLayer.children.length]).toEqual([false, 0]);
  expect([canvas.getElementById('a')!.visible, canvas.getElementById('a')!.x]).toEqual([true, 0]);
});

it('takes an array back that was tried out while a file arrived', () => {
  const canvas = canvasWith(shapeRecord('a'));
  canvas.updateInitLog();
  canvas.batchCreateOnTemp(BATCH_CREATE_TYPE.LINER, { colNum: 2, colSpace: 3, rowNum: 1, rowSpace: 3 });
  // The import happens between trial and acceptance and must stay a step of its own: the undo
  // below removes the array but keeps 'file'.
  canvas.importDisplayJSON([shapeRecord('file')], { autoSelected: false });
  canvas.finishBatchCreate({ cancel: false });
  canvas.undo();
  expect(idsOn(canvas)).toEqual(['a', 'file']);
});
