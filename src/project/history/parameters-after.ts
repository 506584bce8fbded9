import { cloneDeep } from 'lodash-es';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { DATA_SOURCE_EVENTS } from '@/protocol/processing';
import { QCanvasManager } from '../canvases/registry';
import { neighbours } from '../neighbours';

/**
 * The parameters and looks of a canvas's elements after a step that changes them all. Whoever redoes it gets these back:
 * the step itself knows neither what has been made since, nor how elements had come to their way of processing.
 */
export class ParametersAfter {
  #records: Record<string, unknown> = {};
  #looks: ReturnType<QCanvas['getMultiDisplayConfig']> = [];

  constructor(private readonly canvasId: string) {}

  get #canvas(): { displays: Record<string, unknown> } | undefined {
    return neighbours.device.dataSource?.data?.[this.canvasId];
  }

  /** Called before the step is undone. */
  keep(): void {
    this.#records = cloneDeep(this.#canvas?.displays ?? {});
    this.#looks = QCanvasManager.getCanvas(this.canvasId)?.getMultiDisplayConfig() ?? [];
  }

  /** Called when the step is redone. */
  restore(): void {
    const { dataSource } = neighbours.device;
    const canvas = this.#canvas;
    const displays = { ...canvas?.displays, ...cloneDeep(this.#records) };
    if (canvas) dataSource?.setCanvasData(this.canvasId, { ...canvas, displays });
    QCanvasManager.getCanvas(this.canvasId)?.updateMultiDisplayConfig(this.#looks);
    // Forms have read what the step alone would do.
    const { UPDATE_FORM_DATA, UPDATE_PARAMETER_DATA } = DATA_SOURCE_EVENTS;
    for (const event of [UPDATE_FORM_DATA, UPDATE_PARAMETER_DATA]) dataSource?.emit(event);
  }
}
