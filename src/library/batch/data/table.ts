import { countBy, groupBy, partition, sortBy, uniqBy } from 'lodash-es';
import { varSourceType, type ETableRowOrigin } from '../names';
import { fileManagerInstance, inBackground } from './cell-files';
import { digestOf, toContent, type Content } from './contents';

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
  originAttr?: Record<string, any> | null;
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
}

export interface BatchRow {
  order: number;
  data: BatchCell[];
  origin?: ETableRowOrigin;
}

/** The last job that makes, or has made, the piece of a row. */
export interface RowJob {
  id: string;
  isFinished: boolean;
  /** What the row had then. */
  made?: RowContents;
  /** It has made something else, which the row may have again. */
  earlier?: RowJob;
}
/** By variable: the text, or the id of the file. */
export type RowContents = Record<string, string>;

/** Rows by id, in their order. Whoever holds one may not change it: states of the history share them. */
export type BatchTable = Map<string, BatchRow>;

export const copyTable = (table: BatchTable): BatchTable =>
  new Map([...table].map(([id, row]) => [id, { ...row, data: row.data.map(cell => ({ ...cell })) }]));

export const hasFile = (type: varSourceType): boolean => type !== varSourceType.TEXT;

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
  cell: BatchCell,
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
    const cell = createCell(variable);
    const { text = '', base64, svg, imgSize } = variable.sourceData ?? {};
    if (!hasFile(variable.type)) return { ...cell, value: text };
    const content = toContent(base64 ?? svg);
    return content ? withContent(cell, content, imgSize) : cell;
  });
}

/**
 * Rows with a cell for each variable, in the variables' order. Cells of variables that are gone stay behind them, marked;
 * a new variable starts with the template's own content.
 */
export function alignTable(table: BatchTable, seed: readonly BatchCell[]): BatchTable {
  const known = new Set(seed.map(({ varID }) => varID));
  return new Map(
    [...table].map(([id, row]) => {
      const cells = seed.map(own => {
        const { isDeleted: _, ...cell } = row.data.find(({ varID }) => varID === own.varID) ?? own;
        return { ...cell, name: own.name };
      });
      const others = row.data.filter(({ varID }) => !known.has(varID)).map(cell => ({ ...cell, isDeleted: true }));
      return [id, { ...row, data: [...cells, ...others] }];
    }),
  );
}

export const shownCells = (row: BatchRow): BatchCell[] => row.data.filter(({ isDeleted }) => !isDeleted);

export const readContents = ({ data }: BatchRow): RowContents =>
  Object.fromEntries(data.map(({ varID, value }) => [varID, value]));

/** Whoever mends a row wants its piece again. What variables have come or gone since doesn't matter. */
export const isAsMade = ({ data }: BatchRow, { made = {} }: RowJob, firstOf = (fileId: string) => fileId): boolean =>
  data.every(({ varID, value, currentFile }) => {
    if (!Object.hasOwn(made, varID) || firstOf(made[varID]) === firstOf(value)) return true;
    // Earlier versions noted how large a file was.
    return currentFile !== undefined && made[varID] === String(currentFile.size);
  });

/** Phones and programs write the same name with other characters between the letters, and none of them shows. */
export const plainText = (text: string): string =>
  text
    .normalize('NFC')
    .replaceAll(/\p{Cf}/gu, '')
    .replaceAll(/[^\S\n]+/g, ' ');

/** The same for rows that are alike, wherever their files come from. Their elements may have been drawn anew. */
export async function compareKeyOf(row: BatchRow): Promise<string> {
  const contents = shownCells(row).map(async ({ name, value, currentFile }) => [
    name,
    // A file may have changed on the disk since it was chosen. Within a table, its id names it as well.
    currentFile ? await digestOf(currentFile).catch(() => value) : plainText(value),
  ]);
  return JSON.stringify(await Promise.all(contents));
}

/** What the rows of a list had. A job that has made something else before is `outdated`. */
export type KnownList = readonly { id: string; key: string; outdated?: string }[];

/**
 * A list that was mended elsewhere comes with new rows. Tells which of them are as before, also when another list was read
 * in between: by their ids, those of the earlier ones. A list that shares less than half of its rows with the new one was
 * another order, and so was one that is complete and much shorter: somebody has tried the design. Nothing when a complete
 * series begins anew.
 */
export function findSameRows(
  jobs: ReadonlyMap<string, RowJob>,
  /** The last one first. */
  lists: readonly KnownList[],
  after: readonly { id: string; key: string }[],
): ReadonlyMap<string, string> | undefined {
  const jobOf = ({ id, outdated }: KnownList[number]) => {
    const job = jobs.get(id);
    return job?.id === outdated ? undefined : job;
  };
  const isComplete = (list: KnownList) => list.every(row => jobOf(row)?.isFinished);
  const isSameOrder = (list: KnownList) => {
    const left = countBy(after, 'key');
    const same = list.filter(({ key }) => left[key] && left[key]--).length;
    return same * 2 >= (isComplete(list) ? Math.max(list.length, after.length) : list.length);
  };
  const last = lists.find(list => list.some(jobOf));
  const rows = lists.filter(isSameOrder).flatMap(list =>
    // A row that was passed over in an older list may be wanted now.
    list.filter(row => list === last || jobOf(row)?.id !== ''),
  );
  // Rows that are mended in place come with the others, and stay what they are.
  const taken = new Set(after.map(({ id }) => id));
  const same = new Map<string, string>();
  // A row is what it was last, but a piece is what was made. Of those that are alike, those come first that are made.
  for (const known of partition(rows, ({ outdated }) => outdated === undefined)) {
    const order = [(row: KnownList[number]) => !jobOf(row)?.isFinished, (row: KnownList[number]) => !jobOf(row)];
    const byKey = groupBy(sortBy(uniqBy(known, 'id'), order), 'key');
    for (const { id, key } of after) {
      const row = !jobs.has(id) && !same.has(id) && byKey[key]?.find(one => !taken.has(one.id));
      if (!row) continue;
      taken.add(row.id);
      same.set(id, row.id);
    }
  }
  const isNew = ({ id }: { id: string }) => !jobs.has(same.get(id) ?? id);
  const hasMore = after.some(isNew) || !last || !isComplete(last) || after.some(({ id }) => jobs.has(id));
  return hasMore ? same : undefined;
}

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
