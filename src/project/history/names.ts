import type { OperationEventType, OperationSourceType } from '@/recovery/sync-names';

export const ActionType = {
  DATA_CHANGE: 'DATA_CHANGE',
  MOTION_SWITCHING: 'MOTION_SWITCHING',
} as const;
export type ActionType = (typeof ActionType)[keyof typeof ActionType];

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

/** The label of a step in the developer's log. */
export const operationName = (source: OperationSourceType, event: OperationEventType): string =>
  `${OperationSourceName[source]}-${OperationEventName[event]}`;
