import { logger } from '@/platform/logger';
import { IndexedDBWrapper } from '@/platform/shared-database';
import { noteCopyTry } from './copy-health';
import { DB_NAME, DB_SCHEMA, DB_TABLES, DB_VERSION, DBTableFields } from './database-names';

export type Row = Record<string, any>;

/** Another try follows a failed one this soon, in milliseconds, and takes at most a sixth of the time. */
const NEXT_TRY = 3000;
const REST = 5;

/** What no disk would take: the records themselves can't be stored. */
const UNSTORABLE = new Set(['DataCloneError', 'DataError', 'TypeError']);

const TAG = '=> cloud-storage';
export const logStorage = (level: 'info' | 'warn' | 'error', message: string, data?: unknown, code = -1): void =>
  logger[level](TAG, { code, message, data });

const keyPathOf = (table: DBTableFields): string =>
  DB_TABLES.find(({ storeName }) => storeName === table)!.options.keyPath;

/** A row as this page has it; nothing for one that is to be deleted. */
interface OwnRow {
  row: Row | undefined;
  isWritten: boolean;
}

/**
 * The copies of all open projects, in the database that the views share. A full disk neither takes nor shows anything:
 * what this page writes waits here for the next try, and is read from here.
 */
export class CloudStorageDBManager {
  readonly dbInstance: IndexedDBWrapper;
  isConnected = false;
  readonly dbVersion = DB_VERSION;
  /** Every operation waits for the opening. */
  readonly #opening: Promise<unknown>;
  readonly #own = new Map(DB_TABLES.map(({ storeName }) => [storeName as DBTableFields, new Map<string, OwnRow>()]));
  #nextTry: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    this.dbInstance = new IndexedDBWrapper(DB_NAME, DB_SCHEMA);
    this.#opening = this.init();
  }

  async init(): Promise<void> {
    try {
      await this.dbInstance.run([]);
      this.isConnected = true;
      logStorage('info', `IndexedDB database operation class initialized, current database version: ${DB_VERSION}`);
    } catch (error) {
      const method = 'CloudStorageDBManager-init';
      logStorage('error', 'Failed to initialize database and table structure information', { error, method });
    }
  }

  /** Whether the disk has all rows. */
  get isWritten(): boolean {
    return this.#waiting().length === 0;
  }

  #waiting() {
    return [...this.#own].flatMap(([table, rows]) =>
      [...rows].flatMap(([key, own]) => (own.isWritten ? [] : { table, key, own })),
    );
  }

  async getData(table: DBTableFields, keys: string[]): Promise<(Row | undefined)[]> {
    await this.#opening;
    const own = this.#own.get(table)!;
    const others = keys.filter(key => !own.has(key));
    const stored = others.length ? await this.dbInstance.getMultipleData<Row>(table, others) : [];
    // As from the disk, each reader gets rows of its own.
    return keys.map(key => (own.has(key) ? structuredClone(own.get(key)!.row) : stored[others.indexOf(key)]));
  }

  /** Rows that exist already stay as they are. */
  async addData(table: DBTableFields, rows: Row[]): Promise<void> {
    const keys = rows.map(row => row[keyPathOf(table)] as string);
    const stored = await this.getData(table, keys).catch(() => []);
    await this.updateData(
      table,
      rows.filter((_row, i) => !stored[i]),
    );
  }

  /** Rejects while the disk doesn't have the rows. */
  async updateData(table: DBTableFields, rows: Row[]): Promise<void> {
    const keyPath = keyPathOf(table);
    await this.#change(
      table,
      rows.map(row => [row[keyPath] as string, row]),
    );
  }

  async deleteData(table: DBTableFields, keys: string[]): Promise<void> {
    await this.#change(
      table,
      keys.map(key => [key, undefined]),
    );
  }

  async #change(table: DBTableFields, changes: [string, Row | undefined][]): Promise<void> {
    await this.#opening;
    if (!changes.length) return;
    const own = this.#own.get(table)!;
    const mine = changes.map(([key, row]) => [key, { row, isWritten: false }] as const);
    for (const [key, entry] of mine) own.set(key, entry);
    try {
      await this.#write();
    } catch (error) {
      if (UNSTORABLE.has((error as Error).name))
        for (const [key, entry] of mine) if (own.get(key) === entry) own.delete(key);
      throw error;
    }
  }

  /** All that waits, as one: the copy on the disk is never half of a change. */
  async #write(): Promise<void> {
    const waiting = this.#waiting();
    const operations = waiting.map(({ table: store, key, own: { row: record } }) =>
      record ? { do: 'put' as const, store, record } : { do: 'delete' as const, store, key },
    );
    const start = performance.now();
    try {
      await this.dbInstance.run(operations);
      for (const { table, key, own } of waiting) {
        own.isWritten = true;
        // Canvases are large, and written without being read.
        const isNeeded = own.row && table !== DBTableFields.CanvasTable;
        if (!isNeeded && this.#own.get(table)!.get(key) === own) this.#own.get(table)!.delete(key);
      }
      noteCopyTry('database');
    } catch (error) {
      if (!UNSTORABLE.has((error as Error).name)) noteCopyTry('database', error);
      throw error;
    } finally {
      clearTimeout(this.#nextTry);
      const rest = Math.max(NEXT_TRY, (performance.now() - start) * REST);
      if (!this.isWritten) this.#nextTry = setTimeout(() => void this.#write().catch(() => {}), rest);
    }
  }
}
