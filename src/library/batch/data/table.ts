import { isEqual } from 'lodash-es';
import { varSourceType, type ETableRowOrigin } from '../names';
import { fileManagerInstance, inBackground } from './cell-files';
import { toContent, type Content } from './contents';

export interface VariableAttr {
  fitType: string;
  align: string;
}

/** Content of an element or a cell as texts: a text, the address of a picture, or a drawing. */
export interface SourceData {
  text?: string;
  base64?: string;
  svg?: string | SVGElement;
  imgSize?: { width: number; height: number };
  /** A drawing of a mirrored element that is mirrored itself. */
  isAsSeen?: boolean;
}

/** The same as files keep it. */
export interface StoredSource extends Omit<SourceData, 'base64' | 'svg'> {
  base64?: string | Content;
  svg?: string | Content;
}

/** An element of a canvas whose content changes from design to design. */
export interface BatchVariable {
  /** The element's. */
  id: string;
  name: string;
  type: varSourceType;
  attr: VariableAttr;
  /** What the element itself shows. */
  sourceData?: SourceData | null;
  /** The element on the wizard's canvas. */
  originAttr?: Record<string, unknown> | null;
}

export interface BatchCell {
  name: string;
  type: varSourceType;
  /** The variable's id. */
  varID: string;
  id: string;
  /** The text; of pictures and drawings the id of their file, and nothing when there is none. */
  value: string;
  fileId?: string;
  currentFile?: Content;
  /** 0 until the content has been measured. */
  orgWidth?: number;
  orgHeight?: number;
  /** Names the content: another one has another id. The cache has it under the same. */
  resourceId?: string;
  /** Of a file that couldn't be fetched: it is written back until the cell has another one. */
  unread?: StoredSource;
  /** Its variable was taken away. The content waits for it to come back. */
  isDeleted?: boolean;
  /** The wizard has filled it with what the template shows itself. */
  isOwn?: boolean;
}

export interface BatchRow {
  order: number;
  data: BatchCell[];
  origin?: ETableRowOrigin;
  /** The list that it came with: see `Ledger`. */
  list?: string;
}

/** Rows by id, in their order. Whoever holds one may not change it: states of the history share them. */
export type BatchTable = Map<string, BatchRow>;

export const copyTable = (table: BatchTable): BatchTable =>
  new Map([...table].map(([id, row]) => [id, { ...row, data: row.data.map(cell => ({ ...cell })) }]));

/** Contents are never changed, so the same one is the same object. What the template shows itself is no change of the table. */
export function areTablesEqual(one: BatchTable | null, other: BatchTable | null): boolean {
  const exchangedIn = (table: BatchTable | null) =>
    [...(table ?? [])].map(([id, { data }]) => [id, data.map(cell => (cell.isOwn ? cell.varID : cell))]);
  return one === other || isEqual(exchangedIn(one), exchangedIn(other));
}

export const hasFile = (type: varSourceType): boolean => type !== varSourceType.TEXT;

export const exchangeCells = (table: BatchTable, exchange: (cell: BatchCell) => BatchCell): BatchTable =>
  new Map([...table].map(([id, row]) => [id, { ...row, data: row.data.map(exchange) }]));

/** Earlier versions wrote what the template shows itself as it was seen, and without its size. */
export const isAsSeen = ({ orgWidth, orgHeight }: Pick<BatchCell, 'orgWidth' | 'orgHeight'>): boolean =>
  !orgWidth && !orgHeight;

export type OwnerOfCell = Pick<BatchVariable, 'id' | 'name' | 'type'>;

export function createCell({ id: varID, name, type }: OwnerOfCell): BatchCell {
  const cell = { name, type, varID, id: crypto.randomUUID(), value: '' };
  return hasFile(type)
    ? { ...cell, fileId: crypto.randomUUID(), orgWidth: 0, orgHeight: 0, resourceId: crypto.randomUUID() }
    : cell;
}

/** The cell with another content, which the cache gets, too. */
export function withContent(
  { unread: _, ...cell }: BatchCell,
  content: Content,
  size = { width: 0, height: 0 },
  fileId: string = crypto.randomUUID(),
): BatchCell {
  const file = { file: content, name: `${cell.name}${Date.now()}`, uid: fileId, timestamp: Date.now() };
  inBackground(fileManagerInstance.addFile(file, cell.id));
  const { width: orgWidth, height: orgHeight } = size;
  return { ...cell, fileId, value: fileId, currentFile: content, orgWidth, orgHeight, resourceId: fileId };
}

/** A row as the template itself shows it. */
export function createSeedRow(variables: readonly BatchVariable[]): BatchCell[] {
  return variables.map(variable => {
    const cell = { ...createCell(variable), isOwn: true };
    const { text = '', base64, svg, imgSize } = variable.sourceData ?? {};
    if (!hasFile(variable.type)) return { ...cell, value: text };
    const content = toContent(base64 ?? svg);
    return content ? withContent(cell, content, imgSize) : cell;
  });
}

/**
 * Variables that have another content in some row. All others hold nothing: whatever becomes of their elements, each piece
 * has them as the template has.
 */
export const findExchanged = (table: BatchTable): ReadonlySet<string> =>
  new Set([...table.values()].flatMap(({ data }) => data.filter(({ isOwn }) => !isOwn).map(({ varID }) => varID)));

/**
 * Rows with a cell for each variable, in the variables' order. Cells of variables that are gone stay behind them, marked;
 * a new variable starts with the template's own content.
 */
export function alignTable(table: BatchTable, seed: readonly BatchCell[]): BatchTable {
  const known = new Set(seed.map(({ varID }) => varID));
  const exchanged = findExchanged(table);
  return new Map(
    [...table].map(([id, row]) => {
      const cells = seed.map(own => {
        const { isDeleted: _, ...cell } = row.data.find(({ varID }) => varID === own.varID) ?? own;
        return { ...(exchanged.has(own.varID) ? cell : own), id: cell.id, name: own.name };
      });
      const others = row.data.filter(({ varID }) => !known.has(varID)).map(cell => ({ ...cell, isDeleted: true }));
      return [id, { ...row, data: [...cells, ...others] }];
    }),
  );
}

export const shownCells = (row: BatchRow): BatchCell[] => row.data.filter(({ isDeleted }) => !isDeleted);

/** From their places in the table: “2, 4–6”. */
export function writeRowNumbers(orders: readonly number[]): string {
  const ranges: [first: number, last: number][] = [];
  for (const order of orders) {
    const range = ranges.at(-1);
    if (range?.[1] === order) range[1]++;
    else ranges.push([order + 1, order + 1]);
  }
  return ranges.map(([first, last]) => (first === last ? first : `${first}–${last}`)).join(', ');
}
