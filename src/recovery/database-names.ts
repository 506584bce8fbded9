/** The database of the cloud copies of projects. */
export const DB_NAME = 'cloudStorage';

export const DBTableFields = {
  ProjectsTable: 'project',
  CanvasTable: 'canvas',
  ProcessParamsTable: 'processParams',
  AssetsTable: 'assets',
  CacheProjectKeyTable: 'cacheProjectKey',
} as const;
export type DBTableFields = (typeof DBTableFields)[keyof typeof DBTableFields];

/** Values of the developer switches OPERATION_STACK_SHOW and CLOUD_QUEUE_SHOW. */
export const OperationStackShowType = { OPEN: '1', CLOSE: '0' } as const;
export type OperationStackShowType = (typeof OperationStackShowType)[keyof typeof OperationStackShowType];
