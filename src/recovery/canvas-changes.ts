import type { MergedChanges } from './merge-changes';

/** What is written at one time. */
interface ChangesToWrite {
  /** Canvases of which the cloud learns. */
  changed: string[];
  /** Canvases that only the copy lacks. */
  opened: string[];
  /** Elements, by their canvas. */
  removed: Map<string, Set<string>>;
  /** Elements with a large picture or path. */
  large: string[];
}

/** What the project's copy doesn't have yet. */
export class CanvasChanges {
  #changed = new Set<string>();
  #opened = new Set<string>();
  #removed = new Map<string, Set<string>>();
  #large: string[] = [];

  add(merged: MergedChanges): void {
    for (const [canvasId, elements] of merged.get('CANVAS_DISPLAY_CHANGED') ?? [])
      for (const [id, { action, data, options }] of elements) {
        if (options?.fromProjectInit && !options.formHistory) this.#opened.add(canvasId);
        else this.#changed.add(canvasId);
        if (data?.isLarge) this.#large.push(id);
        if (action === 'remove') this.#addRemoved(canvasId, [id]);
      }
    for (const name of ['LAYER_CHANGED', 'GROUP_CHANGED', 'GUIDE_RULE_CHANGED'] as const)
      this.addChanged((merged.get(name) ?? []).map(({ id }) => id as string));
    this.addChanged((merged.get('BATCH_TEMP_CHANGED') ?? new Map<string, unknown>()).keys());
  }

  addChanged(canvasIds: Iterable<string>): void {
    for (const id of canvasIds) this.#changed.add(id);
  }

  addOpened(canvasIds: Iterable<string>): void {
    for (const id of canvasIds) this.#opened.add(id);
  }

  take(): ChangesToWrite {
    const taken = {
      changed: [...this.#changed],
      opened: [...this.#opened].filter(id => !this.#changed.has(id)),
      removed: this.#removed,
      large: this.#large,
    };
    this.#changed = new Set();
    this.#opened = new Set();
    this.#removed = new Map();
    this.#large = [];
    return taken;
  }

  /** They couldn't be written. */
  putBack({ changed, opened, removed }: ChangesToWrite): void {
    this.addChanged(changed);
    this.addOpened(opened);
    for (const [canvasId, ids] of removed) this.#addRemoved(canvasId, ids);
  }

  #addRemoved(canvasId: string, ids: Iterable<string>): void {
    const removed = this.#removed.get(canvasId) ?? new Set<string>();
    for (const id of ids) removed.add(id);
    this.#removed.set(canvasId, removed);
  }
}
