import { readContentText } from '@/platform/files/read-file';
import { logger } from '@/platform/logger';
import { varSourceType } from '../names';
import type { BatchTemplateData } from './batch-template-data';
import { fileManagerInstance, type CachedFile } from './cell-files';
import { areSame, measureContent, readDrawing, toContent, type Content } from './contents';
import {
  findExchanged,
  hasFile,
  isAsSeen,
  type BatchCell,
  type BatchTable,
  type BatchVariable,
  type SourceData,
  type VariableAttr,
} from './table';

/** A cell with its content at hand, for the canvas. */
export interface ResolvedCell {
  name: string;
  type: varSourceType;
  /** The cell's; as soon as a copy of the template stands for the row, that of the element there. */
  id: string;
  varID: string;
  /** The template's element, when `id` isn't the cell's any more. */
  sourceId?: string;
  /** Nothing: the cell is empty, or its content can't be read. */
  sourceData: SourceData | null;
  attr: VariableAttr;
  originAttr?: Record<string, unknown> | null;
  /** False: the template's element stays as it is. */
  isReplace?: boolean;
  resourceId?: string;
}

export interface ResolvedRow {
  order: number;
  data: ResolvedCell[];
}
export type ResolvedTable = Record<string, ResolvedRow>;

/** The cell holds its content itself, unless it comes from a state of the table that only the cache remembers. */
export async function findContent(
  { id, fileId, currentFile }: Pick<BatchCell, 'id' | 'fileId' | 'currentFile'>,
  asksCache = true,
): Promise<Content | undefined> {
  if (currentFile || !asksCache || !fileId) return currentFile;
  const record = await fileManagerInstance.getFile(id).catch(() => undefined);
  return (record?.[fileId] as CachedFile | undefined)?.file;
}

export interface ResolveOptions {
  /** Drawings as elements, ready to be loaded; otherwise as texts. */
  svgAsElement?: boolean;
  fromCache?: boolean;
  /** Only this row. */
  rowId?: string;
}

async function readSource(cell: BatchCell, { svgAsElement, fromCache }: ResolveOptions): Promise<SourceData | null> {
  if (!cell.value) return null;
  if (!hasFile(cell.type)) return { text: cell.value };
  const content = await findContent(cell, fromCache);
  if (!content) return null;
  if (cell.type === varSourceType.VECTOR && svgAsElement) {
    const { source, contentWidth, contentHeight } = await readDrawing(content);
    return { svg: source, imgSize: { width: contentWidth, height: contentHeight }, isAsSeen: isAsSeen(cell) };
  }
  const { orgWidth: width = 0, orgHeight: height = 0 } = cell;
  const imgSize = width && height ? { width, height } : await measureContent(content);
  const text = await readContentText(content);
  return cell.type === varSourceType.BITMAP ? { base64: text, imgSize } : { svg: text, imgSize };
}

const ownContents = new WeakMap<SourceData, Content>();
/** Many rows ask for it, and it may be a large photo. */
function ownContentOf({ sourceData }: BatchVariable): Content | undefined {
  if (!sourceData) return undefined;
  const content = ownContents.get(sourceData) ?? toContent(sourceData.base64 ?? sourceData.svg);
  if (content) ownContents.set(sourceData, content);
  return content;
}

/** What the template's element shows by itself stays as it is, with its lead lines, inks and mask. */
export async function isShownAlready({ value, currentFile }: BatchCell, variable: BatchVariable): Promise<boolean> {
  if (!hasFile(variable.type)) return value === variable.sourceData?.text;
  return !!value && areSame(currentFile, ownContentOf(variable));
}

async function resolveCell(cell: BatchCell, variable: BatchVariable, options: ResolveOptions): Promise<ResolvedCell> {
  const { id, varID, resourceId = crypto.randomUUID() } = cell;
  const { name, type, attr, originAttr } = variable;
  const sourceData = await readSource(cell, options).catch((error: unknown) => {
    logger.error('=> batch table: cell', name, error);
    return null;
  });
  return { name, type, id, varID, sourceData, attr, originAttr, resourceId };
}

/** The table with all contents, one after another: together they may be large. */
export async function resolveTable(
  data: BatchTemplateData,
  { svgAsElement = true, fromCache = true, rowId: wanted }: ResolveOptions = {},
): Promise<ResolvedTable> {
  const { varList } = data;
  const table = data.tableData.top;
  const resolved: ResolvedTable = {};
  if (!varList.length || !table) return resolved;
  const exchanged = findExchanged(table);
  for (const [order, [rowId, row]] of [...table].entries()) {
    if (wanted !== undefined && rowId !== wanted) continue;
    const cells: ResolvedCell[] = [];
    for (const cell of row.data) {
      const variable = varList.find(({ id }) => id === cell.varID);
      if (!variable) continue;
      const isReplace = exchanged.has(variable.id) && !(await isShownAlready(cell, variable));
      cells.push({ ...(await resolveCell(cell, variable, { svgAsElement, fromCache })), isReplace });
    }
    resolved[rowId] = { order, data: cells };
  }
  return resolved;
}

/** Marks the cells whose file is another one than before. */
export function diffTableData(before: BatchTable, after: BatchTable) {
  return new Map(
    [...after].map(([rowId, row]) => {
      const earlier = before.get(rowId)?.data;
      const data = row.data.map((cell, index) => ({
        ...cell,
        isChange: !earlier?.[index] || earlier[index].currentFile !== cell.currentFile,
      }));
      return [rowId, { ...row, data }];
    }),
  );
}
