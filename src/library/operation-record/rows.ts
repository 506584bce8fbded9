import type { OperationRecord } from '@/project/history/history-manager';

export interface RecordRow {
  id: string | number;
  opeName: string;
  /** Its place among all steps, from 1; 0 before the first one. */
  step: number;
  info: { canvasInfo: string; objectInfoList: string };
  preValue: unknown;
  curValue: unknown;
}

/** The steps of a project for developers, the newest first, down to the beginning. */
export function recordRows(records: readonly OperationRecord[], beginning: number): RecordRow[] {
  if (records.length === 0) return [];
  const rows = records.map(({ id, opeName, canvasInfo, objectInfoList, preValue, curValue }, index) => ({
    id: id ?? index,
    opeName,
    preValue,
    curValue,
    step: index + 1,
    info: {
      canvasInfo: `${canvasInfo.title || '画布名称'}（${canvasInfo.id}）`,
      objectInfoList: objectInfoList.map(object => object.id).join(', '),
    },
  }));
  const none = { info: { canvasInfo: '', objectInfoList: '' }, preValue: '', curValue: '' };
  return [...rows.reverse(), { id: beginning, opeName: '初始状态', step: 0, ...none }];
}
