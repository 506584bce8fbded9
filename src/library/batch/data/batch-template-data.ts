import { cloneDeep, isEqual } from 'lodash-es';
import { shallowReactive, shallowRef } from 'vue';
import { logger } from '@/platform/logger';
import { useProjectStore } from '@/project/stores/project-store';
import { markProjectChanged } from '@/project/project-status';
import { noteChange } from '@/project/stores/editor/pending-changes';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { defaultStepTreeData, IEntryType, TABS } from '../names';
import { BatchVariables } from './batch-variables';
import { Ledger } from './ledger';
import { areTablesEqual, copyTable, exchangeCells, type BatchCell, type BatchTable, type BatchVariable } from './table';
import { changeStates, NO_STATES, TableHistory } from './table-history';

/** What the user has decided. The rest is what the canvas shows. */
const choicesOf = (variables: readonly BatchVariable[]) =>
  variables.map(({ id, name, type, attr }) => ({ id, name, type, attr }));

/** What files and recovery copies keep. */
interface StoredState {
  cachedVar: BatchVariable[];
  cacheTableData: BatchTable | null;
  pieces: Ledger['pieces'];
}

/** The variables of one canvas, the table that fills them, and how far the wizard has come with them. */
export class BatchTemplateData extends BatchVariables {
  readonly tableData = new TableHistory();
  /** As the wizard found them. */
  beginData = { cachedVar: [] as BatchVariable[], cacheTableDataHistory: NO_STATES };
  /** As the project's file has them. */
  projectBeginData: StoredState = { cachedVar: [], cacheTableData: null, pieces: [] };

  readonly #entryType = shallowRef<IEntryType>(IEntryType.BATCH_TEMPLATE);
  lastStep: TABS = TABS.STEP_ONE;
  /** What the last step has chosen, for the next time. */
  readonly stepTreeData = shallowReactive({ ...defaultStepTreeData });

  // ---- the table

  get currentTableData(): BatchTable | null {
    const { top } = this.tableData;
    return top && copyTable(top);
  }
  get currentTableInitData(): BatchTable | null {
    const { initData } = this.tableData;
    return initData && copyTable(initData);
  }
  get undoTableStack() {
    return this.tableData.undoStack;
  }
  get redoTableStack() {
    return this.tableData.redoStack;
  }
  get canUndo(): boolean {
    return this.tableData.canUndo;
  }
  get canRedo(): boolean {
    return this.tableData.canRedo;
  }

  initTableData(): void {
    this.tableData.states = NO_STATES;
  }
  setTableInitData(table: BatchTable | null): void {
    this.tableData.setInitData(table);
  }
  setUndoTableStack(tables: readonly BatchTable[]): void {
    this.tableData.setUndoStack(tables);
  }
  setRedoTableStack(tables: readonly BatchTable[]): void {
    this.tableData.setRedoStack(tables);
  }

  /** Also in what the wizard has found: whoever leaves it as it was keeps what has come meanwhile. */
  replaceCells(exchange: (cell: BatchCell) => BatchCell): void {
    const change = (table: BatchTable) => exchangeCells(table, exchange);
    this.tableData.states = changeStates(this.tableData.states, change);
    this.beginData.cacheTableDataHistory = changeStates(this.beginData.cacheTableDataHistory, change);
  }

  recordTable(table: BatchTable): void {
    this.tableData.record(table);
    this.updateProjectTabChanged();
  }
  /** Another list, from a file or from the clipboard: its rows have ids of their own. */
  async replaceTable(table: BatchTable): Promise<void> {
    const before: BatchTable = this.tableData.top ?? new Map();
    // Where nobody makes one piece after another, hundreds of photos needn't be read.
    if (!this.isSeries) return this.recordTable(table);
    const list = this.ledger.add(before, table);
    this.recordTable(list);
    const tell = (error: unknown) => logger.error('=> batch design: what was made of the former list', error);
    this.#comparing = this.#comparing.then(() => this.ledger.compare(before, list)).catch(tell);
    // Until its photos are compared, the next job waits.
    await noteChange(this.#comparing);
    this.updateProjectTabChanged();
  }
  /** The next list is compared with what this one has turned out to be. */
  #comparing = Promise.resolve();
  /** Each row is, or may become, a job of its own. */
  get isSeries(): boolean {
    return this.ledger.pieces.length > 0 || this.entryType === IEntryType.BATCH_PROCESSING;
  }
  undoTable(): void {
    this.tableData.undo();
    this.updateProjectTabChanged();
  }
  redoTable(): void {
    this.tableData.redo();
    this.updateProjectTabChanged();
  }

  /** How far the series has come in which each row is a job of its own. */
  readonly ledger = new Ledger();

  /** The wizard closes: its last table is where it starts next time. */
  saveLastTableData(): void {
    // Elements that undo brings back find their table, too.
    this.tableData.setInitData(this.varListModel.cachedVar.length ? this.tableData.top : null);
    this.tableData.clear();
    this.#record();
  }

  // ---- has anything changed?

  resetBeginData(): void {
    this.#proposed = undefined;
    this.beginData = {
      cachedVar: cloneDeep(this.varListModel.cachedVar),
      cacheTableDataHistory: this.tableData.states,
    };
  }

  checkIsChange(): boolean {
    const { cachedVar, cacheTableDataHistory } = this.beginData;
    return (
      this.tableData.hasMovedSince(cacheTableDataHistory) ||
      !isEqual(choicesOf(this.#proposed ?? cachedVar), choicesOf(this.varListModel.cachedVar))
    );
  }

  /** The wizard's own idea: as long as the user does nothing with it, nothing has changed. */
  proposeVar(variable: BatchVariable): void {
    const isUntouched = !this.checkIsChange();
    if (!this.add(variable)) return;
    if (isUntouched) this.#proposed = this.varListModel.cachedVar;
    else this.updateProjectTabChanged();
  }
  #proposed: readonly BatchVariable[] | undefined;

  abandonChangeData(): void {
    this.varListModel.cachedVar = cloneDeep(this.beginData.cachedVar);
    this.tableData.states = this.beginData.cacheTableDataHistory;
    this.syncVarListWithCanvas(true);
    this.#record();
  }

  /** Whether the project's file lacks something of it. */
  differsFromFile(): boolean {
    return this.#differsFrom(this.projectBeginData);
  }
  #differsFrom({ cachedVar, cacheTableData, pieces }: StoredState): boolean {
    return (
      !isEqual(choicesOf(cachedVar), choicesOf(this.varListModel.cachedVar)) ||
      !areTablesEqual(cacheTableData, this.tableData.top) ||
      !isEqual(pieces, this.ledger.pieces)
    );
  }
  #state(): StoredState {
    return { cachedVar: this.varListModel.cachedVar, cacheTableData: this.tableData.top, pieces: this.ledger.pieces };
  }

  /** Gives the function that takes the present state for the one that the file has. */
  noteSaving(): () => void {
    const saved = { ...this.#state(), cachedVar: cloneDeep(this.varListModel.cachedVar) };
    return () => (this.projectBeginData = saved);
  }

  updateProjectTabChanged(): void {
    markProjectChanged(useProjectStore().projectID, () => this.differsFromFile());
    this.#record();
  }

  /** What the recovery copy has, when it isn't what the project's file has. */
  #recorded: StoredState | undefined;

  /** After a crash nothing is missing. */
  #record(): void {
    if (!this.#differsFrom(this.#recorded ?? this.projectBeginData)) return;
    this.#recorded = this.#state();
    useCloudStorageActionStore().recordBatchUpdateAction(this.canvasId);
  }

  // ---- the wizard's steps

  get entryType(): IEntryType {
    return this.#entryType.value;
  }
  setEntryType(type: IEntryType): void {
    this.#entryType.value = type;
  }
  setLastStep(step: TABS): void {
    this.lastStep = step;
  }
}
