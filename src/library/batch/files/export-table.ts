import { fileHelper } from '@/platform/bridge';
import { v4 } from '@/platform/uuid';
import { isDrawing, type Content } from '../data/contents';
import { findContent } from '../data/resolve-table';
import { hasFile, shownCells, type BatchCell, type BatchTable, type BatchVariable } from '../data/table';
import { plainName } from './file-names';

const EXPORT_FILE_NAME = 'Qarro batch design – data upload template';

const INSTRUCTIONS_HEIGHT = 150;
const ROW_HEIGHT = 28;
const COLUMN_WIDTH = 30;
const LINE = 'FFD9D9DE';
const HEAD_FILL = 'FFEDFAF0';
const STRIPE_FILL = 'FFF7F9FB';
const LAST_COLUMN = 26;
const LAST_ROW = 300;

/** Names of variables are the users' own: as a file's name, one must not lead anywhere else. */
const toFileName = (name: string) => name.replaceAll(/[\\/:*?"<>|\p{Cc}]/gu, '_').replace(/^\.+/, '_') || '_';

/** The rows as texts, and the files that they name. The same content is one file. */
export async function collectRows(variables: readonly BatchVariable[], table: BatchTable) {
  const files = new Map<Content, string>();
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
    if (!files.has(content)) files.set(content, `${freeName(`${toFileName(cell.name)}_${row}`)}.${ending}`);
    const name = files.get(content)!;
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
  const { default: ExcelJS } = await import('exceljs');
  const book = new ExcelJS.Workbook();
  // A sheet's name has at most 31 characters.
  const sheet = book.addWorksheet(EXPORT_FILE_NAME.slice(0, 31));
  sheet.addRows([[instructions], ...rows]);
  sheet.mergeCells(1, 1, 1, LAST_COLUMN);
  const top = sheet.getCell('A1');
  top.alignment = { vertical: 'middle', horizontal: 'left', wrapText: true };
  top.font = { name: 'Calibri', size: 12 };
  sheet.getRow(1).height = INSTRUCTIONS_HEIGHT;
  for (let column = 1; column <= 100; column++) sheet.getColumn(column).width = COLUMN_WIDTH;
  const side = { style: 'thin', color: { argb: LINE } } as const;
  for (let number = 2; number <= LAST_ROW; number++) {
    const row = sheet.getRow(number);
    row.height = ROW_HEIGHT;
    row.alignment = { vertical: 'middle', horizontal: 'left' };
    if (number % 2) continue;
    const fgColor = { argb: number === 2 ? HEAD_FILL : STRIPE_FILL };
    for (let column = 1; column <= LAST_COLUMN; column++) {
      const cell = row.getCell(column);
      cell.fill = { type: 'pattern', pattern: 'solid', fgColor };
      cell.border = { top: side, left: side, bottom: side, right: side };
      if (number === 2) cell.font = { name: 'Calibri', size: 14, bold: true };
    }
  }
  return new Uint8Array((await book.xlsx.writeBuffer()) as ArrayBuffer);
}

/** Saves the table with its files as an archive that can be filled in elsewhere and imported again. */
export async function exportExcel(
  instructions: string,
  variables: readonly BatchVariable[],
  table: BatchTable,
): Promise<void> {
  const { rows, files } = await collectRows(variables, table);
  const folder = `temp/${v4()}`;
  const archive = `${folder}.zip`;
  try {
    await fileHelper.exactWriteFile(`${folder}/${EXPORT_FILE_NAME}.xlsx`, await writeWorkbook(instructions, rows));
    for (const [content, name] of files)
      await fileHelper.exactWriteFile(`${folder}/${name}`, new Uint8Array(await content.arrayBuffer()));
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
