import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { isPlainRecord } from '@/canvas/model/deep-copy';
import { readContentText } from '@/platform/files/read-file';
import { isCustomerFile, isRemoteResource } from '@/recovery/resource-rules';
import { varSourceType } from '../names';
import type { BatchTemplateData } from './batch-template-data';
import { toContent, type Content } from './contents';
import type { StoredLedger } from './ledger';
import { diffTableData, findContent } from './resolve-table';
import { readEarlierJobs, readLedger, toRecords } from './stored-ledger';
import {
  createCell,
  hasFile,
  isAsSeen,
  withContent,
  type BatchCell,
  type BatchTable,
  type BatchVariable,
  type StoredSource,
} from './table';
import { topOf } from './table-history';

interface StoredCell {
  varID: string;
  id: string;
  resourceId: string;
  sourceData: StoredSource | null;
  isChange?: boolean;
  isOwn?: boolean;
}

export interface StoredBatch {
  varList: Pick<BatchVariable, 'id' | 'name' | 'attr' | 'type'>[];
  /** By row id. */
  importData?: Record<string, { order: number; data: StoredCell[] }>;
  /** How far the series has come. */
  ledger?: StoredLedger;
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
  const { storedVariables: varList, tableData, beginData } = data;
  if (!varList.length) return undefined;
  // All that is awaited later doesn't change these.
  const table: BatchTable = tableData.top ?? new Map();
  const ledger = data.ledger.write(table);
  const changes = options.checkChange
    ? diffTableData(topOf(beginData.cacheTableDataHistory) ?? new Map(), table)
    : undefined;
  const known = new Set(varList.map(({ id }) => id));
  const importData: StoredBatch['importData'] = {};
  for (const [order, [rowId, row]] of [...table].entries()) {
    const cells: StoredCell[] = [];
    for (const [index, cell] of row.data.entries()) {
      if (!known.has(cell.varID)) continue;
      const { varID, id, resourceId = '', isOwn } = cell;
      const isChange = changes?.get(rowId)?.data[index]?.isChange ?? false;
      const sourceData = await storeSource(cell, options);
      cells.push({ varID, id, resourceId, sourceData, ...(changes && { isChange }), ...(isOwn && { isOwn }) });
    }
    importData[rowId] = { order, data: cells };
  }
  return {
    varList: varList.map(({ id, name, attr, type }) => ({ id, name, attr, type })),
    ...(table.size && { importData }),
    ...((table.size > 0 || ledger.series.length > 0) && { ledger }),
  };
}

// ---- reading. Files come from anywhere: what isn't as expected is left out.

const TYPES: readonly unknown[] = Object.values(varSourceType);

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
  const { text, base64, svg, imgSize } = (sourceData ?? {}) as Record<string, unknown>;
  const given = variable.type === varSourceType.BITMAP ? base64 : svg;
  const { width, height } = (imgSize ?? {}) as Record<string, unknown>;
  const size = { width: Number(width) || 0, height: Number(height) || 0 };
  const isOwn = stored.isOwn === true || (!!given && isAsSeen({ orgWidth: size.width, orgHeight: size.height }));
  const cell = { ...createCell(variable), ...(isOwn && { isOwn }) };
  if (!hasFile(variable.type)) return { ...cell, value: typeof text === 'string' ? text : '' };
  const content = await readFile(given, stored);
  if (!content && isRemoteResource(given))
    return { ...cell, resourceId: String(resourceId ?? ''), unread: sourceData as StoredSource };
  if (!content) return cell;
  return withContent(cell, content, size, typeof resourceId === 'string' && resourceId ? resourceId : undefined);
}

/** Files that could not be fetched when the table was read. True when one has come. */
export async function fetchUnread(data: BatchTemplateData, read: (tables: object) => Promise<void>): Promise<boolean> {
  const rows = [...(data.tableData.top?.values() ?? [])];
  const unread = rows.flatMap(row => row.data.filter(cell => cell.unread));
  if (!unread.length) return false;
  const asked = unread.map(cell => ({ resourceId: cell.resourceId, sourceData: { ...cell.unread } }));
  await read({ importData: { unread: { data: asked } } });
  const fetched = new Map<StoredSource, BatchCell>();
  for (const [at, { unread: before, ...cell }] of unread.entries()) {
    const { base64, svg, imgSize } = asked[at].sourceData;
    const content = toContent(base64 ?? svg);
    if (content) fetched.set(before!, withContent(cell, content, imgSize, cell.resourceId));
  }
  if (fetched.size) data.replaceCells(cell => fetched.get(cell.unread!) ?? cell);
  return fetched.size > 0;
}

const nextTurn = () => new Promise(resolve => setTimeout(resolve));

export interface ReadBatch {
  variables: BatchVariable[];
  table: BatchTable | null;
  ledger: StoredLedger;
}

export async function readBatchData(batchData: unknown): Promise<ReadBatch> {
  const { varList, importData, ledger, formerLists } = isPlainRecord(batchData) ? batchData : {};
  const variables = readVariables(varList);
  const stored = isPlainRecord(importData) ? importData : {};
  const rows = Object.entries(stored)
    .flatMap(([id, row]) =>
      isPlainRecord(row) ? { id, order: Number(row.order) || 0, cells: toRecords(row.data) } : [],
    )
    .sort((one, other) => one.order - other.order);
  const table: BatchTable = new Map();
  for (const { id, cells } of variables.length ? rows : []) {
    const data = await Promise.all(
      variables.flatMap(variable => {
        const cell = cells.find(({ varID }) => varID === variable.id);
        return cell ? readCell(variable, cell) : [];
      }),
    );
    table.set(id || crypto.randomUUID(), { order: table.size, data });
    await nextTurn();
  }
  return {
    variables,
    table: table.size ? table : null,
    ledger: readLedger(ledger) ?? readEarlierJobs(stored, formerLists, table),
  };
}

/** The stored canvas hands over its table: a second copy in memory would be as large as all its pictures. */
export function takeBatchData(canvas: CanvasRecord): unknown {
  const { batchData } = canvas;
  delete canvas.batchData;
  return batchData;
}
