import { cloneDeep, isPlainObject, partition, pick } from 'lodash-es';
import { nanoid } from 'nanoid';
import type { ElementRecord, OperationRecord, SceneElement } from '../contracts';
import { BUILD_IN_PLUGIN_EVENT, CANVAS_EVENT, OPERATION_TYPE, RECORD_EVENT } from '../enums';
import { elementsBeingEdited, idsOf } from './display-layer';
import type { QCanvas } from './q-canvas';
import { redrawFrom, type RedrawResult } from './redraw';

export interface RecordOptions {
  type?: string;
  /** False: the change is part of the state below the first step and can't be undone by itself. */
  needRecord?: boolean;
  /** The record takes the place of the state below the first step. */
  replaceBase?: boolean;
  actionTag?: string | null;
  effectData?: Record<string, unknown>;
  /** Hears the id of the entry in the editor's history. */
  callback?(logId: unknown): void;
}

/**
 * Undo and redo. A record holds the changed elements as they are after the change, and the canvas's tables. Undo moves
 * one record to the other list and rebuilds the canvas from the record that is on top then.
 */
export class OperationStackMixin {
  get canUndo(): boolean {
    const canvas = this as unknown as QCanvas;
    return canvas.operationStack.canUndo;
  }
  get canRedo(): boolean {
    const canvas = this as unknown as QCanvas;
    return canvas.operationStack.canRedo;
  }

  /** The id that everything of one user action carries; a new one after each record. */
  generatorRecordId(this: QCanvas): string {
    return (this.recordId ??= nanoid());
  }

  createOperationLogOnViewport(this: QCanvas, elements: readonly SceneElement[]): OperationRecord {
    const curAttributes = new Map(elements.map(element => [element.id, this.snapshotOf(element)]));
    const curIDs = new Set(curAttributes.keys());
    const tried = new Set([...this.batchCreate.temp, ...(this.tempOutline ?? []), this.bitmapMaskEditing?.mask]);
    // What is only shown so far, and a mask that is being moved, would outlast an undo of what makes elements of them.
    const edited = elementsBeingEdited(this).filter(element => !tried.has(element));
    const all = [...this.getInteractiveElements(), ...edited];
    return { allIDs: new Set([...idsOf(all), ...curIDs]), curIDs, curAttributes };
  }

  /** Answers what the id of the step's entry in the editor's history will be. */
  recordOperationLog(
    this: QCanvas,
    elements: readonly SceneElement[],
    options: RecordOptions = {},
  ): Promise<unknown> | undefined {
    const record = this.createOperationLogOnViewport(elements);
    if (options.type) record.type = options.type;
    return this.recordFinalOperationLog(record, options);
  }

  recordOperationLogWithProps(
    this: QCanvas,
    elements: readonly SceneElement[] | null | undefined,
    props?: OperationRecord | null,
    { type, needRecord, actionTag, effectData }: RecordOptions = {},
  ): void {
    const record = this.createOperationLogOnViewport(elements ?? []);
    if (isPlainObject(props)) Object.assign(record, props);
    if (type) record.type = type;
    this.recordFinalOperationLog(record, { needRecord, actionTag, effectData });
  }

  recordVectorEditorOperationLog(this: QCanvas, record: OperationRecord): void {
    this.recordFinalOperationLog(record);
  }

  /** Makes the canvas as it is the state that undo can't go behind. */
  updateInitLog(this: QCanvas): void {
    // What comes from a file looks as it's processed already: nobody else tells that.
    this.keepProcessingLooks(this.getMultiDisplayConfig('all'));
    this.recordOperationLog(this.getInteractiveElements(), { needRecord: false, replaceBase: true });
  }

  recordFinalOperationLog(
    this: QCanvas,
    record: OperationRecord,
    options: RecordOptions = {},
  ): Promise<unknown> | undefined {
    const { needRecord = true, replaceBase = false, actionTag, effectData } = options;
    if (joinsMaskEdit(this, record) || (needRecord && this.endsAsFound(record))) {
      this.recordId = null;
      return undefined;
    }
    const final = this.completeRecord(record, effectData);
    let logID: Promise<unknown> | undefined;
    if (needRecord) logID = this.addStep(final, options);
    else if (replaceBase) this.operationStack.initOperation = final;
    else if (!this.composing) mergeIntoHistory(this, final);

    this.emit(BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_PLUGIN, {
      eventName: RECORD_EVENT.RECORD_ADD,
      data: { curIDs: [...(final.curIDs ?? [])], type: final.type, logID, actionTag, ...effectData },
    });
    this.recordId = null;
    return logID;
  }

  /** With the tables of the canvas, and the selection where the record names none. */
  completeRecord(this: QCanvas, record: OperationRecord, effectData?: Record<string, unknown>): OperationRecord {
    const elements = this.getInteractiveElements();
    this.refreshGroupOrder(elements);
    // What a mode has been editing comes back to the others only after its record.
    const recorded = [...(record.curAttributes ?? [])].map(([id, { zOrder = 0 }]) => [id, zOrder]);
    this.zOrderImage = Object.fromEntries([...recorded, ...elements.map(({ id, zOrder }) => [id, zOrder])]);
    const selectedIDs: string[] = record.selectedIDs ?? idsOf(this.transformer.selected);
    const selectedGroupTags: string[] = record.selectedGroupTags ?? [...this.selectedGroupTags];
    return {
      prevSelectedIDs: selectedIDs,
      nextSelectedIDs: selectedIDs,
      layerData: cloneDeep(this.layerMap),
      prevSelectedGroupTags: selectedGroupTags,
      nextSelectedGroupTags: selectedGroupTags,
      ...record,
      mode: this.editMode,
      subMode: this.subEditMode ?? record.subMode,
      groupData: cloneDeep(this.groupMap),
      zOrderImage: this.zOrderImage,
      effectData: { ...record.effectData, ...effectData },
    };
  }

  addStep(this: QCanvas, step: OperationRecord, { actionTag, callback }: RecordOptions): Promise<unknown> {
    const stack = this.operationStack;
    const isWithinUndone = stack.canRedo && !!endOf(step);
    if (isWithinUndone) stack.insert(step, reentryOf(step, stack.top));
    else stack.push(step);
    let settle: (id: unknown) => void = () => {};
    const logID = new Promise(resolve => (settle = resolve));
    this.emit(CANVAS_EVENT.HISTORY_ADD, {
      canvasId: this.id,
      isWithinUndone,
      displaysInfo: [...(step.curAttributes?.values() ?? [])],
      actionTag,
      callback: (id: unknown) => {
        callback?.(id);
        settle(id);
      },
    });
    return logID;
  }

  /** History has led into an edit, which ends as it was found: a step beside tells of that already, and all others stay. */
  endsAsFound(this: QCanvas, record: OperationRecord): boolean {
    const stack = this.operationStack;
    const end = endOf(record);
    if (!stack.canRedo || !end) return false;
    if (endOf(stack.redoStack.at(-1)!) === end) stack.redo();
    else if (stack.top?.reentryAfter === end) stack.undo();
    else return false;
    this.emit(CANVAS_EVENT.HISTORY_ADD, { canvasId: this.id, isKnown: true });
    return true;
  }

  undo(this: QCanvas): void {
    this.endTryingOn();
    // What was moved while a mask is edited is one step, which isn't finished yet.
    if (this.cancelMaskEditing() || !this.canUndo) return;
    if (this.editing) this.finishBatchCreate();
    const stack = this.operationStack;
    this.clearSelected();
    const undone = stack.undoStack.at(-1)!;
    stack.undo();
    const { top } = stack;
    let skipRedraw: boolean | undefined;
    if (undone.onUndo) skipRedraw = undone.onUndo(stack, undone)?.skipRedraw;
    else if (top?.subMode !== this.subEditMode) this.updateSubEditMode(top?.subMode, undone.data);
    const reDrawRes = !skipRedraw && undone.curIDs ? this.redraw(undone.curIDs, false, undone) : {};
    this.modeManager.curSubEditMode?.afterUndo?.(stack, undone);
    this.sendHistoryNotice(RECORD_EVENT.UNDO, undone, reDrawRes);
  }

  redo(this: QCanvas): void {
    this.endTryingOn();
    if (this.cancelMaskEditing() || !this.canRedo) return;
    if (this.editing) this.finishBatchCreate();
    const stack = this.operationStack;
    const previous = stack.top;
    this.clearSelected();
    stack.redo();
    const redone = stack.top!;
    let skipRedraw: boolean | undefined;
    if (redone.onRedo) skipRedraw = redone.onRedo(stack, redone)?.skipRedraw;
    else if (redone.subMode !== this.subEditMode) this.updateSubEditMode(redone.subMode, redone.data);
    const reDrawRes = !skipRedraw && redone.curIDs ? this.redraw(redone.curIDs, true, redone) : {};
    this.modeManager.curSubEditMode?.afterRedo?.(stack, redone);
    this.sendHistoryNotice(RECORD_EVENT.REDO, previous, reDrawRes);
  }

  sendHistoryNotice(
    this: QCanvas,
    eventName: string,
    previous: OperationRecord | undefined,
    reDrawRes: Partial<RedrawResult>,
  ): void {
    const { top } = this.operationStack;
    this.emit(BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_PLUGIN, {
      eventName,
      data: {
        curIDs: top?.curIDs ? [...top.curIDs] : null,
        allIDs: top?.allIDs ? [...top.allIDs] : null,
        recordLogId: top?.id,
        preRecordLogId: previous?.id,
        reDrawRes,
      },
    });
  }

  clearRedoStack(this: QCanvas): void {
    this.operationStack.clearRedoStack();
  }

  redraw(this: QCanvas, changedIds: Iterable<string>, isRedo: boolean, moved: OperationRecord): RedrawResult {
    return redrawFrom(this, new Set(changedIds), isRedo, moved);
  }
}

const { TEXT_EXIT, VECTOR_EDITOR_EXIT, COMPOUND_PATH_EXIT } = OPERATION_TYPE;
const ENDS: unknown[] = [TEXT_EXIT, VECTOR_EDITOR_EXIT, COMPOUND_PATH_EXIT];

/** Which edit ends with the step, if any does: the pen's ends where its path is handed to the node editor. */
function endOf({ type, action, tools }: OperationRecord): string | undefined {
  if (ENDS.includes(type)) return type;
  return action === 'MODEL_EXCHANGE' ? `${action} ${tools}` : undefined;
}

/**
 * Somebody has gone back within an edit, and left it. What was undone there can still be made again, after this step,
 * which leads into the edit as it was left: it is that end the other way round.
 */
function reentryOf(end: OperationRecord, within: OperationRecord | undefined): OperationRecord {
  const { data, curIDs, prevSelectedIDs, nextSelectedIDs, onUndo: onRedo, onRedo: onUndo } = end;
  const own = { type: undefined, action: undefined, reentryAfter: endOf(end), data, curIDs, onUndo, onRedo };
  return { ...within, ...own, prevSelectedIDs, nextSelectedIDs };
}

/** The whole edit of a mask is one step, which is written at its end. */
function joinsMaskEdit({ bitmapMaskEditing: editing }: QCanvas, { curIDs }: OperationRecord): boolean {
  if (!editing || !curIDs?.size) return false;
  const isPart = [...curIDs].every(id => id === editing.bitmap.id || id === editing.mask.id);
  editing.isChanged ||= isPart;
  return isPart;
}

/**
 * A change without a step of its own belongs to every state that undo can reach: its elements exist in all of them, and
 * what was taken away before it, without a step either, in none.
 */
function mergeIntoHistory(canvas: QCanvas, change: OperationRecord): void {
  const { operationStack: stack, subEditMode } = canvas;
  const { allIDs: present = new Set<string>(), curAttributes = new Map<string, ElementRecord>() } = change;
  const base = (stack.initOperation ??= { allIDs: new Set(), curIDs: new Set() });
  // A mode may be holding elements that come back when it ends.
  const gone = subEditMode ? [] : [...(stack.top?.allIDs ?? [])].filter(id => !present.has(id));
  const records = [base, ...stack.undoStack, ...stack.redoStack];

  // Where an older step has a snapshot of the element, the new one has to be found before it.
  const isKnown = ([id]: [string, unknown]) => stack.undoStack.some(record => record.curAttributes?.has(id));
  const [known, fresh] = partition([...curAttributes], isKnown);
  base.curAttributes = new Map([...(base.curAttributes ?? []), ...fresh]);
  base.curIDs = new Set(base.curAttributes.keys());
  if (known.length) stack.top!.curAttributes = new Map([...(stack.top!.curAttributes ?? []), ...known]);

  const added = [...curAttributes.values()];
  const layers = pick(
    change.layerData,
    added.map(({ layerTag }) => layerTag ?? ''),
  );
  const groups = pick(
    change.groupData,
    added.map(({ groupTag }) => groupTag ?? ''),
  );
  for (const record of records) {
    if (record.allIDs) {
      record.allIDs = new Set([...record.allIDs, ...curAttributes.keys()]);
      for (const id of gone) record.allIDs.delete(id);
    }
    record.zOrderImage = placeInOrder(curAttributes, change.zOrderImage, record.zOrderImage);
    record.layerData = { ...cloneDeep(layers), ...record.layerData };
    record.groupData = { ...cloneDeep(groups), ...record.groupData };
  }
}

type Order = Record<string, number>;

const upwards = (order: Order) => Object.keys(order).sort((one, next) => order[one] - order[next]);

/** Another drawing order with elements that it doesn't know, each directly above the one that it lies on now. */
function placeInOrder(added: ReadonlyMap<string, unknown>, now: Order = {}, other: Order = {}): Order {
  if ([...added.keys()].every(id => id in other)) return other;
  const bottom: string[] = [];
  const above = new Map<string, string[]>();
  let lying = bottom;
  for (const id of upwards(now))
    if (id in other) above.set(id, (lying = []));
    else if (added.has(id)) lying.push(id);
  const list = [...bottom, ...upwards(other).flatMap(id => [id, ...(above.get(id) ?? [])])];
  return Object.fromEntries(list.map((id, index) => [id, index + 1]));
}
