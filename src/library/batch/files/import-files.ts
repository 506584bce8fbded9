import { dxfLoader } from '@/io/import/dxf-file';
import { readSvgText } from '@/io/import/svg-file';
import { gmtBatchTemplateManualEdit } from '@/platform/analytics/editor-events';
import { openFileDialog } from '@/platform/files/open-file-dialog';
import { fileHelper, makeFilePath } from '@/platform/bridge';
import { logger } from '@/platform/logger';
import { languageTag } from '@/protocol/languages';
import { localization } from '@/texts';
import { WorkerTasks } from '@/workers';
import { measureContent, toContent, type Content, type Size } from '../data/contents';
import { createCell, hasFile, withContent, type BatchCell, type BatchTable, type BatchVariable } from '../data/table';
import { ETableRowOrigin, varSourceType } from '../names';
import { endingOf, findFile, fileNameOf, plainName } from './file-names';
import { readOwn } from './own-mark';
import { openArchive, openFolder, type CollectedFile, type FileCollection } from './packed-files';
import { findBody, MisnamedColumn, type SheetRequest } from './read-sheet';

const ARCHIVES = ['zip', 'rar', '7z'];
const TABLES = ['xlsx', 'xls', 'csv'];
/** Those in front are taken first. */
const ENDINGS: Record<string, readonly string[]> = {
  [varSourceType.BITMAP]: ['jpg', 'jpeg', 'png', 'bmp', 'webp'],
  [varSourceType.VECTOR]: ['svg', 'dxf'],
};
const HOLDS_PICTURE = 'svg with img';

/** A dialog is open, or its file is being read. */
let isOpen = false;

async function alone<Result>(task: () => Promise<Result>): Promise<Result | undefined> {
  if (isOpen) return undefined;
  isOpen = true;
  try {
    return await task();
  } finally {
    isOpen = false;
  }
}

export interface MeasuredContent {
  content: Content;
  size: Size;
}

/** A picture, or a drawing that is cleaned of all that it doesn't need. Fails when it can't be shown. */
export async function readContent(file: Blob, ending: string): Promise<MeasuredContent> {
  if (ENDINGS[varSourceType.BITMAP].includes(ending)) {
    const content = file.slice(0, file.size, `image/${ending === 'jpg' ? 'jpeg' : ending}`);
    return { content, size: await measureContent(content) };
  }
  const resource = await (ending === 'dxf' ? dxfLoader(file) : readSvgText(await file.text()));
  if (!resource) throw new Error('The drawing can’t be read.');
  const text = new XMLSerializer().serializeToString(resource.source);
  if (resource.source.querySelector('image')) throw new Error(HOLDS_PICTURE);
  return { content: toContent(text)!, size: { width: resource.contentWidth, height: resource.contentHeight } };
}

/** A file for one cell, chosen by the user; nothing while another dialog is open. */
export function chooseFile(isBitmap = true, onChosen?: () => void): Promise<MeasuredContent | undefined> {
  return alone(async () => {
    try {
      const chosen = await openFileDialog([...ENDINGS[isBitmap ? varSourceType.BITMAP : varSourceType.VECTOR]]);
      onChosen?.();
      const file = typeof chosen === 'string' ? await (await fetch(makeFilePath(chosen))).blob() : chosen;
      const read = await readContent(file, endingOf(typeof chosen === 'string' ? chosen : chosen.name));
      gmtBatchTemplateManualEdit({ result: 'success' });
      return read;
    } catch (error) {
      gmtBatchTemplateManualEdit({ result: 'fail' });
      throw error;
    }
  });
}

// ---- a whole table

export interface ImportOptions {
  variables: readonly BatchVariable[];
  maxRow?: number;
  /** The user chooses a folder: no system's dialog takes both. */
  isDir?: boolean;
  /** The user has chosen; from now on there is something to wait for. */
  loadingCb?: () => void;
}

export interface ImportedTable {
  table: BatchTable;
  /** Rows that were more than the table may have. */
  omitted: number;
  /** Cells whose file isn't there or can't be shown. */
  missing: number;
}

/** Who reads the application in English may well have programs in another language. */
function userLocale(): string {
  const own = languageTag(localization.local);
  const system = navigator.language || own;
  return own.startsWith('en') || system.startsWith(own) ? system : own;
}

const nameOf = ({ names }: CollectedFile) => fileNameOf(names[0] ?? '');

async function openCollection(path: string): Promise<FileCollection> {
  const folder = await openFolder(path);
  if (folder) return folder;
  if (!ARCHIVES.includes(endingOf(path))) throw new Error('Please select a zip file');
  return openArchive(path);
}

interface ReadFile extends MeasuredContent {
  file: Blob;
}

/** Each file is read once, however many cells name it. */
async function readFiles(
  collection: FileCollection,
  wanted: readonly CollectedFile[],
): Promise<Map<CollectedFile, ReadFile>> {
  const contents = new Map<CollectedFile, ReadFile>();
  const files = [...new Set(wanted)];
  const blobs = await collection.read(files);
  let lastError: unknown;
  for (const [index, file] of files.entries())
    try {
      contents.set(file, { ...(await readContent(blobs[index], endingOf(nameOf(file)))), file: blobs[index] });
    } catch (error) {
      logger.warn('=> batch import: file', nameOf(file), error);
      lastError = error;
    }
  const isOnlyPictures = files.length > 0 && !contents.size && (lastError as Error).message === HOLDS_PICTURE;
  if (isOnlyPictures) throw lastError;
  return contents;
}

const columnOf = (error: unknown) => (error instanceof MisnamedColumn ? error.column : 0);

async function readSheet(file: Blob, request: Omit<SheetRequest, 'bytes'>): Promise<string[][]> {
  const worker = new WorkerTasks(() => new Worker(new URL('./sheet-worker.ts', import.meta.url), { type: 'module' }));
  try {
    const bytes = new Uint8Array(await file.arrayBuffer());
    return await worker.ask<string[][]>('readSheet', { bytes, ...request } satisfies SheetRequest, [bytes.buffer]);
  } finally {
    worker.end();
  }
}

/** More of them are no customer's folder. */
const MOST_TABLES = 20;

/** The rows of the first table that has the heads: price lists and the like may lie beside it. */
async function readRows(collection: FileCollection, names: readonly string[]): Promise<string[][]> {
  const tables = collection.files.filter(file => TABLES.includes(endingOf(nameOf(file))));
  if (!tables.length) throw new Error('No xlsx file found');
  let failure: unknown;
  for (const table of tables.slice(0, MOST_TABLES))
    try {
      const [content] = await collection.read([table]);
      const ending = endingOf(nameOf(table));
      return findBody(await readSheet(content, { ending, names, locale: userLocale() }), names);
    } catch (error) {
      // The one that has the most heads is the one that was meant.
      if (!failure || columnOf(error) > columnOf(failure)) failure = error;
    }
  throw failure;
}

async function readTable(
  collection: FileCollection,
  { variables, maxRow = 10 }: ImportOptions,
): Promise<ImportedTable> {
  const { files } = collection;
  if (!variables.length) return { table: new Map(), omitted: 0, missing: 0 };
  const body = await readRows(
    collection,
    variables.map(({ name }) => name),
  );
  const rows = body.slice(0, maxRow);

  const namedIn = variables.map((_, i) => new Set(body.map(row => plainName(row[i]))));
  const fileOf = (text: string, i: number) =>
    hasFile(variables[i].type) ? findFile(files, text, ENDINGS[variables[i].type], namedIn[i]) : undefined;
  const named = rows.flatMap(row => row.flatMap((text, i) => fileOf(text, i) ?? []));
  const needsFiles = rows.some(row => row.some((text, i) => text.trim() && hasFile(variables[i].type)));
  if (
    needsFiles &&
    !files.some(file =>
      Object.values(ENDINGS)
        .flat()
        .includes(endingOf(nameOf(file))),
    )
  )
    throw new Error('Can’t find the file');
  const contents = await readFiles(collection, named);

  let missing = 0;
  const fill = async (text: string, i: number): Promise<BatchCell> => {
    const variable = variables[i];
    const cell = createCell(variable);
    if (!hasFile(variable.type)) return { ...cell, value: text };
    const file = fileOf(text, i);
    const read = file && contents.get(file);
    if (!read && text.trim()) missing++;
    if (!read) return cell;
    const own = await readOwn(read.file, variable.id, read.content.type);
    return withContent({ ...cell, isOwn: !!own }, own ?? read.content, read.size);
  };
  const table: BatchTable = new Map();
  for (const [order, row] of rows.entries()) {
    const data = await Promise.all(row.map(fill));
    table.set(crypto.randomUUID(), { order, data, origin: ETableRowOrigin.import });
  }
  return { table, omitted: body.length - rows.length, missing };
}

/** A table with its pictures and drawings, from a folder or an archive; nothing while another dialog is open. */
export function importLibFile(options: ImportOptions): Promise<ImportedTable | undefined> {
  return alone(async () => {
    const chosen = await (options.isDir
      ? fileHelper.openDialog({ properties: ['openDirectory'] })
      : openFileDialog(ARCHIVES));
    options.loadingCb?.();
    if (typeof chosen !== 'string') throw new Error('Please select a zip file');
    const collection = await openCollection(chosen);
    try {
      return await readTable(collection, options);
    } finally {
      collection.close();
    }
  });
}
