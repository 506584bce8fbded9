import { cloneDeep, isEqual } from 'lodash-es';
import { computed, shallowReactive, shallowRef } from 'vue';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { withMasks } from '@/canvas/model/record';
import { logger } from '@/platform/logger';
import { useProjectStore } from '@/project/stores/project-store';
import { QCanvasManager } from '@/project/canvases/registry';
import { markProjectChanged } from '@/project/project-status';
import { noteChange } from '@/project/stores/editor/pending-changes';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { defaultStepTreeData, IEntryType, TABS } from '../names';
import { TableHistory } from './table-history';
import { Ledger } from './ledger';
import { copyTable, exchangeCells, type BatchCell, type BatchTable, type BatchVariable } from './table';

/** What the user has decided. The rest is what the canvas shows. */
const choicesOf = (variables: readonly BatchVariable[]) =>
  variables.map(({ id, name, type, attr }) => ({ id, name, type, attr }));
/** Contents are never changed, so the same one is the same object. What the template shows itself is no change of the table. */
const areTablesEqual = (one: BatchTable | null, other: BatchTable | null) => {
  const exchangedIn = (table: BatchTable | null) =>
    [...(table ?? [])].map(([id, { data }]) => [id, data.map(cell => (cell.isOwn ? cell.varID : cell))]);
  return one === other || isEqual(exchangedIn(one), exchangedIn(other));
};

/** What files and recovery copies keep. */
interface StoredState {
  cachedVar: BatchVariable[];
  cacheTableData: BatchTable | null;
  pieces: Ledger['pieces'];
}

/** The variables of one canvas, the table that fills them, and how far the wizard has come with them. */
export class BatchTemplateData {
  /** `cachedVar`: all variables; `activeVar`: those whose element is on the canvas now. */
  readonly varListModel = shallowReactive({ activeVar: [] as BatchVariable[], cachedVar: [] as BatchVariable[] });
  readonly tableData = new TableHistory();
  /** As the wizard found them. */
  beginData = {
    cachedVar: [] as BatchVariable[],
    cacheTableDataHistory: {
      undoStack: [] as readonly BatchTable[],
      redoStack: [] as readonly BatchTable[],
      currentTableData: new Map() as BatchTable,
      initData: null as BatchTable | null,
    },
  };
  /** As the project's file has them. */
  projectBeginData: StoredState = { cachedVar: [], cacheTableData: null, pieces: [] };

  readonly #entryType = shallowRef<IEntryType>(IEntryType.BATCH_TEMPLATE);
  lastStep: TABS = TABS.STEP_ONE;
  /** What the last step has chosen, for the next time. */
  readonly stepTreeData = shallowReactive({ ...defaultStepTreeData });
  /** The template: the canvas as the wizard has read it last. */
  canvasData?: CanvasRecord;
  /** Its elements on the wizard's canvas. */
  importDisplayIds: string[] = [];

  constructor(readonly canvasId: string) {}

  // ---- variables

  get varList(): BatchVariable[] {
    return this.varListModel.activeVar;
  }

  getVarListWithDisplay() {
    return this.varList.map(variable => ({
      ...variable,
      display: this.canvasData?.displays.find(({ id }) => id === variable.id),
    }));
  }

  addVar(variable: BatchVariable): void {
    if (this.#add(variable)) this.updateProjectTabChanged();
  }

  /** The wizard's own idea: as long as the user does nothing with it, nothing has changed. */
  proposeVar(variable: BatchVariable): void {
    const isUntouched = !this.checkIsChange();
    if (!this.#add(variable)) return;
    if (isUntouched) this.#proposed = this.varListModel.cachedVar;
    else this.updateProjectTabChanged();
  }
  #proposed: readonly BatchVariable[] | undefined;

  #add(variable: BatchVariable): boolean {
    const { activeVar, cachedVar } = this.varListModel;
    if (activeVar.some(({ id }) => id === variable.id)) return false;
    this.varListModel.activeVar = [...activeVar, variable];
    this.varListModel.cachedVar = [...cachedVar.filter(({ id }) => id !== variable.id), variable];
    return true;
  }

  removeVars(ids: readonly string[]): void {
    const stays = ({ id }: BatchVariable) => !ids.includes(id);
    this.varListModel.activeVar = this.varListModel.activeVar.filter(stays);
    this.varListModel.cachedVar = this.varListModel.cachedVar.filter(stays);
    this.updateProjectTabChanged();
  }

  updateVar(id: string, fields: Partial<BatchVariable>): void {
    this.fillVar(id, fields);
    this.updateProjectTabChanged();
  }

  /** What the canvas tells of a variable is no change of it. */
  fillVar(id: string, fields: Partial<BatchVariable>): void {
    this.#replaceVariables(variable => (variable.id === id ? { ...variable, ...fields } : variable));
  }

  #replaceVariables(change: (variable: BatchVariable) => BatchVariable): void {
    const changed = new Map(this.varListModel.cachedVar.map(variable => [variable.id, change(variable)]));
    this.varListModel.cachedVar = [...changed.values()];
    this.varListModel.activeVar = this.varListModel.activeVar.map(({ id }) => changed.get(id)!);
  }

  /** Elements come and go; a variable waits for its own to come back. With `refresh`, as the canvas is now. */
  syncVarListWithCanvas(refresh = false): void {
    const active = this.#variablesOf((refresh && this.#elements()) || (this.canvasData?.displays ?? []));
    if (active.length || this.varList.length) this.varListModel.activeVar = active;
  }

  /**
   * Those that the project's file keeps. What masks a picture is an element again once it is released, and what can't be
   * shown now, since its own picture is out of reach, may be one the next time.
   */
  get storedVariables(): BatchVariable[] {
    const canvas = QCanvasManager.getCanvas(this.canvasId);
    return canvas ? this.#variablesOf(withMasks(canvas.storedElements())) : this.varList;
  }

  /** Also what is being edited, which is no element until that ends. */
  #elements(): { id?: string }[] | undefined {
    const canvas = QCanvasManager.getCanvas(this.canvasId);
    return canvas && [...canvas.getInteractiveElements(), ...canvas.editedElements()];
  }
  #variablesOf(elements: readonly { id?: string }[]): BatchVariable[] {
    const ids = new Set(elements.map(({ id }) => id));
    return this.varListModel.cachedVar.filter(({ id }) => ids.has(id));
  }

  /** Notes how the variables' elements lie on the wizard's canvas, before values take their places. */
  notePlaces(attrOf: (id: string) => Record<string, any> | null): void {
    this.#replaceVariables(variable => ({ ...variable, originAttr: attrOf(variable.id) }));
  }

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
  readonly #canUndo = computed(() => this.tableData.canUndo);
  readonly #canRedo = computed(() => this.tableData.canRedo);
  get canUndo(): boolean {
    return this.#canUndo.value;
  }
  get canRedo(): boolean {
    return this.#canRedo.value;
  }

  initTableData(): void {
    this.tableData.init();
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
    this.tableData.replaceCells(exchange);
    const { undoStack, redoStack, initData, currentTableData } = this.beginData.cacheTableDataHistory;
    const replace = (table: BatchTable) => exchangeCells(table, exchange);
    this.beginData.cacheTableDataHistory = {
      undoStack: undoStack.map(replace),
      redoStack: redoStack.map(replace),
      initData: initData && replace(initData),
      currentTableData: replace(currentTableData),
    };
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
    const { undoStack, redoStack, initData, top } = this.tableData;
    this.#proposed = undefined;
    this.beginData = {
      cachedVar: cloneDeep(this.varListModel.cachedVar),
      cacheTableDataHistory: { undoStack, redoStack, initData, currentTableData: top ?? new Map() },
    };
  }

  checkIsChange(): boolean {
    const { cachedVar, cacheTableDataHistory: before } = this.beginData;
    const { undoStack, redoStack } = this.tableData;
    return (
      undoStack.length !== before.undoStack.length ||
      redoStack.length !== before.redoStack.length ||
      // The wizard may have opened with steps of its last time: one taken back and another one made are as many.
      !areTablesEqual(undoStack.at(-1) ?? null, before.undoStack.at(-1) ?? null) ||
      !isEqual(choicesOf(this.#proposed ?? cachedVar), choicesOf(this.varListModel.cachedVar))
    );
  }

  abandonChangeData(): void {
    const { cachedVar, cacheTableDataHistory: before } = this.beginData;
    this.varListModel.cachedVar = cloneDeep(cachedVar);
    this.tableData.setInitData(before.initData);
    this.tableData.setUndoStack(before.undoStack);
    this.tableData.setRedoStack(before.redoStack);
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
