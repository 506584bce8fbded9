/** Names that the history, the project’s copy and its synchronisation share. */

export const TaskModuleType = {
  PROJECT: 'PROJECT',
  CANVAS: 'CANVAS',
  PROCESS_PARAMS: 'PROCESS_PARAMS',
  ASSETS: 'ASSETS',
} as const;
export type TaskModuleType = (typeof TaskModuleType)[keyof typeof TaskModuleType];

export const OperationSourceType = {
  PROJECT: 'PROJECT',
  CANVAS: 'CANVAS',
  EDITOR: 'EDITOR',
  PROCESS_DATA: 'PROCESS_DATA',
  DEVICE_EXTEND: 'DEVICE_EXTEND',
  MODE: 'MODE',
  MATERIAL: 'MATERIAL',
  PROCESS_HEAD: 'PROCESS_HEAD',
  PROCESS_HEAD_TYPE: 'PROCESS_HEAD_TYPE',
} as const;
export type OperationSourceType = (typeof OperationSourceType)[keyof typeof OperationSourceType];

export const OperationEventType = {
  ADD: 'ADD',
  DELETE: 'DELETE',
  MODIFY: 'MODIFY',
  SELECT: 'SELECT',
  MOVE: 'MOVE',
  SWITCH: 'SWITCH',
  BATCH: 'BATCH',
} as const;
export type OperationEventType = (typeof OperationEventType)[keyof typeof OperationEventType];

export const TableIdMapType = {
  CANVAS: 'canvasTableIdMap',
  PROCESS_PARAMS: 'processParamsTableIdMap',
  ASSETS: 'assetsTableIdMap',
} as const;
export type TableIdMapType = (typeof TableIdMapType)[keyof typeof TableIdMapType];

export const SyncStatus = {
  NOT_SYNC: 'not_sync',
  SYNCING: 'syncing',
  SYNC_SUCCESS: 'sync_success',
  SYNC_FAIL: 'sync_fail',
} as const;
export type SyncStatus = (typeof SyncStatus)[keyof typeof SyncStatus];

export const SyncCheckStatus = {
  OFFLINE: 'offline',
  NOT_LOGIN: 'not_login',
  USER_INFO_ERROR: 'user_info_error',
  NO_SYNC_TASK: 'no_sync_task',
  SYNC_TASK_QUEUE_FINISH: 'sync_task_queue_finish',
} as const;
export type SyncCheckStatus = (typeof SyncCheckStatus)[keyof typeof SyncCheckStatus];

export const SyncStatusIcon = {
  not_sync: 'cloud-storage-upload',
  syncing: 'cloud-storage-uploading',
  sync_success: 'cloud-storage-success',
  sync_fail: 'cloud-storage-wrong',
} as const;
export type SyncStatusIcon = (typeof SyncStatusIcon)[keyof typeof SyncStatusIcon];

export const SYNC_SUCCESS_CODE = 0;

export const CloudProjectActionType = {
  LOCAL: 'local',
  CREATE: 'create',
  CACHE: 'cache',
  UPDATE: 'update',
  UPLOAD: 'upload',
  OLD_CLOUD: 'oldCloud',
} as const;
export type CloudProjectActionType = (typeof CloudProjectActionType)[keyof typeof CloudProjectActionType];

export enum HTTP_ERROR_CODE {
  UNKNOWN_ERROR = 10000,
  DB_CONNECT_ERROR = 10001,
  DB_RUN_ERROR = 10002,
  PARAM_ERROR = 10003,
  UTOKEN_INVALID = 20101,
  PROJECT_NOT_EXIST = 90001,
  SPACE_FULL = 90002,
  PROJECT_SIZE_ERROR = 90003,
  REQUEST_FORMAT_ERROR = 90004,
  NO_PERMISSION = 90005,
  PROJECT_LOCKED = 90006,
  VERSION_OUT_OF_DATE = 90007,
  DEFAULT_ERROR = -1,
}

export enum CUSTOM_ERROR_CODE {
  NOT_LOGIN = -2,
  OFFLINE = -3,
  NO_SYNC_TASK = -4,
  SYNC_TASK_QUEUE_FINISH = -5,
}

export const CloudSyncEventID = {
  CLOUD_BUTTON: 'cloudButton',
  CONFIRM_UPLOAD: 'uploadConfirm',
  SAVE_LOCAL: 'saveComputer',
  UPLOAD_CLOUD: 'saveCloud',
  SPACE_FULL: 'fullmySpace',
} as const;
export type CloudSyncEventID = (typeof CloudSyncEventID)[keyof typeof CloudSyncEventID];

/** Labels of the developer's operation and synchronisation logs. */
export const TaskModuleName: Record<TaskModuleType, string> = {
  PROJECT: '项目',
  CANVAS: '画布',
  PROCESS_PARAMS: '加工参数',
  ASSETS: '静态资源',
};
