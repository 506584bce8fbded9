import { shallowRef } from 'vue';
import { areTablesEqual, copyTable, type BatchTable } from './table';

/** The table since the wizard was opened. The last state, or else the first one, is the table as it is. */
export interface TableStates {
  readonly undoStack: readonly BatchTable[];
  readonly redoStack: readonly BatchTable[];
  /** Where the steps begin. */
  readonly initData: BatchTable | null;
}
export const NO_STATES: TableStates = { undoStack: [], redoStack: [], initData: null };

export const topOf = ({ undoStack, initData }: TableStates): BatchTable | null => undoStack.at(-1) ?? initData;

/** In all states at once: no step leads behind that. */
export const changeStates = (
  { undoStack, redoStack, initData }: TableStates,
  change: (table: BatchTable) => BatchTable,
): TableStates => ({
  undoStack: undoStack.map(change),
  redoStack: redoStack.map(change),
  initData: initData && change(initData),
});

export class TableHistory {
  readonly #states = shallowRef(NO_STATES);

  get states(): TableStates {
    return this.#states.value;
  }
  set states(states: TableStates) {
    this.#states.value = states;
  }
  #set(states: Partial<TableStates>): void {
    this.states = { ...this.states, ...states };
  }

  get undoStack(): readonly BatchTable[] {
    return this.states.undoStack;
  }
  get redoStack(): readonly BatchTable[] {
    return this.states.redoStack;
  }
  get initData(): BatchTable | null {
    return this.states.initData;
  }
  get top(): BatchTable | null {
    return topOf(this.states);
  }
  get canUndo(): boolean {
    return this.undoStack.length > 0;
  }
  get canRedo(): boolean {
    return this.redoStack.length > 0;
  }

  record(table: BatchTable): void {
    this.#set({ undoStack: [...this.undoStack, table], redoStack: [] });
  }
  undo(): void {
    const last = this.undoStack.at(-1);
    if (last) this.#set({ undoStack: this.undoStack.slice(0, -1), redoStack: [...this.redoStack, last] });
  }
  redo(): void {
    const next = this.redoStack.at(-1);
    if (next) this.#set({ undoStack: [...this.undoStack, next], redoStack: this.redoStack.slice(0, -1) });
  }
  clear(): void {
    this.#set({ undoStack: [], redoStack: [] });
  }

  /** Whether there were steps since then. */
  hasMovedSince({ undoStack, redoStack }: TableStates): boolean {
    return (
      this.undoStack.length !== undoStack.length ||
      this.redoStack.length !== redoStack.length ||
      // The wizard may have opened with steps of its last time: one taken back and another one made are as many.
      !areTablesEqual(this.undoStack.at(-1) ?? null, undoStack.at(-1) ?? null)
    );
  }

  setInitData(table: BatchTable | null): void {
    this.#set({ initData: table && copyTable(table) });
  }
  setUndoStack(tables: readonly BatchTable[]): void {
    this.#set({ undoStack: tables.map(copyTable) });
  }
  setRedoStack(tables: readonly BatchTable[]): void {
    this.#set({ redoStack: tables.map(copyTable) });
  }
}
