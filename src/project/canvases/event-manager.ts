/*
 * Connects a canvas to its handler table and repeats its events on one shared emitter. The table's
 * handlers are registered before the repeaters, and both belong to the canvas they were registered
 * on.
 */
import EventEmitter from 'eventemitter3';
import { CANVAS_EVENT, MODE_EVENT, UNDO_HISTORY_EVENT } from '@/canvas/enums';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { canvasHandlers, type EventTable } from './canvas-handlers';

/** Repeats the events of all canvases, for whoever doesn't hold a canvas. */
export class GlobalCanvasEventHandlers extends EventEmitter {
  static #instance: GlobalCanvasEventHandlers | undefined;
  static getInstance(): GlobalCanvasEventHandlers {
    return (this.#instance ??= new GlobalCanvasEventHandlers());
  }
}

/**
 * Only names from these three enums are repeated; other events in a table stay with their canvas.
 */
const REPEATED = [CANVAS_EVENT, UNDO_HISTORY_EVENT, MODE_EVENT].flatMap(names => Object.values<string>(names));

export class CanvasEventManager {
  static initMainCanvasEvents(canvas: QCanvas): void {
    this.initCanvasEvent(canvas, canvasHandlers().ofCanvas(canvas));
  }

  static initToolCanvasEvents(canvas: QCanvas): void {
    this.initCanvasEvent(canvas, canvasHandlers().ofToolCanvas());
  }

  /**
   * Call it once for each canvas, as a second call would register every handler again. Table
   * entries without a handler are skipped.
   */
  static initCanvasEvent(canvas: QCanvas, table: EventTable): void {
    for (const [name, handler] of Object.entries(table)) if (handler) canvas.on(name, handler);
    const everywhere = GlobalCanvasEventHandlers.getInstance();
    for (const name of REPEATED) canvas.on(name, (...args: unknown[]) => void everywhere.emit(name, ...args));
  }
}
