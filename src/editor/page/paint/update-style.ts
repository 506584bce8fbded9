import type { ElementRecord } from '@/canvas/model/record';
import { QCanvasManager } from '@/project/canvases/registry';

/** Changes the fill or the stroke of all that is selected. A preview leaves nothing to undo. */
const updateStyle =
  (member: 'fill' | 'stroke') =>
  (style: ElementRecord, { isPreview = false, extraAttrs = {} as ElementRecord } = {}): void =>
    QCanvasManager.canvas?.updateSelectedAttributes({ [member]: { ...style, ...extraAttrs } }, 'selected', {
      needRecord: !isPreview,
    });
export const updateFillStyle = updateStyle('fill');
export const updateStrokeStyle = updateStyle('stroke');
