/** The database of the projects' copies. Its names are older than they are: a copy never leaves this computer. */
export const DB_NAME = 'cloudStorage';

export const DBTableFields = {
  ProjectsTable: 'project',
  CanvasTable: 'canvas',
  ProcessParamsTable: 'processParams',
  AssetsTable: 'assets',
  CacheProjectKeyTable: 'cacheProjectKey',
} as const;
export type DBTableFields = (typeof DBTableFields)[keyof typeof DBTableFields];

/** A higher one discards all copies. */
export const DB_VERSION = 2;

export const DB_TABLES = [
  { storeName: DBTableFields.ProjectsTable, options: { keyPath: 'id' } },
  { storeName: DBTableFields.CanvasTable, options: { keyPath: 'keyId' } },
  { storeName: DBTableFields.ProcessParamsTable, options: { keyPath: 'keyId' } },
  { storeName: DBTableFields.AssetsTable, options: { keyPath: 'keyId' } },
  { storeName: DBTableFields.CacheProjectKeyTable, options: { keyPath: 'projectId' } },
] as const;

export const DB_SCHEMA = {
  version: DB_VERSION,
  stores: Object.fromEntries(DB_TABLES.map(({ storeName, options }) => [storeName, options])),
  discardOnUpgrade: true,
};

/** Values of the developer switches OPERATION_STACK_SHOW and CLOUD_QUEUE_SHOW. */
export const OperationStackShowType = { OPEN: '1', CLOSE: '0' } as const;
export type OperationStackShowType = (typeof OperationStackShowType)[keyof typeof OperationStackShowType];
