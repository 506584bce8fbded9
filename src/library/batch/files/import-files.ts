import { gmtBatchTemplateManualEdit } from '@/platform/analytics/editor-events';
import { openFileDialog } from '@/platform/files/open-file-dialog';
import { fileHelper, makeFilePath } from '@/platform/bridge';
import type { BatchVariable } from '../data/table';
import { varSourceType } from '../names';
import { endingOf } from './file-names';
import { importTable, type ImportedTable } from './import-table';
import { openArchive, openFolder, type FileCollection } from './packed-files';
import { ENDINGS, readContent, type MeasuredContent } from './read-content';

const ARCHIVES = ['zip', 'rar', '7z'];
const MOST_ROWS = 10;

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

async function openCollection(path: string): Promise<FileCollection> {
  const folder = await openFolder(path);
  if (folder) return folder;
  if (!ARCHIVES.includes(endingOf(path))) throw new Error('Please select a zip file');
  return openArchive(path);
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
      return await importTable(collection, options.variables, options.maxRow ?? MOST_ROWS);
    } finally {
      collection.close();
    }
  });
}
