import type { DatabaseOperation, DatabaseRequest, DatabaseSchema, RecordQuery } from '@/protocol/shell-database';

const open = new Map<string, Promise<IDBDatabase>>();

const settled = <T>(request: IDBRequest<T>) =>
  new Promise<T>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

const createStores = (database: IDBDatabase, { stores }: DatabaseSchema, transaction: IDBTransaction) => {
  for (const [name, { keyPath, autoIncrement, indexes = {} }] of Object.entries(stores)) {
    const store = database.objectStoreNames.contains(name)
      ? transaction.objectStore(name)
      : database.createObjectStore(name, { keyPath, autoIncrement });
    for (const [index, { keyPath: path, ...options }] of Object.entries(indexes))
      if (!store.indexNames.contains(index)) store.createIndex(index, path, options);
  }
};

const openVersion = (name: string, schema: DatabaseSchema, version?: number) => {
  const request = indexedDB.open(name, version);
  request.onupgradeneeded = ({ oldVersion }) => {
    const database = request.result;
    if (schema.discardOnUpgrade && oldVersion > 0 && oldVersion < schema.version)
      for (const store of Object.keys(schema.stores))
        if (database.objectStoreNames.contains(store)) database.deleteObjectStore(store);
    createStores(database, schema, request.transaction!);
  };
  return settled(request);
};

const lacks = (database: IDBDatabase, { stores }: DatabaseSchema) =>
  Object.keys(stores).some(store => !database.objectStoreNames.contains(store));

/** A newer program may have left a higher version, and another view may ask for other stores: both are served. */
const openDatabase = async (name: string, schema: DatabaseSchema): Promise<IDBDatabase> => {
  let database = await openVersion(name, schema, schema.version).catch(error => {
    if ((error as DOMException).name === 'VersionError') return openVersion(name, schema);
    throw error;
  });
  if (lacks(database, schema)) {
    const { version } = database;
    database.close();
    database = await openVersion(name, schema, version + 1);
  }
  database.onclose = () => open.delete(name);
  return database;
};

const getDatabase = async (name: string, schema: DatabaseSchema): Promise<IDBDatabase> => {
  const known = await open.get(name)?.catch(() => undefined);
  if (known && known.version >= schema.version && !lacks(known, schema)) return known;
  known?.close();
  const opening = openDatabase(name, schema);
  open.set(name, opening);
  opening.catch(() => open.delete(name));
  return opening;
};

const rangeOf = ({ key, from, to }: RecordQuery) => {
  if (key !== undefined) return IDBKeyRange.only(key);
  if (from !== undefined && to !== undefined) return IDBKeyRange.bound(from, to);
  if (from !== undefined) return IDBKeyRange.lowerBound(from);
  return to === undefined ? undefined : IDBKeyRange.upperBound(to);
};

const start = (transaction: IDBTransaction, operation: DatabaseOperation): IDBRequest => {
  const store = transaction.objectStore(operation.store);
  switch (operation.do) {
    case 'get':
      return store.get(operation.key);
    case 'add':
    case 'put':
      return store[operation.do](operation.record, operation.key);
    case 'delete':
      return store.delete(operation.key);
    case 'clear':
      return store.clear();
    default: {
      const { query = {} } = operation;
      const source = query.index ? store.index(query.index) : store;
      if (operation.do === 'count') return source.count(rangeOf(query));
      return operation.do === 'keys'
        ? source.getAllKeys(rangeOf(query), query.limit)
        : source.getAll(rangeOf(query), query.limit);
    }
  }
};

type HasRoom = () => Promise<boolean>;

const reads = ['get', 'getAll', 'count', 'keys'];

/** Of each database. One that takes in hundreds of photos doesn't keep the others waiting. */
const last = new Map<string, Promise<unknown>>();

const runNow = async ({ name, schema, operations }: DatabaseRequest, hasRoom: HasRoom): Promise<unknown[]> => {
  const mode = operations.every(operation => reads.includes(operation.do)) ? 'readonly' : 'readwrite';
  // A disk that is found full only while writing leaves half a record.
  if (mode === 'readwrite' && !(await hasRoom())) throw new DOMException('The disk is full.', 'QuotaExceededError');
  const database = await getDatabase(name, schema);
  if (operations.length === 0) return [];
  const stores = [...new Set(operations.map(({ store }) => store))];
  const transaction = database.transaction(stores, mode, { durability: 'strict' });
  const done = new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error ?? new Error('The transaction was given up.'));
  });
  let requests: IDBRequest[];
  try {
    requests = operations.map(operation => start(transaction, operation));
  } catch (error) {
    transaction.abort();
    done.catch(() => {});
    throw error;
  }
  await done;
  return requests.map(request => request.result as unknown);
};

/** Runs the operations in one transaction, after those that came before for the same database. */
export const run = (request: DatabaseRequest, hasRoom: HasRoom = async () => true): Promise<unknown[]> => {
  const running = (last.get(request.name) ?? Promise.resolve()).then(() => runNow(request, hasRoom));
  last.set(
    request.name,
    running.catch(() => {}),
  );
  return running;
};
