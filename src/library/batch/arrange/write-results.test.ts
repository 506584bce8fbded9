// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { beforeEach, expect, it, vi } from 'vitest';
import { useOperationStore } from '@/project/history/operation-store';
import { neighbours } from '@/project/neighbours';
import type { EditorStore } from '@/project/stores/editor-store';
import { rectangle } from '@/project/testing/open-editor';
import { BatchTemplateService } from '../batch-template-service';
import type { BatchTemplateData } from '../data/batch-template-data';
import { ECanvasType } from '../names';
import { openBatch, PIXEL, variable } from '../testing/open-batch';
import { useBatchTable } from '../wizard/use-batch-table';
import { ResultCanvases } from './result-canvases';
import { saveCanvasData } from './write-results';

let editor: EditorStore;
let data: BatchTemplateData;

beforeEach(async () => {
  ({ editor, data } = await openBatch());
});

it('puts the pieces beside the template in one step, and takes nothing for no piece', async () => {
  const canvas = editor.canvas!;
  const present = () => canvas.getInteractiveElements().map(({ id }) => id);
  const before = present();
  const records = [rectangle('copy of name'), rectangle('copy of photo')];
  await saveCanvasData(data, [{ records, groups: [records.map(({ id }) => id!)] }]);
  expect(present()).toHaveLength(before.length + 2);

  // The template goes, and comes back, with that step.
  const isTemplate = () => BatchTemplateService.getDataMap.get(data.canvasId) === data;
  BatchTemplateService.giveUpTemplate(data.canvasId);
  expect(isTemplate()).toBe(false);
  await useOperationStore().undo();
  expect([isTemplate(), present()]).toEqual([true, before]);
  await useOperationStore().redo();
  expect([isTemplate(), present().length]).toEqual([false, before.length + 2]);
  await useOperationStore().undo();
  expect(isTemplate()).toBe(true);
  await expect(saveCanvasData(data, [{ records: [], groups: [[]] }])).rejects.toThrow();
});

it('leaves hidden in its pieces what the template hides with a group', async () => {
  const canvas = editor.canvas!;
  canvas.importDisplayJSON([rectangle('tag'), rectangle('guide'), rectangle('other guide')], { createNewID: false });
  canvas.createGroup(['guide', 'other guide']);
  canvas.editGroupById(canvas.getElementById('guide')!.groupTag, { visible: false });
  const shown = () => canvas.getInteractiveElements({ excludeHidden: true }).length;
  const before = shown();
  data.addVar(variable('tag', 'VECTOR'));
  useBatchTable(data);
  const results = new ResultCanvases(data);
  await results.build();
  await saveCanvasData(data, results.readPieces()!);
  expect(shown()).toBe(2 * before);
  await results.dispose();
});

it('suggests a canvas of their own for pieces beside a series, once for each opening of the wizard', () => {
  const { target } = new ResultCanvases(data);
  expect(target.canvasType).toBe('currentCanvas');
  neighbours.device.dataSource = { data: { [data.canvasId]: { mode: 'BATCH_PROCESS_VARIABLES' } } } as never;
  expect(new ResultCanvases(data).target.canvasType).toBe('newCanvas');
  target.canvasType = ECanvasType.currentCanvas;
  expect(new ResultCanvases(data, { isFirst: false }).target.canvasType).toBe('currentCanvas');
  expect(new ResultCanvases(data).target.canvasType).toBe('newCanvas');
});

it('gives a new canvas the template’s layers in their order; if one can’t be filled, none comes', async () => {
  const canvas = editor.canvas!;
  canvas.importDisplayJSON([rectangle('cut', { layerTag: '#ff0000', layerColor: '#ff0000' })]);
  const layers = {
    '#ff0000': { name: 'Cut', order: 2, visible: true },
    '#00befe': { name: 'Mark', order: 1, visible: true },
  };
  canvas.updateDisplayConfig({ originLayerData: layers, updateCanvasDisplay: false });
  data.stepTreeData.canvasType = 'newCanvas';
  const records = canvas.exportCanvasJSON().reverse();
  const pieces = { records, groups: [records.map(({ id }) => id!)] };
  await expect(saveCanvasData(data, [pieces, null as never])).rejects.toThrow();
  expect(editor.canvasList.filter(({ hidden }) => !hidden)).toHaveLength(1);
  expect(editor.canvas).toBe(canvas);
  await saveCanvasData(data, [pieces]);
  expect(editor.canvas).not.toBe(canvas);
  expect(editor.canvas!.getLayerMapData()).toMatchObject(layers);
});

it('lets the mask of a picture on a new canvas be processed like the template’s', async () => {
  const setDisplays = vi.fn();
  const template = { mode: 'LASER_PLANE', data: {}, displays: {} };
  neighbours.device.dataSource = { data: { [data.canvasId]: template }, setDisplays, on() {}, off() {} } as never;
  const mask = rectangle('copy of mask', { sourceId: 'mask' });
  const picture = { ...rectangle('copy of photo', { sourceId: 'photo' }), type: 'BITMAP', base64: PIXEL, mask };
  data.stepTreeData.canvasType = 'newCanvas';
  await saveCanvasData(data, [{ records: [picture], groups: [['copy of photo']] }]);
  const [{ displayJSONs }] = setDisplays.mock.calls[0];
  expect(displayJSONs).toMatchObject([{ sourceId: 'photo' }, { id: 'copy of mask', sourceId: 'mask' }]);
});
