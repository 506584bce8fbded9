import { shallowRef } from 'vue';
import { copyTable, exchangeCells, type BatchCell, type BatchTable } from './table';

/** All states of a batch table since the wizard was opened. The last one is the table as it is. */
export class TableHistory {
  readonly #undoStack = shallowRef<readonly BatchTable[]>([]);
  readonly #redoStack = shallowRef<readonly BatchTable[]>([]);
  readonly #initData = shallowRef<BatchTable | null>(null);

  get undoStack(): readonly BatchTable[] {
    return this.#undoStack.value;
  }
  get redoStack(): readonly BatchTable[] {
    return this.#redoStack.value;
  }
  get initData(): BatchTable | null {
    return this.#initData.value;
  }
  get top(): BatchTable | null {
    return this.undoStack.at(-1) ?? this.initData;
  }
  get canUndo(): boolean {
    return this.undoStack.length > 0;
  }
  get canRedo(): boolean {
    return this.redoStack.length > 0;
  }

  record(table: BatchTable): void {
    this.#undoStack.value = [...this.undoStack, table];
    this.#redoStack.value = [];
  }

  undo(): void {
    const last = this.undoStack.at(-1);
    if (!last) return;
    this.#undoStack.value = this.undoStack.slice(0, -1);
    this.#redoStack.value = [...this.redoStack, last];
  }

  redo(): void {
    const next = this.redoStack.at(-1);
    if (!next) return;
    this.#redoStack.value = this.redoStack.slice(0, -1);
    this.#undoStack.value = [...this.undoStack, next];
  }

  clear(): void {
    this.#undoStack.value = [];
    this.#redoStack.value = [];
  }

  /** In all states at once: no step leads behind that. */
  replaceCells(exchange: (cell: BatchCell) => BatchCell): void {
    this.#undoStack.value = this.undoStack.map(table => exchangeCells(table, exchange));
    this.#redoStack.value = this.redoStack.map(table => exchangeCells(table, exchange));
    this.#initData.value = this.initData && exchangeCells(this.initData, exchange);
  }

  init(): void {
    this.clear();
    this.#initData.value = null;
  }

  setInitData(table: BatchTable | null): void {
    this.#initData.value = table && copyTable(table);
  }
  setUndoStack(tables: readonly BatchTable[]): void {
    this.#undoStack.value = tables.map(copyTable);
  }
  setRedoStack(tables: readonly BatchTable[]): void {
    this.#redoStack.value = tables.map(copyTable);
  }
}
