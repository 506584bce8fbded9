import { colord } from 'colord';
import { installCanvasDebugTools } from '@/canvas/debug';
import { DIContainer, SKIA_BOOL_WORKER } from '@/canvas/model/services';
import { ColorUtil } from '@/canvas/model/svg-import/colour-util';
import { MASK_EDITING_CONFIG } from '@/canvas/q-canvas/mask-editing-config';
import { WorkerManager } from '@/canvas/q-canvas/worker-manager';
import { DEFAULT_LAYER_COLOR_LIST } from '@/protocol/canvas-defaults';
import { provideCanvasHandlers, type CanvasHandlers } from './canvas-handlers';
import { provideDrawingParts, type DrawingParts } from './drawing-parts';
import { QCanvasManager } from './registry';

export interface CanvasEngineParts {
  drawing: DrawingParts;
  handlers: CanvasHandlers;
  workers: Parameters<typeof WorkerManager.provide>[0];
  /** Makes the service that combines paths. */
  booleanService: new () => unknown;
}

/** Puts the engine together for a page; called once, before the first canvas. */
export function setUpCanvasEngine({ drawing, handlers, workers, booleanService }: CanvasEngineParts): void {
  provideDrawingParts(drawing);
  provideCanvasHandlers(handlers);
  WorkerManager.provide(workers);
  DIContainer.getInstance().register(SKIA_BOOL_WORKER, booleanService, { isSingleton: true });
  MASK_EDITING_CONFIG.enabledDoubleClickInteraction = true;
  ColorUtil.converToLayerColor = nearestLayerColor;
  ColorUtil.convertFillColor = fill => fill;
  // For developers, in the console.
  Object.assign(globalThis, { QCMG: QCanvasManager, canvas_debug: {} });
  installCanvasDebugTools(() => QCanvasManager.canvas!);
}

/** The layer colour that looks most like a colour; the earlier one of two equals. */
function nearestLayerColor(color: string): string {
  const { r, g, b } = colord(color).toRgb();
  let nearest = DEFAULT_LAYER_COLOR_LIST[0];
  let least = Infinity;
  for (const candidate of DEFAULT_LAYER_COLOR_LIST) {
    const other = colord(candidate).toRgb();
    const distance = Math.hypot(other.r - r, other.g - g, other.b - b);
    if (distance >= least) continue;
    nearest = candidate;
    least = distance;
  }
  return nearest;
}
