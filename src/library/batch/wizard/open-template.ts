import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { BatchTemplateService } from '../batch-template-service';
import type { BatchTemplateData } from '../data/batch-template-data';

/** Puts the template onto the wizard's canvas, as its own canvas shows it now, with its variables outlined. */
export async function openTemplate(data: BatchTemplateData): Promise<QCanvas> {
  const canvas = await BatchTemplateService.initCanvas();
  BatchTemplateService.importCanvasDisplay();
  data.syncVarListWithCanvas();
  for (const { id, type, sourceData } of data.varList)
    // A project's file keeps the table, but not what the template itself shows.
    if (!sourceData) data.fillVar(id, { sourceData: BatchTemplateService.getSourceData(id, type) });
  data.notePlaces(BatchTemplateService.getBatchDisplayAttr);
  BatchTemplateService.setDisplaysAsVar(data.varList.map(({ id }) => id));
  return canvas;
}
