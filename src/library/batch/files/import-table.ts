import { logger } from '@/platform/logger';
import { languageTag } from '@/protocol/languages';
import { localization } from '@/texts';
import { WorkerTasks } from '@/workers';
import { createCell, hasFile, withContent, type BatchCell, type BatchTable, type BatchVariable } from '../data/table';
import { ETableRowOrigin } from '../names';
import { endingOf, fileNameOf, findFile, plainName } from './file-names';
import { readOwn } from './own-mark';
import type { CollectedFile, FileCollection } from './packed-files';
import { ENDINGS, HOLDS_PICTURE, readContent, type MeasuredContent } from './read-content';
import { findBody, MisnamedColumn, type SheetRequest } from './read-sheet';

const TABLES = ['xlsx', 'xls', 'csv'];
const CONTENTS = Object.values(ENDINGS).flat();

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

/** Finds the file that a cell names, by its text and the place of its column. */
function createFileFinder(
  files: readonly CollectedFile[],
  variables: readonly BatchVariable[],
  body: readonly string[][],
) {
  const namedIn = variables.map((_, column) => new Set(body.map(row => plainName(row[column]))));
  return (text: string, column: number): CollectedFile | undefined => {
    const { type } = variables[column];
    return hasFile(type) ? findFile(files, text, ENDINGS[type], namedIn[column]) : undefined;
  };
}

/** Rows in the order of the first table in the collection, with the files that they name. */
export async function importTable(
  collection: FileCollection,
  variables: readonly BatchVariable[],
  maxRow: number,
): Promise<ImportedTable> {
  const { files } = collection;
  if (!variables.length) return { table: new Map(), omitted: 0, missing: 0 };
  const names = variables.map(({ name }) => name);
  const body = await readRows(collection, names);
  const rows = body.slice(0, maxRow);

  const needsFiles = rows.some(row => row.some((text, column) => text.trim() && hasFile(variables[column].type)));
  const hasFiles = files.some(file => CONTENTS.includes(endingOf(nameOf(file))));
  if (needsFiles && !hasFiles) throw new Error('Can’t find the file');
  const findNamed = createFileFinder(files, variables, body);
  const named = rows.flatMap(row => row.flatMap((text, column) => findNamed(text, column) ?? []));
  const contents = await readFiles(collection, named);

  let missing = 0;
  const fill = async (text: string, column: number): Promise<BatchCell> => {
    const variable = variables[column];
    const cell = createCell(variable);
    if (!hasFile(variable.type)) return { ...cell, value: text };
    const file = findNamed(text, column);
    const read = file && contents.get(file);
    if (!read) {
      if (text.trim()) missing++;
      return cell;
    }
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
