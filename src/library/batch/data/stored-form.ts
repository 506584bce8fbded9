import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { isPlainRecord } from '@/canvas/model/deep-copy';
import { readContentText } from '@/platform/files/read-file';
import { isCustomerFile, isRemoteResource } from '@/recovery/resource-rules';
import { varSourceType } from '../names';
import type { BatchTemplateData } from './batch-template-data';
import { toContent, type Content } from './contents';
import { diffTableData, findContent } from './resolve-table';
import {
  createCell,
  hasFile,
  readContents,
  withContent,
  type BatchCell,
  type BatchTable,
  type BatchVariable,
  type KnownList,
  type RowContents,
  type RowJob,
  type StoredSource,
} from './table';

interface StoredCell {
  varID: string;
  id: string;
  resourceId: string;
  sourceData: StoredSource | null;
  isChange?: boolean;
}

export interface StoredBatch {
  varList: Pick<BatchVariable, 'id' | 'name' | 'attr' | 'type'>[];
  /** By row id. */
  importData?: Record<string, { order: number; data: StoredCell[]; job?: RowJob }>;
  /** Lists before this one, of which pieces are made. */
  formerLists?: { key: string; job?: RowJob }[][];
}

export interface WriteOptions {
  checkChange?: boolean;
  getFileByDB?: boolean;
  /** Files as they are. Whoever writes them to the disk needs no texts of many megabytes in between. */
  asFiles?: boolean;
}

async function storeSource(cell: BatchCell, { asFiles, getFileByDB }: WriteOptions): Promise<StoredSource | null> {
  if (!cell.value) return cell.unread ?? null;
  if (!hasFile(cell.type)) return { text: cell.value };
  const content = await findContent(cell, getFileByDB);
  if (!content) return null;
  const imgSize = { width: cell.orgWidth ?? 0, height: cell.orgHeight ?? 0 };
  const file = asFiles ? content : await readContentText(content);
  return cell.type === varSourceType.BITMAP ? { base64: file, imgSize } : { svg: file, imgSize };
}

/** What the project's file keeps of a canvas's variables; nothing when it has none. */
export async function writeBatchData(
  data: BatchTemplateData,
  options: WriteOptions = {},
): Promise<StoredBatch | undefined> {
  const { storedVariables: varList, tableData, beginData, rowJobs, formerLists } = data;
  if (!varList.length) return undefined;
  // All that is awaited later doesn't change these.
  const table: BatchTable = tableData.top ?? new Map();
  const changes = options.checkChange
    ? diffTableData(beginData.cacheTableDataHistory.currentTableData, table)
    : undefined;
  const known = new Set(varList.map(({ id }) => id));
  const importData: StoredBatch['importData'] = {};
  for (const [order, [rowId, row]] of [...table].entries()) {
    const cells: StoredCell[] = [];
    for (const [index, cell] of row.data.entries()) {
      if (!known.has(cell.varID)) continue;
      const { varID, id, resourceId = '' } = cell;
      const isChange = changes?.get(rowId)?.data[index]?.isChange ?? false;
      cells.push({ varID, id, resourceId, sourceData: await storeSource(cell, options), ...(changes && { isChange }) });
    }
    // Whoever reads it knows files by the row's own ids only.
    const own = data.jobOf(rowId, row);
    const job = own?.made ? { ...own, made: readContents(row) } : (own ?? rowJobs.get(data.firstOf(rowId)));
    importData[rowId] = { order, data: cells, ...(job && { job }) };
  }
  const usedLists = formerLists.filter(list => list.some(({ id }) => rowJobs.has(id)));
  return {
    varList: varList.map(({ id, name, attr, type }) => ({ id, name, attr, type })),
    ...(table.size && { importData }),
    ...(usedLists.length && {
      formerLists: usedLists.map(list =>
        list.map(({ id, key, outdated }) => {
          const job = rowJobs.get(id);
          return { key, job: job?.id === outdated ? undefined : job };
        }),
      ),
    }),
  };
}

// ---- reading. Files come from anywhere: what isn't as expected is left out.

const TYPES: readonly unknown[] = Object.values(varSourceType);
const toRecords = (list: unknown) => (Array.isArray(list) ? list.filter(isPlainRecord) : []);

const readVariables = (list: unknown): BatchVariable[] =>
  toRecords(list).flatMap(({ id, name, type, attr }) => {
    if (typeof id !== 'string' || !TYPES.includes(type)) return [];
    const { fitType, align } = isPlainRecord(attr) ? attr : {};
    return {
      id,
      name: String(name ?? ''),
      type: type as varSourceType,
      attr: { fitType: String(fitType ?? 'fit'), align: String(align ?? 'center') },
    };
  });

/** A file that was on its way into the recovery copy when the page crashed is in the cache already. */
async function readFile(given: unknown, { id, resourceId }: Record<string, unknown>): Promise<Content | undefined> {
  if (!isCustomerFile(given)) return toContent(given);
  return findContent({ id: String(id), fileId: String(resourceId) });
}

async function readCell(variable: BatchVariable, stored: Record<string, unknown>): Promise<BatchCell> {
  const { sourceData, resourceId } = stored;
  const cell = createCell(variable);
  const { text, base64, svg, imgSize } = (sourceData ?? {}) as Record<string, unknown>;
  if (!hasFile(variable.type)) return { ...cell, value: typeof text === 'string' ? text : '' };
  const given = variable.type === varSourceType.BITMAP ? base64 : svg;
  const content = await readFile(given, stored);
  if (!content && isRemoteResource(given))
    return { ...cell, resourceId: String(resourceId ?? ''), unread: sourceData as StoredSource };
  if (!content) return cell;
  const { width, height } = (imgSize ?? {}) as Record<string, unknown>;
  const size = { width: Number(width) || 0, height: Number(height) || 0 };
  return withContent(cell, content, size, typeof resourceId === 'string' && resourceId ? resourceId : undefined);
}

const nextTurn = () => new Promise(resolve => setTimeout(resolve));

function readJob(job: unknown): RowJob | undefined {
  if (!isPlainRecord(job) || typeof job.id !== 'string') return undefined;
  const { id, isFinished, made } = job;
  return { id, isFinished: isFinished === true, ...(isPlainRecord(made) && { made: made as RowContents }) };
}

export interface ReadBatch {
  variables: BatchVariable[];
  table: BatchTable | null;
  rowJobs: Map<string, RowJob>;
  formerLists: KnownList[];
}

export async function readBatchData(batchData: unknown): Promise<ReadBatch> {
  const { varList, importData, formerLists: storedLists } = isPlainRecord(batchData) ? batchData : {};
  const variables = readVariables(varList);
  const rows = Object.entries(isPlainRecord(importData) ? importData : {})
    .flatMap(([id, row]) =>
      isPlainRecord(row)
        ? { id, order: Number(row.order) || 0, cells: toRecords(row.data), job: readJob(row.job) }
        : [],
    )
    .sort((one, other) => one.order - other.order);
  const rowJobs = new Map(rows.flatMap(({ id, job }) => (job ? [[id, job] as const] : [])));
  // Several lists may name one piece.
  const rowOf = new Map([...rowJobs].map(([id, job]) => [job.id, id]));
  const formerLists = (Array.isArray(storedLists) ? storedLists : []).map(list =>
    toRecords(list).map(row => {
      const job = readJob(row.job);
      const id = (job?.id && rowOf.get(job.id)) || crypto.randomUUID();
      if (job && !rowJobs.has(id)) rowJobs.set(id, job);
      if (job) rowOf.set(job.id, id);
      return { id, key: String(row.key) };
    }),
  );
  if (!variables.length || !rows.length) return { variables, table: null, rowJobs, formerLists };
  const table: BatchTable = new Map();
  for (const { id, cells } of rows) {
    const data = await Promise.all(
      variables.flatMap(variable => {
        const stored = cells.find(({ varID }) => varID === variable.id);
        return stored ? readCell(variable, stored) : [];
      }),
    );
    table.set(id || crypto.randomUUID(), { order: table.size, data });
    await nextTurn();
  }
  return { variables, table, rowJobs, formerLists };
}

/** The stored canvas hands over its table: a second copy in memory would be as large as all its pictures. */
export function takeBatchData(canvas: CanvasRecord): unknown {
  const { batchData } = canvas;
  delete canvas.batchData;
  return batchData;
}
