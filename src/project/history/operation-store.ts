import { cloneDeep, isEqual } from 'lodash-es';
import { defineStore } from 'pinia';
import { computed, markRaw, ref, shallowRef } from 'vue';
import { type UndoOrRedoElementIds } from '@/platform/analytics/sources';
import { HistoryEventEmitterType, type ClearPartType } from '@/project/history/names';
import { QCanvasManager } from '../canvases/registry';
import { removeWholeCanvas } from '../stores/editor/canvas-list';
import { HistoryManager, type OperationRecord } from './history-manager';

/** Undo and redo of the project: menus, hotkeys and buttons call this and never a canvas. */
export const useOperationStore = defineStore('operationHistory', () => {
  const historyManager = markRaw(new HistoryManager({}, id => void removeWholeCanvas(id)));
  const lastCacheValues = shallowRef<Record<string, unknown>>({});
  const changes = ref(0);
  const follow = () => void changes.value++;
  for (const event of ['CHANGE_STATUS', 'AFTER_EXEC', 'UNDO', 'REDO'] as const)
    historyManager.on(HistoryEventEmitterType[event], follow);
  const reading = <Value>(read: () => Value) => computed(() => (changes.value, read()));

  function clearLastCacheValues(): void {
    lastCacheValues.value = {};
  }
  function setLastCacheValues(values: Record<string, unknown>): void {
    lastCacheValues.value = values;
  }

  function push(record: OperationRecord, back?: OperationRecord): string | undefined {
    clearLastCacheValues();
    return historyManager.execute(record, back);
  }

  return {
    historyManager,
    lastCacheValues,
    enableUndo: reading(() => historyManager.enableUndo),
    enableRedo: reading(() => historyManager.enableRedo),
    operationStack: reading((): OperationRecord[] => [...historyManager.operationStack]),
    stackPointer: reading(() => historyManager.stackPointer),
    lastStep: reading(() => historyManager.operationStack[historyManager.stackPointer - 1]),
    undoneStep: reading((): OperationRecord | undefined => historyManager.operationStack[historyManager.stackPointer]),
    isStackPointerTop: reading(() => historyManager.operationStack.length === historyManager.stackPointer),
    push,
    find: (id: string): OperationRecord | undefined => historyManager.operationStack.find(record => record.id === id),
    replace(id: string, record: OperationRecord): void {
      historyManager.replace(id, record);
      follow();
    },
    /** Settles when the step is undone. Callers may say which control asked; nothing depends on it. */
    async undo(_source?: UndoOrRedoElementIds): Promise<void> {
      await historyManager.undo();
    },
    async redo(_source?: UndoOrRedoElementIds): Promise<void> {
      await historyManager.redo();
    },
    clearCustomHistory(type: ClearPartType, canvasId = QCanvasManager.id): void {
      historyManager.clearCustomHistory(type, canvasId);
      clearLastCacheValues();
      follow();
    },
    clearOperationHistory(): void {
      historyManager.resetAllStack();
      follow();
    },
    setLastCacheValues,
    clearLastCacheValues,
    subscribeEvent(event: HistoryEventEmitterType, handler: (...args: any[]) => void): void {
      historyManager.on(event, handler);
    },
    unsubscribeEvent(event: HistoryEventEmitterType, handler: (...args: any[]) => void): void {
      historyManager.off(event, handler);
    },
  };
});

/** True, with a warning, for a change that repeats the last recorded one and nothing has happened since. */
function checkHasRepeatRecord(key: Record<string, unknown>): boolean {
  const { lastCacheValues, isStackPointerTop } = useOperationStore();
  const repeats = isStackPointerTop && isEqual(lastCacheValues, key);
  if (repeats) console.warn('A change of parameters that repeats the last one is not recorded.');
  return repeats;
}

/** Pushes a change of parameters unless it repeats the last one. */
export function pushUnlessRepeated(record: OperationRecord, key: Record<string, unknown>): void {
  if (checkHasRepeatRecord(key)) return;
  const store = useOperationStore();
  if (store.push(record)) store.setLastCacheValues(cloneDeep(key));
}
