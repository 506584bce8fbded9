/** Names that the editor's stores, its history, cloud synchronisation and batch design share. */

export const PROJECT_STATUS = {
  DEFAULT: 'default',
  SAVED: 'saved',
  CANCEL: 'cancel',
  EDITED: 'edited',
  SAVING: 'saving',
  OPEN_ERROR: 'openError',
} as const;
/**
 * The type shares its name with the object and is the union of its values, not of its keys:
 * 'openError' fits, 'OPEN_ERROR' doesn't. The other pairs of object and type below work in the
 * same way.
 */
export type PROJECT_STATUS = (typeof PROJECT_STATUS)[keyof typeof PROJECT_STATUS];

/**
 * SHOW is 0 and therefore falsy. Compare with the member itself, since a test for truth would take
 * SHOW for a value that isn't set.
 */
export enum BACKGROUND_CONTEXT {
  SHOW = 0,
  HIDE = 1,
}

export const JoinType = {
  Square: 'square',
  Round: 'round',
  Miter: 'miter',
} as const;
export type JoinType = (typeof JoinType)[keyof typeof JoinType];

/**
 * Shares 'round' and 'miter' with JoinType, but has 'bevel' where that has 'square'. A JoinType
 * therefore can't be passed on as it is: Square needs a translation first.
 */
export const SkiaJoinType = {
  Bevel: 'bevel',
  Round: 'round',
  Miter: 'miter',
} as const;
export type SkiaJoinType = (typeof SkiaJoinType)[keyof typeof SkiaJoinType];

export const outlineGenerateType = {
  inner: 'inner',
  external: 'external',
} as const;
export type outlineGenerateType = (typeof outlineGenerateType)[keyof typeof outlineGenerateType];

export const EndType = {
  ClosedPolygon: 'closedPolygon',
  ClosedLine: 'closedLine',
  OpenButt: 'openButt',
  OpenSquare: 'openSquare',
  OpenRound: 'openRound',
} as const;
export type EndType = (typeof EndType)[keyof typeof EndType];

export const varSourceType = {
  TEXT: 'TEXT',
  BITMAP: 'BITMAP',
  VECTOR: 'VECTOR',
} as const;
export type varSourceType = (typeof varSourceType)[keyof typeof varSourceType];

export const ETableRowOrigin = {
  import: 'import',
  add: 'add',
} as const;
export type ETableRowOrigin = (typeof ETableRowOrigin)[keyof typeof ETableRowOrigin];

export const ECanvasType = {
  currentCanvas: 'currentCanvas',
  newCanvas: 'newCanvas',
} as const;
/**
 * defaultStepTreeData casts its canvasType to this union. Without the cast the field would accept
 * nothing but 'currentCanvas'.
 */
export type ECanvasType = (typeof ECanvasType)[keyof typeof ECanvasType];

export const IEntryType = {
  BATCH_PROCESSING: 'BATCH_PROCESSING',
  BATCH_TEMPLATE: 'BATCH_TEMPLATE',
} as const;
export type IEntryType = (typeof IEntryType)[keyof typeof IEntryType];

/**
 * Keys and values differ here, so a lookup by value fails: TABS['step1'] doesn't exist, while
 * TABS.STEP_ONE gives 'step1'.
 */
export const TABS = {
  STEP_ONE: 'step1',
  STEP_TWO: 'step2',
  STEP_THREE: 'step3',
  EMPTY: 'empty',
} as const;
export type TABS = (typeof TABS)[keyof typeof TABS];

/**
 * Each key equals its value, which lets a value index TaskModuleName directly. A new module needs
 * a label there, or the Record no longer compiles.
 */
export const TaskModuleType = {
  PROJECT: 'PROJECT',
  CANVAS: 'CANVAS',
  PROCESS_PARAMS: 'PROCESS_PARAMS',
  ASSETS: 'ASSETS',
} as const;
export type TaskModuleType = (typeof TaskModuleType)[keyof typeof TaskModuleType];

/**
 * These values are the keys of SyncStatusIcon, so both must change together.
 */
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

/**
 * Indexed by the value of a SyncStatus, not by its key: SyncStatus.SYNC_FAIL is 'sync_fail', which
 * leads to 'cloud-storage-wrong'. The type of the same name is the union of the icon names, not of
 * the statuses.
 */
export const SyncStatusIcon = {
  not_sync: 'cloud-storage-upload',
  syncing: 'cloud-storage-uploading',
  sync_success: 'cloud-storage-success',
  sync_fail: 'cloud-storage-wrong',
} as const;
export type SyncStatusIcon = (typeof SyncStatusIcon)[keyof typeof SyncStatusIcon];

/**
 * Zero occurs in neither of the error enums below, so success can't be mistaken for one of their
 * codes. It is falsy, so compare it explicitly.
 */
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

/**
 * A numeric enum also maps back from number to name: HTTP_ERROR_CODE[90002] is 'SPACE_FULL'. A
 * number that isn't listed gives undefined.
 */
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
  /**
   * The only negative code in this enum. CUSTOM_ERROR_CODE starts at -2, which keeps the two sets
   * apart.
   */
  DEFAULT_ERROR = -1,
}

/**
 * Keep these numbers distinct from HTTP_ERROR_CODE, so that one numeric field can carry a code of
 * either kind. The four names also occur in SyncCheckStatus, whose values are strings;
 * USER_INFO_ERROR has no number here.
 */
export enum CUSTOM_ERROR_CODE {
  NOT_LOGIN = -2,
  OFFLINE = -3,
  NO_SYNC_TASK = -4,
  SYNC_TASK_QUEUE_FINISH = -5,
}

/**
 * The strings don't follow from the keys: SPACE_FULL stands for 'fullmySpace'. Renaming a key
 * leaves the identifier as it is, while editing a string changes it.
 */
export const CloudSyncEventID = {
  CLOUD_BUTTON: 'cloudButton',
  CONFIRM_UPLOAD: 'uploadConfirm',
  SAVE_LOCAL: 'saveComputer',
  UPLOAD_CLOUD: 'saveCloud',
  SPACE_FULL: 'fullmySpace',
} as const;
export type CloudSyncEventID = (typeof CloudSyncEventID)[keyof typeof CloudSyncEventID];

export const ActionType = {
  DATA_CHANGE: 'DATA_CHANGE',
  MOTION_SWITCHING: 'MOTION_SWITCHING',
} as const;
export type ActionType = (typeof ActionType)[keyof typeof ActionType];

/**
 * PROJECT and CANVAS are the same strings as in TaskModuleType, so the compiler accepts these two
 * in either place. The other values aren't interchangeable: process data is PROCESS_DATA here but
 * PROCESS_PARAMS there.
 */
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

export const HistoryEventEmitterType = {
  CHANGE_STATUS: 'changeStatus',
  BEFORE_EXEC: 'beforeExec',
  EXEC_FAIL: 'execFail',
  AFTER_EXEC: 'afterExec',
  UNDO: 'undo',
  REDO: 'redo',
} as const;
export type HistoryEventEmitterType = (typeof HistoryEventEmitterType)[keyof typeof HistoryEventEmitterType];

export const ClearPartType = {
  DELETE_CANVAS: 'DELETE_CANVAS',
  SWITCH_DEVICE: 'SWITCH_DEVICE',
} as const;
export type ClearPartType = (typeof ClearPartType)[keyof typeof ClearPartType];

/**
 * Has no PROJECT, unlike TaskModuleType, so not every module can be used as a key here.
 */
export const TableIdMapType = {
  CANVAS: 'canvasTableIdMap',
  PROCESS_PARAMS: 'processParamsTableIdMap',
  ASSETS: 'assetsTableIdMap',
} as const;
export type TableIdMapType = (typeof TableIdMapType)[keyof typeof TableIdMapType];

/** Labels of the developer's operation and synchronisation logs. */
export const TaskModuleName: Record<TaskModuleType, string> = {
  PROJECT: '项目',
  CANVAS: '画布',
  PROCESS_PARAMS: '加工参数',
  ASSETS: '静态资源',
};

/**
 * The Record demands a label for each source. Labels aren't unique across the tables: PROCESS_DATA
 * reads the same as PROCESS_PARAMS does in TaskModuleName.
 */
export const OperationSourceName: Record<OperationSourceType, string> = {
  PROJECT: '项目',
  CANVAS: '画布',
  EDITOR: '编辑器',
  PROCESS_DATA: '加工参数',
  DEVICE_EXTEND: '设备扩展',
  MODE: '加工模式',
  MATERIAL: '加工材料',
  PROCESS_HEAD: '加工头',
  PROCESS_HEAD_TYPE: '加工头类型',
};

export const OperationEventName: Record<OperationEventType, string> = {
  ADD: '新增',
  DELETE: '删除',
  MODIFY: '修改',
  SELECT: '选择',
  MOVE: '移动',
  SWITCH: '切换',
  BATCH: '批量',
};

/** How copies are arranged by default, spacings in millimetres. */
export const defaultSettingParams = { rowsNumber: 1, rowsSpacing: 1, columnsNumber: 1, columnsSpacing: 1 };

/** Where the last step of a batch starts. Copy before changing. */
export const defaultStepTreeData = {
  stepThreeCanvasList: [] as BatchCanvasItem[],
  currentId: '',
  canvasType: ECanvasType.currentCanvas as ECanvasType,
  settingParams: undefined as typeof defaultSettingParams | undefined,
  tableDataVarList: {} as Record<string, any>,
  canvasNum: 1,
};

/** A canvas of a batch that nothing has been put on. Copy before changing. */
export const defaultCanvasItemInfo = {
  thumbnail: { id: '', data: '', dirty: true, timer: 0, promise: undefined as Promise<unknown> | undefined },
  varList: {} as Record<string, any>,
  canvasData: undefined as any,
  currentCanvasDisplaysIds: [] as string[],
};
/**
 * Derived from the default, so a field added there becomes part of every batch canvas. The casts
 * in the default matter for this: a bare undefined or empty list would give a type that takes no
 * real content.
 */
export type BatchCanvasItem = typeof defaultCanvasItemInfo;
