import EventEmitter from 'eventemitter3';
import { pick } from 'lodash-es';
import type { ElementRecord } from '@/canvas/model/record';
import { delay } from '@/platform/async';
import { ActionType, ClearPartType, HistoryEventEmitterType } from '@/project/history/names';
import { OperationEventType, OperationSourceType } from '@/recovery/sync-names';
import { OperationStackShowType } from '@/recovery/database-names';
import { QCanvasManager } from '../canvases/registry';

export interface OperationCanvas {
  id: string;
  title?: string;
  [key: string]: unknown;
}

/** One step of the user, which knows how to undo and redo itself. */
export interface OperationRecord {
  id?: string | null;
  /** On the page's clock. */
  madeAt?: number;
  opeName: string;
  sourceType: OperationSourceType;
  actionType: ActionType;
  eventType?: OperationEventType;
  canvasInfo: OperationCanvas;
  objectInfoList: ElementRecord[];
  undo(): unknown;
  redo(): unknown;
  /** Awaited before the step: time for the page to show that it works. */
  prepare?(): unknown;
  /** The step was prepared and isn't made after all. */
  abandon?(): void;
  /** The machine has changed: records that were made for the former one fit no more. */
  forgetRecords?(): void;
  /** Nothing is left that the step could change. */
  isGone?(direction: 'undo' | 'redo'): boolean;
  keyName?: string;
  preValue?: any;
  curValue?: any;
}

const REQUIRED = ['opeName', 'sourceType', 'actionType', 'canvasInfo', 'objectInfoList', 'undo', 'redo'] as const;

/** What a processing type becomes on a machine that doesn't have it. */
const OTHER_MACHINE_TYPES: Readonly<Record<string, string>> = {
  BRUSH_PAINTING_BLOCK: 'FILL_VECTOR_ENGRAVING',
  ACTIVE_PRESS_FILL: 'FILL_VECTOR_ENGRAVING',
  INTAGLIO: 'FILL_VECTOR_ENGRAVING',
  BRUSH_PAINTING_LINE: 'VECTOR_ENGRAVING',
  ACTIVE_PRESS: 'VECTOR_ENGRAVING',
};

/** A step that never ends must not keep the others waiting. */
const LONGEST_STEP = 10_000;

type Direction = 'undo' | 'redo';

const STEPS = {
  undo: {
    way: -1,
    event: HistoryEventEmitterType.UNDO,
    nothing: '无法撤销操作，当前撤销栈为空',
    failure: '撤销操作异常',
  },
  redo: {
    way: 1,
    event: HistoryEventEmitterType.REDO,
    nothing: '无法重做操作，当前重做栈为空',
    failure: '重做操作异常',
  },
} as const;

const LOG = {
  EXECUTE: ['入栈成功', '#2b3'],
  UNDO: ['撤销成功', '#40f'],
  REDO: ['重做成功', '#f04'],
  DELETE: ['删除画布', '#f40'],
  SWITCH: ['切换设备', '#567'],
} as const;

function log(kind: keyof typeof LOG, name = '清除部分操作记录'): void {
  if (globalThis.localStorage?.getItem('OPERATION_STACK_SHOW') !== OperationStackShowType.OPEN) return;
  const [text, background] = LOG[kind];
  console.log(`%c${text}【${name}】`, `color: #fff; background: ${background}`);
}

/**
 * The one list of steps of a project, over all canvases and panels. Steps are undone and redone strictly one after
 * another: each begins when the one before it has ended.
 */
export class HistoryManager extends EventEmitter {
  static undoStackMax = 500;
  static debounceTime = 300;

  operationStack: OperationRecord[] = [];
  /** How many records, from the oldest, are applied. */
  stackPointer = 0;
  enableUndo = false;
  enableRedo = false;
  lastCmdObjCache: string | null = null;
  keepFillRecordIds: string[] = [];
  #queue: Promise<unknown> = Promise.resolve();
  readonly #waiting = { undo: 0, redo: 0 };

  constructor(
    options: { undoStackMax?: number; debounceTime?: number } = {},
    /** Deletes a canvas whose addition can't be redone any more. */
    private readonly removeCanvas: (id: string) => void = () => {},
  ) {
    super();
    HistoryManager.undoStackMax = options.undoStackMax ?? HistoryManager.undoStackMax;
    HistoryManager.debounceTime = options.debounceTime ?? HistoryManager.debounceTime;
  }

  validate(record: OperationRecord | null | undefined): record is OperationRecord {
    if (!record) {
      console.warn('[validate]: 入栈数据不能为空');
      return false;
    }
    const missing = REQUIRED.find(key => !record[key]);
    if (missing) console.warn(`[validate]: 入栈数据 ${missing} 不能为空`);
    return !missing;
  }

  /** Adds a step that has been made; gives its id. What was undone is gone then, unless a step leads `back` to it. */
  execute(record: OperationRecord, back?: OperationRecord): string | undefined {
    if (!this.validate(record)) {
      this.emit(HistoryEventEmitterType.EXEC_FAIL, record);
      return undefined;
    }
    this.emit(HistoryEventEmitterType.BEFORE_EXEC, record);
    if (!back) this.#discardUndone();
    record.id ??= crypto.randomUUID();
    record.madeAt = performance.now();
    this.operationStack.splice(this.stackPointer++, 0, ...(back ? [record, back] : [record]));
    this.updateEnableStatus();
    this.emit(HistoryEventEmitterType.AFTER_EXEC, record);
    log('EXECUTE', record.opeName);
    return record.id;
  }

  #discardUndone(): void {
    if (this.stackPointer >= this.operationStack.length) return;
    const discarded = this.operationStack.splice(this.stackPointer);
    this.lastCmdObjCache = null;
    for (const id of new Set(discarded.map(({ canvasInfo }) => canvasInfo.id)))
      QCanvasManager.getCanvas(id)?.clearRedoStack();
    const added = discarded.filter(({ eventType }) => eventType === OperationEventType.ADD);
    for (const id of new Set(added.map(({ canvasInfo }) => canvasInfo.id))) this.removeCanvas(id);
  }

  replace(id: string, record: OperationRecord): void {
    const index = this.operationStack.findIndex(known => known.id === id);
    if (index < 0) console.warn('[replace]: 未找到对应操作栈日志');
    else this.operationStack[index] = record;
  }

  /** Gives the step that was undone, when it has been. */
  undo(): Promise<OperationRecord | undefined> {
    return this.#enqueue('undo');
  }
  redo(): Promise<OperationRecord | undefined> {
    return this.#enqueue('redo');
  }

  /** Nothing while no step is being undone or made again. */
  stepsEnd(): Promise<unknown> | undefined {
    const { undo, redo } = this.#waiting;
    return undo + redo > 0 ? this.#queue.catch(() => {}) : undefined;
  }

  #enqueue(direction: Direction): Promise<OperationRecord | undefined> {
    this.#waiting[direction]++;
    this.updateEnableStatus();
    const step = this.#queue
      // One that has failed altogether must not keep the others from their turn for ever.
      .catch(() => {})
      .then(() => this.#step(direction))
      .finally(() => {
        this.#waiting[direction]--;
        this.updateEnableStatus();
      });
    this.#queue = step;
    return step;
  }

  #next(direction: Direction): OperationRecord | undefined {
    return this.operationStack[direction === 'undo' ? this.stackPointer - 1 : this.stackPointer];
  }

  /** A canvas has undone a step, or made it again, by itself. */
  followCanvas(): void {
    while (this.#next('redo')?.isGone?.('redo')) this.stackPointer++;
    while (this.#next('undo')?.isGone?.('undo')) this.stackPointer--;
    this.updateEnableStatus();
    this.emit(HistoryEventEmitterType.CHANGE_STATUS, pick(this, 'enableUndo', 'enableRedo'));
  }

  async #step(direction: Direction): Promise<OperationRecord | undefined> {
    if (this.#isRefused(direction)) return undefined;
    const { way, event, nothing, failure } = STEPS[direction];
    while (this.#next(direction)?.isGone?.(direction)) this.stackPointer += way;
    this.updateEnableStatus();
    const record = this.#next(direction);
    if (!record) {
      console.warn(`[${direction}]: ${nothing}`);
      return undefined;
    }
    await record.prepare?.();
    // The user went on working meanwhile: what was to be undone isn't the last step any more.
    if (this.#next(direction) !== record || this.#isRefused(direction)) {
      record.abandon?.();
      return undefined;
    }
    this.stackPointer += way;
    this.updateEnableStatus();
    try {
      await Promise.race([record[direction](), delay(LONGEST_STEP)]);
    } catch (error) {
      console.warn(`[${direction}]: ${failure}`, error);
    }
    this.emit(event, record);
    this.updateEnableStatus();
    log(direction === 'undo' ? 'UNDO' : 'REDO', record.opeName);
    return record;
  }

  /** What is being done to a mask is taken back before any step, and never made again. */
  #isRefused(direction: Direction): boolean {
    const { canvas } = QCanvasManager;
    return direction === 'undo' ? (canvas?.cancelMaskEditing() ?? false) : Boolean(canvas?.bitmapMaskEditing);
  }

  updateEnableStatus(): void {
    const { length } = this.operationStack;
    const { undo, redo } = this.#waiting;
    // Undo and redo come faster than they are done.
    const enableUndo = this.stackPointer > 0 || (redo > 0 && length > 0);
    const enableRedo = this.stackPointer < length || (undo > 0 && length > 0);
    if (enableUndo === this.enableUndo && enableRedo === this.enableRedo) return;
    this.enableUndo = enableUndo;
    this.enableRedo = enableRedo;
    this.emit(HistoryEventEmitterType.CHANGE_STATUS, { enableUndo, enableRedo });
  }

  // ---- clearing

  clearCustomHistory(type: ClearPartType, canvasId?: string): void {
    if (type === ClearPartType.DELETE_CANVAS) {
      this.#keep(
        ({ canvasInfo, actionType, sourceType }) =>
          canvasInfo.id !== canvasId ||
          (actionType !== ActionType.DATA_CHANGE && sourceType !== OperationSourceType.MATERIAL),
      );
      log('DELETE');
    } else {
      // What was undone can't be redone on another machine.
      this.#discardUndone();
      this.setKeepFillRecord();
      this.#keep(
        ({ sourceType, id }) =>
          sourceType === OperationSourceType.CANVAS ||
          sourceType === OperationSourceType.EDITOR ||
          this.keepFillRecordIds.includes(id ?? ''),
      );
      this.keepFillRecordIds = [];
      log('SWITCH');
    }
  }

  #keep(isKept: (record: OperationRecord) => boolean): void {
    const applied = this.operationStack.slice(0, this.stackPointer).filter(isKept).length;
    this.operationStack = this.operationStack.filter(isKept);
    this.stackPointer = applied;
    this.updateEnableStatus();
  }

  setKeepFillRecord(): void {
    for (const record of this.operationStack) {
      if (record.sourceType !== OperationSourceType.PROCESS_DATA || record.keyName !== 'processingType') continue;
      this.compatibleCldzProcessingTypeValue(record);
      record.forgetRecords?.();
      this.keepFillRecordIds.push(record.id!);
    }
  }

  compatibleCldzProcessingTypeValue(
    record: OperationRecord,
    table: Readonly<Record<string, string>> = OTHER_MACHINE_TYPES,
  ): void {
    for (const key of ['preValue', 'curValue'] as const) {
      const value: unknown = record[key];
      if (typeof value === 'string' && Object.hasOwn(table, value)) record[key] = table[value];
    }
  }

  resetAllStack(): void {
    this.#keep(() => false);
  }

  resetProcessStack(): void {
    this.#keep(({ sourceType }) => sourceType !== OperationSourceType.PROCESS_DATA);
  }

  /** False for a step that repeats the last tested one word for word. */
  checkCacheData(record: OperationRecord): boolean {
    try {
      const text = JSON.stringify(record);
      if (text === this.lastCmdObjCache && record.sourceType !== OperationSourceType.EDITOR) {
        console.warn('[checkCacheData]: 重复数据操作，不入栈');
        return false;
      }
      this.lastCmdObjCache = text;
      return true;
    } catch (error) {
      console.warn('[checkCacheData]: 操作栈数据比较异常', error);
      return false;
    }
  }
}
