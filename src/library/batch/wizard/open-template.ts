import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { BatchTemplateService } from '../batch-template-service';
import type { BatchTemplateData } from '../data/batch-template-data';

/** Puts the template onto the wizard's canvas, as its own canvas shows it now, with its variables outlined. */
export async function openTemplate(data: BatchTemplateData): Promise<QCanvas> {
  const canvas = await BatchTemplateService.initCanvas();
  BatchTemplateService.importCanvasDisplay();
  data.notePlaces(BatchTemplateService.getBatchDisplayAttr);
  BatchTemplateService.setDisplaysAsVar(data.varList.map(({ id }) => id));
  return canvas;
}
