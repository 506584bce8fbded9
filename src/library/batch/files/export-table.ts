import type { CellObject as Cell } from 'write-excel-file/browser';
import { fileHelper } from '@/platform/bridge';
import { toPlainName } from '@/protocol/paths';
import { isDrawing, type Content } from '../data/contents';
import { findContent } from '../data/resolve-table';
import { hasFile, shownCells, type BatchCell, type BatchTable, type BatchVariable } from '../data/table';
import { plainName } from './file-names';
import { markAsOwn } from './own-mark';

const EXPORT_FILE_NAME = 'Qarro batch design – data upload template';

const INSTRUCTIONS_HEIGHT = 150;
const ROW_HEIGHT = 28;
const COLUMN_WIDTH = 30;
const LINE = '#D9D9DE';
const HEAD_FILL = '#EDFAF0';
const STRIPE_FILL = '#F7F9FB';
const LAST_COLUMN = 26;
/** Below the instructions: so many rows are prepared for who fills it in. */
const LAST_ROW = 299;

/** Names of variables are the users' own: as a file's name, one must not lead anywhere else. */
const toFileName = (name: string) => toPlainName(name).replace(/^\.+/, '_') || '_';

/** The rows as texts, and the files that they name. The same content is one file. */
export async function collectRows(variables: readonly BatchVariable[], table: BatchTable) {
  /** `ownOf`: the variable whose element shows it by itself. */
  const files = new Map<Content, { name: string; ownOf?: string }>();
  const known = new Set(variables.map(({ id }) => id));
  const taken = new Set<string>();
  /** A cell names its file without the ending, and capitals don't count. */
  const freeName = (name: string): string => {
    const isTaken = taken.has(plainName(name));
    if (!isTaken) taken.add(plainName(name));
    return isTaken ? freeName(`${name}_`) : name;
  };
  const write = async (cell: BatchCell, row: number): Promise<string> => {
    if (!cell.value || !hasFile(cell.type)) return cell.value;
    const content = await findContent(cell);
    if (!content) return '';
    const ending = isDrawing(content) ? 'svg' : content.type.slice('image/'.length);
    if (!files.has(content))
      files.set(content, {
        name: `${freeName(`${toFileName(cell.name)}_${row}`)}.${ending}`,
        ...(cell.isOwn && { ownOf: cell.varID }),
      });
    const { name } = files.get(content)!;
    return name.slice(0, name.lastIndexOf('.'));
  };
  const rows: string[][] = [];
  for (const row of table.values()) {
    const cells = shownCells(row).filter(({ varID }) => known.has(varID));
    if (!rows.length) rows.push(cells.map(({ name }) => name));
    const number = rows.length;
    rows.push(await Promise.all(cells.map(cell => write(cell, number))));
  }
  return { rows, files };
}

async function writeWorkbook(instructions: string, rows: readonly string[][]): Promise<Uint8Array<ArrayBuffer>> {
  const { default: writeWorkbookFile } = await import('write-excel-file/browser');
  const top: Cell = {
    value: instructions,
    columnSpan: LAST_COLUMN,
    height: INSTRUCTIONS_HEIGHT,
    align: 'left',
    alignVertical: 'center',
    wrap: true,
  };
  const striped = { borderStyle: 'thin', borderColor: LINE } as const;
  const cellOf = (row: number, column: number): Cell => {
    const value = rows[row]?.[column] || undefined;
    const cell: Cell = { value, type: String, height: ROW_HEIGHT, align: 'left', alignVertical: 'center' };
    if (row % 2 || column >= LAST_COLUMN || row >= LAST_ROW) return cell;
    if (row) return { ...cell, ...striped, backgroundColor: STRIPE_FILL };
    return { ...cell, ...striped, backgroundColor: HEAD_FILL, fontSize: 14, fontWeight: 'bold' };
  };
  const count = Math.max(LAST_ROW, rows.length);
  const width = Math.max(LAST_COLUMN, ...rows.map(row => row.length));
  const cells = Array.from({ length: count }, (_, row) => Array.from({ length: width }, (_, at) => cellOf(row, at)));
  const file = writeWorkbookFile(
    [[top], ...cells],
    // A sheet's name has at most 31 characters.
    { sheet: EXPORT_FILE_NAME.slice(0, 31), columns: Array.from({ length: 100 }, () => ({ width: COLUMN_WIDTH })) },
    { fontFamily: 'Calibri', fontSize: 12 },
  );
  return new Uint8Array(await (await file.toBlob()).arrayBuffer());
}

/** Saves the table with its files as an archive that can be filled in elsewhere and imported again. */
export async function exportExcel(
  instructions: string,
  variables: readonly BatchVariable[],
  table: BatchTable,
): Promise<void> {
  const { rows, files } = await collectRows(variables, table);
  const folder = `temp/${crypto.randomUUID()}`;
  const archive = `${folder}.zip`;
  try {
    await fileHelper.exactWriteFile(`${folder}/${EXPORT_FILE_NAME}.xlsx`, await writeWorkbook(instructions, rows));
    for (const [content, { name, ownOf }] of files) {
      const file = ownOf ? await markAsOwn(content, ownOf) : content;
      await fileHelper.exactWriteFile(`${folder}/${name}`, new Uint8Array(await file.arrayBuffer()));
    }
    await fileHelper.zipDir(folder, archive);
    const filters = [{ name: 'zipFile', extensions: ['zip'] }];
    await fileHelper.saveLargeFile(archive, `${EXPORT_FILE_NAME}.zip`, false, {
      save: { defaultPath: `${EXPORT_FILE_NAME}.zip`, filters },
      saveAs: true,
    });
  } finally {
    fileHelper.removeProjectDirSync('temp', folder.slice('temp/'.length));
    await fileHelper.removeFile(archive).catch(() => {});
  }
}
