import { logger } from '@/platform/logger';
import { openSharedDatabase, type IndexedDBWrapper } from '@/platform/shared-database';
import type { Content } from './contents';

const STORE = 'files';
const WEEK = 7 * 24 * 60 * 60 * 1000;

export interface CachedFile {
  file: Content;
  /** The variable's name and the time. */
  name: string;
  uid: string;
  timestamp: number;
}

/** The files of one cell, each under its own id. */
export type CellFileRecord = { id: string; createdAt: number } & Record<string, CachedFile | string | number>;

/**
 * The files of batch tables, by cell, on the disk: a cell finds its content again from any earlier state of its table.
 * Tables hold their contents, too, so what is deleted here is never lost.
 */
class FileManager {
  #opened?: Promise<IndexedDBWrapper>;

  #database(): Promise<IndexedDBWrapper> {
    this.#opened ??= openSharedDatabase('tableFileDB', { version: 1, stores: { [STORE]: { keyPath: 'id' } } });
    this.#opened.catch(() => (this.#opened = undefined));
    return this.#opened;
  }

  /** What comes at once is written at once: a table may bring hundreds of photos. */
  addFile(file: CachedFile, cellId: string): Promise<void> {
    this.#added.push({ file, cellId });
    this.#adding ??= Promise.resolve().then(() => {
      this.#adding = undefined;
      return this.#addFiles(this.#added.splice(0));
    });
    return this.#adding;
  }
  readonly #added: { file: CachedFile; cellId: string }[] = [];
  #adding?: Promise<void>;

  async #addFiles(added: readonly { file: CachedFile; cellId: string }[]): Promise<void> {
    const database = await this.#database();
    const ids = [...new Set(added.map(({ cellId }) => cellId))];
    const known = await database.getMultipleData<CellFileRecord>(STORE, ids);
    const records = new Map(ids.map((id, i) => [id, { ...(known[i] ?? { id, createdAt: Date.now() }) }]));
    for (const { file, cellId } of added) Object.assign(records.get(cellId)!, { [file.uid]: file });
    await database.updateData(STORE, ...records.values());
  }

  async getFile(cellId: string): Promise<CellFileRecord | undefined> {
    return (await this.#database()).getData<CellFileRecord>(STORE, cellId);
  }

  async getAllFiles(): Promise<CellFileRecord[]> {
    return (await this.#database()).getAllData<CellFileRecord>(STORE);
  }

  async removeFile(cellId: string, uid: string): Promise<void> {
    const record = await this.getFile(cellId);
    if (!record) return;
    delete record[uid];
    await (await this.#database()).updateData(STORE, record);
  }

  async removeFileItems(cellIds: string[]): Promise<void> {
    if (cellIds.length) await (await this.#database()).deleteData(STORE, ...cellIds);
  }

  async removeAllFiles(): Promise<void> {
    await (await this.#database()).clear(STORE);
  }

  /** Those that were first added so many milliseconds ago. */
  async removeExpiredFiles(maxAgeMs: number): Promise<void> {
    const latest = Date.now() - maxAgeMs;
    const records = await this.getAllFiles();
    await this.removeFileItems(records.filter(({ createdAt }) => createdAt && createdAt <= latest).map(({ id }) => id));
  }
}

export const fileManagerInstance = new FileManager();

/** For work that nobody waits for: what the cache can't do costs nothing but time later. */
export const inBackground = (work: Promise<unknown>): void =>
  void work.catch((error: unknown) => logger.warn('=> batch files', error));

/** Files of the last week stay, those of other projects, too. */
export function keepCellFilesFresh(): void {
  const removeOld = () => inBackground(fileManagerInstance.removeExpiredFiles(WEEK));
  removeOld();
  window.addEventListener('beforeunload', removeOld);
}
