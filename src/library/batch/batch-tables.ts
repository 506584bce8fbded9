import { isEqual } from 'lodash-es';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { thisComputer } from '@/platform/this-computer';
import { QCanvasManager } from '@/project/canvases/registry';
import { BatchCommand } from '@/project/history/editor-commands';
import { useOperationStore } from '@/project/history/operation-store';
import { neighbours } from '@/project/neighbours';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { addPiece } from './canvas/apply-values';
import { BatchTemplateData } from './data/batch-template-data';
import { fileManagerInstance, inBackground } from './data/cell-files';
import { createNewsCheck, noteJobs, piecesSince } from './data/noted-pieces';
import { resolveTable, type ResolvedTable } from './data/resolve-table';
import {
  fetchUnread,
  readBatchData,
  takeBatchData,
  writeBatchData,
  type StoredBatch,
  type WriteOptions,
} from './data/stored-form';
import type { RowJob, StoredLedger } from './data/ledger';
import { contentsOf, type RowContents } from './data/row-matcher';
import { readLedger } from './data/stored-ledger';
import { findExchanged, writeRowNumbers, type BatchRow, type SourceData } from './data/table';
import { TABS, varSourceType, type IEntryType } from './names';

/** A row that can become a piece. */
export interface CompleteRow {
  templateId: string;
  order: number;
  job?: RowJob;
  /** Another computer makes it. */
  isElsewhere?: boolean;
}

/** The tables of all canvases: what each row holds, which pieces are made, and how files keep both. */
export class BatchTables {
  private static readonly tables = new Map<string, BatchTemplateData>();

  private static tableOf(canvasId: string): BatchTemplateData {
    const data = this.tables.get(canvasId) ?? new BatchTemplateData(canvasId);
    this.tables.set(canvasId, data);
    return data;
  }

  /** Of the canvas that is shown. */
  static get batchTemplateData(): BatchTemplateData | null {
    const { id } = QCanvasManager;
    return id ? this.tableOf(id) : null;
  }
  static get getDataMap(): ReadonlyMap<string, BatchTemplateData> {
    return this.tables;
  }
  static delBatchTemplateData(canvasId = QCanvasManager.id): void {
    this.tables.delete(canvasId);
  }

  /** With its pieces beside it, a template is none any more. Whoever takes them back has it again, with its table. */
  static giveUpTemplate(canvasId: string): void {
    let other: BatchTemplateData | undefined;
    const exchange = () => {
      const present = this.tables.get(canvasId);
      if (other) this.tables.set(canvasId, other);
      else this.tables.delete(canvasId);
      other = present;
      useCloudStorageActionStore().recordBatchUpdateAction(canvasId);
    };
    exchange();
    const { operationStack, replace } = useOperationStore();
    const step = operationStack.at(-1);
    if (!step?.id) return;
    const both = new BatchCommand([step, { ...step, undo: exchange, redo: exchange }]);
    replace(step.id, Object.assign(both, { id: step.id }));
  }

  static setEntryType(type: IEntryType): void {
    this.batchTemplateData?.setEntryType(type);
  }

  static undoTable(): void {
    const data = this.batchTemplateData;
    if (data?.lastStep === TABS.STEP_TWO) data.undoTable();
  }
  static redoTable(): void {
    const data = this.batchTemplateData;
    if (data?.lastStep === TABS.STEP_TWO) data.redoTable();
  }

  static async getTableData(canvasId = '', svgAsElement = true, fromCache = true): Promise<ResolvedTable> {
    const data = this.tables.get(canvasId || QCanvasManager.id);
    return data ? resolveTable(data, { svgAsElement, fromCache }) : {};
  }

  /** Only rows that are complete: each becomes a piece. */
  static async getProcessTableData(): Promise<ResolvedTable> {
    const rows = Object.entries(await this.getTableData());
    return Object.fromEntries(rows.filter(([, { data }]) => data.every(({ sourceData }) => sourceData)));
  }

  /** The same rows without their contents, which may be large, but with their jobs. */
  static getCompleteRows(canvasId = QCanvasManager.id): CompleteRow[] {
    const data = this.tables.get(canvasId);
    if (!data?.varList.length) return [];
    const table = data.tableData.top ?? new Map<string, BatchRow>();
    const known = new Set(data.varList.map(({ id }) => id));
    // A variable that the table doesn't know yet shows the template's own content.
    const isFull = (row: BatchRow) => row.data.every(({ varID, value }) => value || !known.has(varID));
    const jobs = data.ledger.jobsOf(table);
    return [...table].flatMap(([templateId, row], order) => {
      if (!isFull(row)) return [];
      const job = jobs[order];
      const isElsewhere = job?.by !== undefined && job.by !== thisComputer();
      return { templateId, order, job, ...(isElsewhere && { isElsewhere }) };
    });
  }
  /** Kept with the row's job, to know later whether its piece is as the table wants it. */
  static readRow(templateId: string, canvasId = QCanvasManager.id): RowContents {
    const data = this.tables.get(canvasId);
    const row = data?.tableData.top?.get(templateId);
    if (row) void data!.ledger.learnFiles(row);
    return row ? contentsOf(row) : {};
  }

  /** The numbers of the others, as people write them: “2, 4–6”. */
  static getRowsLeftOut(canvasId = QCanvasManager.id): string {
    const made = new Set(this.getCompleteRows(canvasId).map(({ order }) => order));
    const count = this.tables.get(canvasId)?.tableData.top?.size ?? 0;
    return writeRowNumbers(Array.from({ length: count }, (_, order) => order).filter(order => !made.has(order)));
  }

  /** Columns whose element has gone, be it deleted, welded, or repeated: the names, as people write them. */
  static getColumnsLost(canvasId = QCanvasManager.id): string {
    const data = this.tables.get(canvasId);
    if (!data) return '';
    const { activeVar, cachedVar } = data.varListModel;
    const exchanged = findExchanged(data.tableData.top ?? new Map());
    const lost = cachedVar.filter(variable => !activeVar.includes(variable) && exchanged.has(variable.id));
    return lost.map(({ name }) => name).join(', ');
  }

  /** A row's job gets on its way, or the row isn't wanted. Meanwhile another canvas may be shown than the row's own. */
  static noteRowJob(templateId: string, job: RowJob, canvasId = QCanvasManager.id): void {
    const data = this.tables.get(canvasId);
    const made = job.made ?? this.readRow(templateId, canvasId);
    const by = job.id ? { by: thisComputer() } : {};
    data?.ledger.note(data.tableData.top ?? new Map(), { ...job, ...by, made });
    this.noteChange(data, [job]);
  }
  /** Its piece is made, whichever canvas is shown now. */
  static finishRowJob(jobId: string): void {
    for (const data of this.tables.values()) if (data.ledger.finish(jobId)) this.noteChange(data, [{ id: jobId }]);
  }
  private static noteChange(data: BatchTemplateData | undefined, jobs: readonly Pick<RowJob, 'id'>[]): void {
    data?.updateProjectTabChanged();
    noteJobs(jobs);
  }

  /** By canvas: the pieces that a version of the project lacks which knows no later revision than this one. */
  static getPiecesSince(revision: number): Record<string, StoredLedger> {
    const found: Record<string, StoredLedger> = {};
    for (const [canvasId, data] of this.tables) {
      const missing = piecesSince(data.ledger.write(data.tableData.top ?? new Map()), revision);
      if (missing) found[canvasId] = missing;
    }
    return found;
  }
  /** Brings them into the version that lacks them. True when that has changed it. */
  static addPieces(pieces: Record<string, StoredLedger>): boolean {
    const known = Object.entries(pieces).filter(([canvasId]) => this.tables.has(canvasId));
    for (const [canvasId, ledger] of known) {
      const data = this.tableOf(canvasId);
      data.ledger.join(data.tableData.top ?? new Map(), ledger);
      // Before it is sent, the next version may come, which lacks them, too.
      this.noteChange(
        data,
        ledger.series.flatMap(({ pieces }) => pieces),
      );
    }
    return known.length > 0;
  }
  /** Another computer has noted pieces in this project, too. Both knew the same at that revision. */
  static mergePieces(ledgers: Record<string, unknown>, revision: number): void {
    const isNew = createNewsCheck(revision);
    for (const [canvasId, ledger] of Object.entries(ledgers)) {
      const data = this.tables.get(canvasId);
      if (!data) continue;
      const { pieces } = data.ledger;
      data.ledger.merge(data.tableData.top ?? new Map(), readLedger(ledger) ?? { series: [], meanings: {} }, isNew);
      if (!isEqual(pieces, data.ledger.pieces)) data.updateProjectTabChanged();
    }
  }
  /** Settles when other computers can know what was noted here, and what they have noted is known here. */
  static async shareRows(): Promise<void> {
    await neighbours.cloud.share?.();
  }
  /** All pieces once more. Gives the function that takes that back: what has been made since stays made. */
  static restartRows(canvasId = QCanvasManager.id): () => void {
    const data = this.tables.get(canvasId);
    const before = data?.ledger.pieces ?? [];
    const note = () => this.noteChange(data, before);
    const takeBack = data?.ledger.restart(data.tableData.top ?? new Map());
    note();
    return () => {
      takeBack?.();
      note();
    };
  }

  /**
   * Puts the piece that a row makes, as row and template are now, onto a canvas of its own, which is gone when `use` has
   * ended. Its elements name the template's as `sourceId`.
   */
  static async withRow<Result>(
    templateId: string,
    use: (canvas: QCanvas, ids: string[]) => Promise<Result>,
  ): Promise<Result> {
    // A job's rows are still asked for when another canvas is shown.
    const data = [this.batchTemplateData, ...this.tables.values()].find(one => one?.tableData.top?.has(templateId));
    const source = data && QCanvasManager.getCanvas(data.canvasId);
    // As for any job: what is being edited may be no element until that ends.
    source?.finishCurMode();
    const template = source?.exportCanvasJSON();
    const { worldWidth: viewportWidth, worldHeight: viewportHeight } = source?.viewport ?? {};
    if (data && source) this.readOwnContents(data, source);
    const varList = data ? await resolveTable(data, { rowId: templateId }) : {};
    if (!template || !varList[templateId]) throw new Error('The row isn’t there any more.');
    return QCanvasManager.withOwnCanvas(async canvas => {
      // What lies beside its sheet would be left out of a job.
      canvas.resizeViewport({ viewportWidth, viewportHeight });
      return use(canvas, await addPiece(canvas, varList, template, true));
    });
  }

  static takeRowPicture(templateId: string, side: number): Promise<HTMLCanvasElement | undefined> {
    const targetSize = { width: side, height: side };
    return this.withRow(
      templateId,
      async (canvas, displayIds) =>
        (await canvas.getSpecifiedDisplaysShotById({ displayIds, targetSize, cloneNew: true }))?.canvas,
    );
  }

  static async getSaveData({ canvasId = '', ...options }: { canvasId?: string } & WriteOptions = {}): Promise<
    StoredBatch | Record<string, never>
  > {
    const data = this.tables.get(canvasId || QCanvasManager.id);
    return (data && (await writeBatchData(data, options))) ?? {};
  }

  static async setImportBatchData(canvases: CanvasRecord[]): Promise<void> {
    for (const canvas of canvases) {
      const stored = takeBatchData(canvas);
      if (!stored) continue;
      const data = this.tableOf(canvas.id);
      const { variables, table, ledger } = await readBatchData(stored);
      data.varListModel.cachedVar = variables;
      data.initTableData();
      data.setTableInitData(table);
      data.ledger.read(ledger);
      data.syncVarListWithCanvas(true);
      data.noteSaving()();
    }
  }

  static async fetchMissing(read: (tables: object) => Promise<void>): Promise<void> {
    for (const data of this.tables.values()) if (await fetchUnread(data, read)) data.updateProjectTabChanged();
  }

  static syncVarListWithCanvas(canvasId: string): void {
    this.tables.get(canvasId)?.syncVarListWithCanvas(true);
  }

  static hasChanged(): boolean {
    return [...this.tables.values()].some(data => data.differsFromFile());
  }

  /** Gives the function that says that the file has all this now. */
  static noteSaving(): () => void {
    const done = [...this.tables.values()].map(data => data.noteSaving());
    return () => done.forEach(note => note());
  }

  /** Nothing will ask for the states of the table any more that its history has had. */
  static clearTableFiles(): void {
    const data = this.batchTemplateData;
    const tables = [...(data?.undoTableStack ?? []), ...(data?.redoTableStack ?? [])];
    const cells = tables.flatMap(table => [...table.values()].flatMap(row => row.data));
    const remove = () => fileManagerInstance.removeFileItems([...new Set(cells.map(({ id }) => id))]);
    // After a crash the recovery copy takes from there what it hasn't got yet.
    inBackground(useCloudStorageActionStore().flush().then(remove));
  }

  protected static readOwnContents(data: BatchTemplateData, canvas: QCanvas): void {
    for (const { id, type } of data.varList) data.fillVar(id, { sourceData: this.getSourceData(id, type, canvas) });
  }

  /** What the template's element shows by itself, unturned. */
  static getSourceData(elementId: string, type: varSourceType, canvas = QCanvasManager.canvas): SourceData {
    const element = canvas?.getElementById(elementId);
    if (!canvas || !element) return {};
    if (type === varSourceType.TEXT) return { text: (element as { text?: string }).text ?? '' };
    const [exported] = canvas.exportDisplayNonRotationData({ query: [elementId] });
    if (!exported?.data) return {};
    if (type === varSourceType.BITMAP) return { base64: exported.data };
    const { width = 0, height = 0 } = element.toJSON(canvas.viewport);
    return { svg: exported.data, imgSize: { width, height } };
  }
}
