import type { CellObject, WorkSheet } from '@e965/xlsx';
import { plainName } from './file-names';

/** Office programs of the west write tables as UTF-8, those of China in their own way. */
function decode(bytes: Uint8Array): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('gb18030').decode(bytes);
  }
}

/** Programs shorten what has more than eleven digits, such as bar codes and phone numbers. Here each digit counts. */
function showAllDigits(sheet: WorkSheet): void {
  for (const cell of ((sheet['!data'] ?? []) as CellObject[][]).flat())
    if (cell?.t === 'n' && (cell.z ?? 'General') === 'General' && /E/.test(cell.w ?? '')) cell.w = String(cell.v);
}

/** The first sheet as texts, as they are shown there. Rows without any text are left out. */
export async function readSheet(file: Blob, ending: string): Promise<string[][]> {
  const { read, utils } = await import('@e965/xlsx');
  const bytes = new Uint8Array(await file.arrayBuffer());
  const book =
    ending === 'csv'
      ? read(decode(bytes), { type: 'string', raw: true })
      : read(bytes, { type: 'array', dense: true, cellNF: true });
  const sheet = book.Sheets[book.SheetNames[0] ?? ''];
  if (!sheet) return [];
  showAllDigits(sheet);
  const rows = utils.sheet_to_json<unknown[]>(sheet, { header: 1, raw: false, defval: '', blankrows: false });
  return rows
    .map(row => Array.from(row, cell => String(cell ?? '')))
    .filter(row => row.some(cell => cell.trim() !== ''));
}

/** The rows below the heads, which must be the variables' names in their order. More columns may follow. */
export function findBody(rows: readonly string[][], names: readonly string[]): string[][] {
  const plain = names.map(plainName);
  const head = rows.findIndex(row => row.some(cell => plain.includes(plainName(cell))));
  if (head < 0 || plain.some((name, index) => plainName(rows[head]![index] ?? '') !== name))
    throw new Error('header content error');
  const body = rows.slice(head + 1).map(row => names.map((_, index) => row[index] ?? ''));
  if (!body.length) throw new Error('body content error');
  return body;
}
