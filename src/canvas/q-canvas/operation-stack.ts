import EventEmitter from 'eventemitter3';
import { UNDO_HISTORY_EVENT } from '../enums';

/** Done and undone steps of any shape. Emits `UNDO_HISTORY_EVENT.CAN_DO_CHANGE` (can undo, can redo). */
export class OperationStack<T = unknown> extends EventEmitter {
  readonly undoStack: T[] = [];
  readonly redoStack: T[] = [];
  /** The state below the first step; on neither list. */
  initOperation: T | undefined = undefined;
  #announced = { canUndo: false, canRedo: false };

  constructor(readonly capacity?: number) {
    super();
  }

  get canUndo() {
    return this.undoStack.length > 0;
  }
  get canRedo() {
    return this.redoStack.length > 0;
  }
  get top(): T | undefined {
    return this.undoStack.at(-1) ?? this.initOperation;
  }

  push(record: T): void {
    this.undoStack.push(record);
    if (this.capacity !== undefined && this.undoStack.length > this.capacity) this.undoStack.shift();
    this.redoStack.length = 0;
    this.#announce();
  }

  /** Between what is done and what was undone, which all stays: `back` leads from this step to the next one. */
  insert(record: T, back: T): void {
    this.undoStack.push(record);
    this.redoStack.push(back);
    this.#announce();
  }

  undo(): void {
    if (!this.canUndo) return;
    this.redoStack.push(this.undoStack.pop()!);
    this.#announce();
  }

  redo(): void {
    if (!this.canRedo) return;
    this.undoStack.push(this.redoStack.pop()!);
    this.#announce();
  }

  /** Says nothing: the editor's history, which calls this, knows. */
  clearRedoStack(): void {
    this.redoStack.length = 0;
  }

  clear(): void {
    this.undoStack.length = 0;
    this.redoStack.length = 0;
    this.#announce();
  }

  #announce(): void {
    const { canUndo, canRedo } = this;
    const before = this.#announced;
    this.#announced = { canUndo, canRedo };
    if (canUndo !== before.canUndo || canRedo !== before.canRedo)
      this.emit(UNDO_HISTORY_EVENT.CAN_DO_CHANGE, canUndo, canRedo);
  }
}
