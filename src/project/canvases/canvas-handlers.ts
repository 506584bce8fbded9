import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { SettingValues } from '@/protocol/settings';

export type EventTable = Record<string, ((...args: any[]) => void) | undefined>;

/** What the project has to do with its canvases, which know nothing of it: `setUpProject` hands it in. */
export interface CanvasHandlers {
  /** The view that the user has chosen; a new canvas begins with it. */
  readonly view: { type: string; grid: SettingValues['GRID_CONFIG'] };
  ofCanvas(canvas: QCanvas): EventTable;
  ofToolCanvas(): EventTable;
  readonly ofRuler: EventTable;
  /** How far a long path is on its way to being edited. `leave` lets go of it. */
  onReading(percent: number, leave?: () => void): void;
}

let handlers: CanvasHandlers | undefined;

export function provideCanvasHandlers(given: CanvasHandlers): void {
  handlers = given;
}

export function canvasHandlers(): CanvasHandlers {
  if (!handlers) throw new Error('`setUpProject` comes before the first canvas.');
  return handlers;
}
