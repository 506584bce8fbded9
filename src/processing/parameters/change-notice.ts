import { EventEmitter } from 'eventemitter3';

/** Told with the canvas's id, whoever has made the change. What a project is opened with is none. */
export const PARAMETERS_CHANGED = 'parametersChanged';

/** Tells of changes once for all that belongs together: a press may change thousands of records. */
export abstract class ChangeNotice extends EventEmitter {
  private readonly changed = new Set<string>();
  abstract canvasId: string;

  protected noteChange(canvasId = this.canvasId): void {
    if (this.changed.size === 0) queueMicrotask(() => this.tellChanges());
    this.changed.add(canvasId);
  }

  private tellChanges(): void {
    const canvasIds = [...this.changed];
    this.changed.clear();
    for (const id of canvasIds) this.emit(PARAMETERS_CHANGED, id);
  }
}
