import { cloneDeep } from 'lodash-es';
import { neighbours } from '../neighbours';

/**
 * The parameters of the elements that were made after a step. Undoing it brings back the canvas's parameters as they
 * were before, without these; redoing it must return them, or the elements would come back with others.
 */
export class LaterElements {
  readonly #earlier: ReadonlySet<string>;
  #records: Record<string, unknown> = {};

  /** Made before the step changes anything. */
  constructor(private readonly canvasId: string) {
    this.#earlier = new Set(Object.keys(this.#displays));
  }

  get #displays(): Record<string, unknown> {
    return neighbours.device.dataSource?.data?.[this.canvasId]?.displays ?? {};
  }

  /** Called before the step is undone. */
  keep(): void {
    const later = Object.entries(this.#displays).filter(([id]) => !this.#earlier.has(id));
    this.#records = cloneDeep(Object.fromEntries(later));
  }

  /** Called when the step is redone. */
  restore(): void {
    Object.assign(this.#displays, this.#records);
  }
}
