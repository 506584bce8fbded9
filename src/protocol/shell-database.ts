/** Between pages and the one worker that owns the indexed databases of all views. */

export interface IndexSchema {
  keyPath: string | string[];
  unique?: boolean;
  multiEntry?: boolean;
}

export interface StoreSchema {
  /** Without one, each record is put under a key of its own. */
  keyPath?: string | string[];
  autoIncrement?: boolean;
  indexes?: Record<string, IndexSchema>;
}

export interface DatabaseSchema {
  version: number;
  stores: Record<string, StoreSchema>;
  /** A new version keeps the records of stores that exist already, unless they are only copies. */
  discardOnUpgrade?: boolean;
}

export type DatabaseKey = string | number | Date | ArrayBuffer | DatabaseKey[];

export interface RecordQuery {
  /** Ask by this index instead of the store's own keys. */
  index?: string;
  /** One key, or the two ends of a range, both included. */
  key?: DatabaseKey;
  from?: DatabaseKey;
  to?: DatabaseKey;
  limit?: number;
}

/** Steps of one transaction: all of them happen, or none. */
export type DatabaseOperation =
  | { do: 'get'; store: string; key: DatabaseKey }
  | { do: 'getAll' | 'count' | 'keys'; store: string; query?: RecordQuery }
  | { do: 'add' | 'put'; store: string; record: unknown; key?: DatabaseKey }
  | { do: 'delete'; store: string; key: DatabaseKey }
  | { do: 'clear'; store: string };

export interface DatabaseRequest {
  id: string;
  name: string;
  schema: DatabaseSchema;
  operations: DatabaseOperation[];
}

/** Of an error, a message between pages keeps no name of its own. */
export type DatabaseAnswer =
  { id: string; results: unknown[] } | { id: string; error: Pick<Error, 'message' | 'name'> };

/** A page posts this to the shell page, with the port over which it wants to be served. */
export const DATABASE_PORT = 'loomwork:database';

/** The shell page answers with this when what waits at a port will never be served. */
export const DATABASE_LOST = 'loomwork:database-lost';
