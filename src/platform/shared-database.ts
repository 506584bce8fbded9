import { PendingRequests } from '@/protocol/correlation';
import { SHELL_ORIGIN } from '@/protocol/shell-page';
import {
  DATABASE_LOST,
  DATABASE_PORT,
  type DatabaseAnswer,
  type DatabaseKey,
  type DatabaseOperation,
  type DatabaseRequest,
  type DatabaseSchema,
  type RecordQuery,
} from '@/protocol/shell-database';

export type * from '@/protocol/shell-database';

const requests = new PendingRequests<unknown[]>();
let port: MessagePort | undefined;

const hearLoss = ({ data, origin }: MessageEvent) => {
  if (data !== DATABASE_LOST || origin !== SHELL_ORIGIN) return;
  port = undefined;
  requests.rejectAll(new Error('The databases can’t be reached.'));
};

/** A new way to the databases, which can also be given to a worker of the page. */
export function openDatabasePort(): MessagePort {
  const channel = new MessageChannel();
  window.top?.postMessage(DATABASE_PORT, SHELL_ORIGIN, [channel.port2]);
  return channel.port1;
}

/** A worker can't open one itself. */
export function takeDatabasePort(given: MessagePort): void {
  port = given;
  given.onmessage = ({ data }: MessageEvent<DatabaseAnswer>) => {
    if ('error' in data) requests.reject(data.id, Object.assign(new Error(data.error.message), data.error));
    else requests.resolve(data.id, data.results);
  };
}

/** A database that all views share. Every operation that resolves is on the disk. */
export class IndexedDBWrapper {
  constructor(
    readonly name: string,
    private readonly schema: DatabaseSchema,
  ) {}

  /** Several operations as one: all of them happen, or none. Gives their results in order. */
  async run(operations: DatabaseOperation[]): Promise<unknown[]> {
    if (!port) {
      window.addEventListener('message', hearLoss);
      takeDatabasePort(openDatabasePort());
    }
    const { id, reply } = requests.add();
    const request: DatabaseRequest = { id, name: this.name, schema: this.schema, operations };
    try {
      port!.postMessage(request);
    } catch (error) {
      requests.reject(id, error);
    }
    return reply;
  }

  getData<T>(store: string, key: DatabaseKey): Promise<T | undefined> {
    return this.one<T | undefined>({ do: 'get', store, key });
  }

  /** In the order of the keys, with nothing for a missing one. */
  getMultipleData<T>(store: string, keys: DatabaseKey[]): Promise<(T | undefined)[]> {
    return this.run(keys.map(key => ({ do: 'get', store, key }))) as Promise<(T | undefined)[]>;
  }

  getAllData<T>(store: string, query?: RecordQuery): Promise<T[]> {
    return this.one<T[]>({ do: 'getAll', store, query });
  }

  keys(store: string, query?: RecordQuery): Promise<DatabaseKey[]> {
    return this.one<DatabaseKey[]>({ do: 'keys', store, query });
  }

  count(store: string, query?: RecordQuery): Promise<number> {
    return this.one<number>({ do: 'count', store, query });
  }

  /** Fails when the key exists. */
  async addData(store: string, ...records: unknown[]): Promise<void> {
    await this.run(records.map(record => ({ do: 'add', store, record })));
  }

  /** Inserts or replaces; several records in one transaction. */
  async updateData(store: string, ...records: unknown[]): Promise<void> {
    await this.run(records.map(record => ({ do: 'put', store, record })));
  }

  async deleteData(store: string, ...keys: DatabaseKey[]): Promise<void> {
    await this.run(keys.map(key => ({ do: 'delete', store, key })));
  }

  async clear(store: string): Promise<void> {
    await this.run([{ do: 'clear', store }]);
  }

  private async one<T>(operation: DatabaseOperation): Promise<T> {
    const [result] = await this.run([operation]);
    return result as T;
  }
}

/** Opens the database, and creates or upgrades it by its schema. */
export const openSharedDatabase = async (name: string, schema: DatabaseSchema): Promise<IndexedDBWrapper> => {
  const database = new IndexedDBWrapper(name, schema);
  await database.run([]);
  return database;
};
