import type * as Sheets from '@e965/xlsx';
import type { CellObject, WorkSheet } from '@e965/xlsx';
import { hasSoundFolders } from './compound-file';
import { unpackedSizes } from './unpacked-sizes';
import { decodeTable } from './decode-table';
import { plainName } from './file-names';
import { showCell } from './shown-text';

/** The first one is in no text: a table of one column needs none. */
const SEPARATORS = ['\u0001', ';', ',', '\t', '|'];

/** The row of the heads: the names in their order, but for the first one that is `wrong`. More columns may follow. */
function findHead(rows: readonly string[][], names: readonly string[]): { head: number; wrong: number } {
  const plain = names.map(plainName);
  const head = rows.findIndex(row => row.some(cell => plain.includes(plainName(cell))));
  return { head, wrong: plain.findIndex((name, index) => plainName(rows[head]?.[index] ?? '') !== name) };
}

/** Of a table whose heads aren't the variables' names. */
export class MisnamedColumn extends Error {
  constructor(
    readonly column: number,
    readonly needed: string,
  ) {
    super('header content error');
  }
}

export interface SheetRequest {
  bytes: Uint8Array<ArrayBuffer>;
  /** Of the file's name. */
  ending: string;
  /** Of the variables, which stand above the columns. */
  names: readonly string[];
  /** Of the programs that have written it, unless it tells that itself. */
  locale: string;
}

/** Unpacked. No list of a customer comes near to it, but a file of some thousand bytes that holds nothing else. */
const LARGEST_PART = 256 << 20;
const LARGEST_TABLE = 1 << 30;

/** No program has columns beyond it: only damaged files and stray separators do. */
const MOST_COLUMNS = 16_384;

/**
 * What stands in the cells. Only those that are there are looked at: a small file may name one in the two thousand
 * millionth row.
 */
function toRows(sheet: WorkSheet | undefined, { utils }: typeof Sheets): string[][] {
  if (!sheet?.['!data'] || !sheet['!ref']) return [];
  const first = utils.decode_range(sheet['!ref']).s.c;
  return Object.values(sheet['!data'] as CellObject[][])
    .map(cells => {
      const row: string[] = [];
      cells.slice(first, first + MOST_COLUMNS).forEach((cell, column) => {
        while (row.length < column) row.push('');
        row.push(cell?.v === undefined || cell.t === 'e' ? '' : utils.format_cell(cell));
      });
      return row;
    })
    .filter(row => row.some(cell => cell.trim() !== ''));
}

/**
 * What is merged over several rows holds for each of them that has something of its own in these columns, the first ones
 * of the sheet.
 */
function repeatMerged(sheet: WorkSheet, columns: number, { utils }: typeof Sheets): void {
  const first = utils.decode_range(sheet['!ref'] ?? 'A1').s.c;
  const ends = new Map(sheet['!merges']?.map(({ s, e }) => [`${s.r} ${s.c}`, e.r]));
  const above: { cell?: CellObject; end: number }[] = [];
  for (const [row, cells] of Object.entries((sheet['!data'] ?? []) as CellObject[][])) {
    const hasText = cells.slice(first, first + columns).some(cell => cell?.w?.trim());
    for (let column = first; column < first + columns; column++) {
      const end = ends.get(`${row} ${column}`);
      if (end !== undefined) above[column] = { cell: cells[column], end };
      const { cell, end: last } = above[column] ?? { end: -1 };
      if (cell && hasText && Number(row) <= last) cells[column] = cell;
    }
  }
}

/** The head tells what stands between columns: texts may hold anything. */
function readText(text: string, names: readonly string[], sheets: typeof Sheets): string[][] {
  let best: { rows: string[][]; right: number } = { rows: [], right: -1 };
  for (const separator of SEPARATORS) {
    // With this line in front, no text begins like a file of another kind.
    const book = sheets.read(`sep=${separator}\n${text}`, { type: 'string', raw: true, dense: true });
    const rows = toRows(book.Sheets[book.SheetNames[0]], sheets);
    const { wrong } = findHead(rows, names);
    if (wrong < 0) return rows;
    if (wrong > best.right) best = { rows, right: wrong };
  }
  return best.rows;
}

/**
 * What people see on the first sheet that has the heads, as it is shown there; without such a one, on the first of all.
 * Rows without any text are left out.
 */
export async function readSheet({ bytes, ending, names, locale }: SheetRequest): Promise<string[][]> {
  const sheets = await import('@e965/xlsx');
  if (ending === 'csv') return readText(decodeTable(bytes, locale).replace(/^sep=.\r?\n/, ''), names, sheets);
  if (!hasSoundFolders(bytes)) throw new Error('The folders in the table lead back to themselves.');
  const sizes = unpackedSizes(bytes);
  if (Math.max(0, ...sizes) > LARGEST_PART || sizes.reduce((sum, size) => sum + size, 0) > LARGEST_TABLE)
    throw new Error('The table holds too much.');

  const numfmt = await import('numfmt');
  const { Sheets, SheetNames, Workbook } = sheets.read(bytes, { type: 'array', dense: true, cellNF: true });
  const reader = { numfmt, locale, is1904: Workbook?.WBProps?.date1904 };
  const readRows = (sheet: WorkSheet | undefined): string[][] => {
    for (const row of Object.values((sheet?.['!data'] ?? []) as CellObject[][]))
      for (const cell of Object.values(row)) cell.w = showCell(cell, reader);
    if (sheet) repeatMerged(sheet, names.length, sheets);
    return toRows(sheet, sheets);
  };
  // Lists that others look up lie on hidden sheets.
  const shown = SheetNames.filter((_, index) => !Workbook?.Sheets?.[index]?.Hidden);
  let first: string[][] | undefined;
  for (const name of shown.length ? shown : SheetNames.slice(0, 1)) {
    const rows = readRows(Sheets[name]);
    if (findHead(rows, names).wrong < 0) return rows;
    first ??= rows;
  }
  return first ?? [];
}

/** Without the blanks around it, which nobody sees: programs fill their columns with them. Fonts have no tabs. */
const trimCell = (text = ''): string =>
  text
    .trim()
    .replaceAll(/[^\S\n]+$/gm, '')
    .replaceAll('\t', ' ');

/** The rows below the heads. Lists have notes beside them, and repeat their heads on each page: these are no rows. */
export function findBody(rows: readonly string[][], names: readonly string[]): string[][] {
  const { head, wrong } = findHead(rows, names);
  if (wrong >= 0) throw new MisnamedColumn(wrong + 1, names[wrong]);
  const isHead = (row: readonly string[]) =>
    names.length > 1 && names.every((name, index) => plainName(name) === plainName(row[index]));
  const body = rows
    .slice(head + 1)
    .map(row => names.map((_, index) => trimCell(row[index])))
    .filter(row => row.some(Boolean) && !isHead(row));
  if (!body.length) throw new Error('body content error');
  return body;
}
