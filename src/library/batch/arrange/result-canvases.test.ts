// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { groupBy } from 'lodash-es';
import { expect, it } from 'vitest';
import { DISPLAY_VIEW_TYPE } from '@/canvas/enums';
import { addFeature } from '@/project/feature';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { BatchTemplateService } from '../batch-template-service';
import { useBatchTable } from '../wizard/use-batch-table';
import { ResultCanvases } from './result-canvases';
import { saveCanvasData } from './write-results';

it('lays printed pieces out so that neither lines touch each other nor leave the film', async () => {
  const editor = await openEditor('test-project', false);
  editor.currentViewType = DISPLAY_VIEW_TYPE.PRINT;
  await editor.initEditor();
  const template = editor.canvas!;
  addFeature({ services: { batchTemplate: BatchTemplateService } });
  const stroke = { visible: true, paintType: 'color' as const, color: 0xff0000, alpha: 1, width: 30 };
  template.importDisplayJSON([rectangle('card', { width: 40, height: 30 }), rectangle('name', { x: 5, stroke })], {
    createNewID: false,
  });
  const data = BatchTemplateService.batchTemplateData!;
  BatchTemplateService.readTemplate(data);
  data.addVar({ id: 'name', name: 'name', type: 'VECTOR', attr: { fitType: 'fit', align: 'center' } });
  useBatchTable(data).add();
  const results = new ResultCanvases(data);
  await results.changeCanvasType('newCanvas');
  await saveCanvasData(data, results.readPieces()!);
  await results.dispose();

  const canvas = editor.canvas!;
  expect(canvas).not.toBe(template);
  const pieces = Object.values(groupBy(canvas.getInteractiveElements(), 'groupTag'));
  const boxes = pieces.map(piece => canvas.getStrokeBoundsOf(piece));
  const [left, right] = boxes.map(({ x, width }) => ({ from: x, to: x + width })).sort((a, b) => a.from - b.from);
  expect(left.from).toBeCloseTo(0, 3);
  expect(right.from - left.to).toBeCloseTo(1, 3);
});
