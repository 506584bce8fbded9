import { logger } from '@/platform/logger';
import { IndexedDBWrapper, type DatabaseKey } from '@/platform/shared-database';
import { DB_NAME, DB_SCHEMA, DB_TABLES, DB_VERSION, DBTableFields } from './database-names';

export type Row = Record<string, any>;

const TAG = '=> cloud-storage';
export const logStorage = (level: 'info' | 'warn' | 'error', message: string, data?: unknown, code = -1): void =>
  logger[level](TAG, { code, message, data });

const keyPathOf = (table: DBTableFields): string =>
  DB_TABLES.find(({ storeName }) => storeName === table)!.options.keyPath;

/** The copies of all open projects, in the database that the views share. */
export class CloudStorageDBManager {
  readonly dbInstance: IndexedDBWrapper;
  isConnected = false;
  readonly dbVersion = DB_VERSION;
  /** Every operation waits for the opening. */
  readonly #opening: Promise<unknown>;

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

  async getData(table: DBTableFields, keys: DatabaseKey[]): Promise<(Row | undefined)[]> {
    await this.#opening;
    return keys.length ? this.dbInstance.getMultipleData<Row>(table, keys) : [];
  }

  /** Rows that exist already stay as they are. */
  async addData(table: DBTableFields, rows: Row[]): Promise<void> {
    const keyPath = keyPathOf(table);
    const stored = await this.getData(
      table,
      rows.map(row => row[keyPath] as DatabaseKey),
    );
    const missing = rows.filter((_row, i) => !stored[i]);
    if (missing.length) await this.dbInstance.addData(table, ...missing);
  }

  async updateData(table: DBTableFields, rows: Row[]): Promise<void> {
    await this.#opening;
    if (rows.length) await this.dbInstance.updateData(table, ...rows);
  }

  async deleteData(table: DBTableFields, keys: DatabaseKey[]): Promise<void> {
    await this.#opening;
    if (keys.length) await this.dbInstance.deleteData(table, ...keys);
  }
}
