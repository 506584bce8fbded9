import { fileHelper } from '@/platform/bridge';
import { basename, extname } from '@/platform/files/file-names';
import { readFileToJson, type FileSource } from '@/platform/files/read-file';
import { saveFile, type SavedContent } from '@/platform/files/save-file';
import { noteDocument, opened } from './opened-document';
import { KVX_DEFAULT_NAME, type ProjectDocument } from './project-document';

const FILTERS = [{ name: 'KVX Project', extensions: ['kvx'] }];
/** Longest name that all file systems take, with room for the extension. */
const LONGEST_NAME = 200;

/** Null when a name can't be that of a file on every system. */
export function toFileName(name: string): string | null {
  const trimmed = name.trim().replace(/\.+$/, '');
  if (!trimmed || trimmed.length > LONGEST_NAME) return null;
  return /[\\/:*?"<>|\p{Cc}]/u.test(trimmed) ? null : trimmed;
}

export async function readFile(file: FileSource): Promise<ProjectDocument> {
  const document = await readFileToJson<ProjectDocument>(file);
  if (!document || typeof document !== 'object' || Array.isArray(document)) throw new Error('No project document.');
  noteDocument(document);
  return document;
}

/** Gives the written path, "CANCEL" for a closed dialog, and nothing in a plain browser. */
export async function saveStringContent({
  content = '',
  contentFile,
  projectData,
  path,
  saveAs = false,
  keepsNewer = false,
}: {
  content?: SavedContent;
  /** Holds the content in its place; it is removed afterwards. */
  contentFile?: string;
  projectData: ProjectDocument;
  path: string;
  saveAs?: boolean;
  keepsNewer?: boolean;
}): Promise<string | undefined> {
  try {
    const target = path || KVX_DEFAULT_NAME;
    const save = { defaultPath: target, filters: FILTERS };
    const written = contentFile
      ? await fileHelper.saveLargeFile(contentFile, target, false, { saveAs, save, keepsNewer })
      : await saveFile(target, content, saveAs, { filters: FILTERS }, keepsNewer);
    // A plain browser page only offers a download: nobody knows whether the user keeps it.
    if (written === undefined) return undefined;
    noteDocument(projectData);
    opened.hasSaved = true;
    return written;
  } catch (error) {
    if (isCancel(error)) return 'CANCEL';
    throw error;
  } finally {
    if (contentFile) void fileHelper.removeFile(contentFile);
  }
}

/** Fails when the name can't be used or another file has it. */
export async function renameFile(path: string, name: string): Promise<string> {
  const fileName = toFileName(name);
  if (!fileName) throw new Error(`"${name}" can't be the name of a file.`);
  if (!fileHelper || !path) return `${fileName}.kvx`;
  const folder = path.slice(0, path.length - basename(path).length);
  if (!folder) return `${fileName}${extname(path) || '.kvx'}`;
  return fileHelper.rename(path, fileName);
}

const isCancel = (error: unknown) =>
  error === 'CANCEL' || (error instanceof Error && (error.message === 'CANCEL' || error.name === 'CancelOpenFile'));
