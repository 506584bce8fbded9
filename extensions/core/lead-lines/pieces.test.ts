// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { expect, it } from 'vitest';
import { ResultCanvases } from '@/library/batch/arrange/result-canvases';
import { BatchTemplateService } from '@/library/batch/batch-template-service';
import { useBatchTable } from '@/library/batch/wizard/use-batch-table';
import { addFeature } from '@/project/feature';
import { neighbours } from '@/project/neighbours';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { TangentLineType } from '@/protocol/lead-lines';
import { LeadLines } from './lead-line-service';
import { LeadLineView } from './view-plugin';

it('lays the pieces of a series so that no lead line is cut into a neighbour', async () => {
  const canvas = (await openEditor()).canvas!;
  addFeature({ services: { batchTemplate: BatchTemplateService } });
  canvas.importDisplayJSON([rectangle('tag')], { createNewID: false });
  const lines = new LeadLines(
    () => canvas,
    () => {},
  );
  await lines.generateAuto(['tag'], { tangentLineType: TangentLineType.OUTSIDE, length: 8 });
  const update = ({ canvas: own = canvas }) => new LeadLineView(lines, undefined, () => own);
  neighbours.device.ext = { canvasPlugin: { TangentLineViewPlugin: { update } } } as never;
  canvas.registerPlugin(update({}));

  const data = BatchTemplateService.batchTemplateData!;
  BatchTemplateService.readTemplate(data);
  data.addVar({ id: 'tag', name: 'tag', type: 'VECTOR', attr: { fitType: 'fit', align: 'center' } });
  const table = useBatchTable(data);
  for (let count = 0; count < 3; count++) table.add();
  const results = new ResultCanvases(data);
  await results.build();
  for (const changed of [{}, { rowsNumber: 4 }, { columnsNumber: 2 }]) {
    results.changeArrange(changed);
    const sheet = results.getCanvas(results.state.currentId)!;
    const displays = sheet.getInteractiveElements();
    expect(displays.flatMap(({ customData }) => customData?.leadLines)).toHaveLength(5);
    const own = new LeadLines(
      () => sheet,
      () => {},
    );
    expect(await own.checkTangentLine({ displays })).toEqual([]);
  }
  await results.dispose();
});
