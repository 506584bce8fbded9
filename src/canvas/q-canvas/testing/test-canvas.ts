import '../../model/factory';
import type { ElementRecord } from '../../contracts';
import type { CanvasOptions } from '../options';
import { QCanvas } from '../q-canvas';

/** A canvas without a renderer. */
export function createTestCanvas(options: Partial<CanvasOptions> = {}): QCanvas {
  const canvas = new QCanvas({ viewportConfig: { worldWidth: 400, worldHeight: 300 }, ...options });
  canvas.updateEditMode();
  // Places on the screen are places in the work area.
  canvas.viewport.scale.set(1);
  canvas.viewport.position.set(0, 0);
  return canvas;
}

export function shapeRecord(id: string, more: ElementRecord = {}): ElementRecord {
  const size = { width: 20, height: 10, scale: { x: 1, y: 1 } };
  return { id, type: 'RECT', x: 0, y: 0, layerTag: '#00befe', layerColor: '#00befe', ...size, ...more };
}

/** A canvas on which these elements are selected. */
export function canvasWith(...records: ElementRecord[]): QCanvas {
  const canvas = createTestCanvas();
  canvas.importDisplayJSON(records, { needRecord: false, autoSelected: false });
  canvas.selected = canvas.getInteractiveElements();
  return canvas;
}

/** In alphabetical order. */
export const idsOn = (canvas: QCanvas) =>
  canvas
    .getInteractiveElements()
    .map(({ id }) => id)
    .sort();
