import {
  basename,
  extname,
  fileHelper,
  fileToOpenFile,
  logger,
  openFileDialog,
  readFileToJson,
  saveFile,
  type FileSource,
  type OpenFile,
  type SavedContent,
} from '@/platform';
import { KVX_DEFAULT_NAME, type ProjectDocument, type WriteEntry } from './project-document';

const FILTERS = [{ name: 'KVX Project', extensions: ['kvx'] }];
/** Longest name that all file systems take, with room for the extension. */
const LONGEST_NAME = 200;

/** Null when a name can't be that of a file on every system. */
export function toFileName(name: string): string | null {
  const trimmed = name.trim().replace(/\.+$/, '');
  if (!trimmed || trimmed.length > LONGEST_NAME) return null;
  return /[\\/:*?"<>|\p{Cc}]/u.test(trimmed) ? null : trimmed;
}

/** What the view remembers of its one project, whichever class is asked. */
const memory: { latestJson?: ProjectDocument; created?: number; meta?: WriteEntry[]; hasSaved: boolean } = {
  hasSaved: false,
};

/** The project as a file: the last document, when the project began, who has written it. */
export class BaseProjectManager {
  static get hasSaved(): boolean {
    return memory.hasSaved;
  }
  static set hasSaved(hasSaved: boolean) {
    memory.hasSaved = hasSaved;
  }

  static get latestJson(): ProjectDocument | undefined {
    return memory.latestJson;
  }
  /** Until the view has saved, the history follows the document. */
  static set latestJson(document: ProjectDocument | undefined) {
    memory.latestJson = document;
    if (this.hasSaved) return;
    if (!document) {
      memory.meta = undefined;
      memory.created = undefined;
      return;
    }
    memory.created = document.created;
    const { version, modify, ua } = document;
    const written = { version, date: modify ?? Date.now(), ua: ua ?? navigator.userAgent };
    memory.meta = [...[document.meta ?? []].flat(), written];
  }

  static get created(): number {
    return memory.created ?? Date.now();
  }
  static set created(time: number | undefined) {
    memory.created = time;
  }
  static get meta(): WriteEntry[] | undefined {
    return memory.meta;
  }
  static set meta(entries: WriteEntry[] | undefined) {
    memory.meta = entries;
  }

  /** Gives the written path, "CANCEL" for a closed dialog, and nothing when the file could not be written. */
  static async saveStringContent({
    content = '',
    contentFile,
    projectData,
    path,
    saveAs = false,
  }: {
    content?: SavedContent;
    /** Holds the content in its place; it is removed afterwards. */
    contentFile?: string;
    projectData: ProjectDocument;
    path: string;
    saveAs?: boolean;
  }): Promise<string | undefined> {
    try {
      const target = path || KVX_DEFAULT_NAME;
      const save = { defaultPath: target, filters: FILTERS };
      const written = contentFile
        ? await fileHelper.saveLargeFile(contentFile, target, false, { saveAs, save })
        : await saveFile(target, content, saveAs, { filters: FILTERS });
      // A plain browser page only offers a download: nobody knows whether the user keeps it.
      if (written === undefined) return undefined;
      this.latestJson = projectData;
      this.hasSaved = true;
      return written;
    } catch (error) {
      if (isCancel(error)) return 'CANCEL';
      logger.error('=> saveFile error', error);
      return undefined;
    } finally {
      if (contentFile) void fileHelper.removeFile(contentFile);
    }
  }

  static async open(file?: File | string): Promise<OpenFile> {
    return fileToOpenFile(file ?? (await openFileDialog(['kvx'])));
  }

  static async parse(file: FileSource): Promise<ProjectDocument> {
    const document = await readFileToJson<ProjectDocument>(file);
    if (!document || typeof document !== 'object' || Array.isArray(document)) throw new Error('No project document.');
    this.latestJson = document;
    return document;
  }

  /** Fails when the name can't be used or another file has it. */
  static async rename(path: string, name: string): Promise<string> {
    const fileName = toFileName(name);
    if (!fileName) throw new Error(`"${name}" can't be the name of a file.`);
    if (!fileHelper || !path) return `${fileName}.kvx`;
    const folder = path.slice(0, path.length - basename(path).length);
    if (!folder) return `${fileName}${extname(path) || '.kvx'}`;
    return fileHelper.rename(path, fileName);
  }

  static mapToObject<Value>(map: Map<string, Value>): Record<string, Value> {
    return Object.fromEntries(map);
  }

  static reset(): void {
    this.latestJson = undefined;
  }
}

const isCancel = (error: unknown) =>
  error === 'CANCEL' || (error instanceof Error && (error.message === 'CANCEL' || error.name === 'CancelOpenFile'));
