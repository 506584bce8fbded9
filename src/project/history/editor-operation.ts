import type { ElementRecord } from '@/canvas/model/record';
import { useEditorState } from '../stores/editor-state';
import { AddDeviceExtendCommand, AddEditorCommand, BatchCommand } from './editor-commands';
import { useOperationStore } from './operation-store';

/** Records the steps that canvases report. */
export const useEditorOperation = () => ({
  recordHistory(step: {
    displaysInfo?: ElementRecord[];
    canvasId: string;
    callback?: (id: string) => void;
    /** The canvas has gone to a step beside by itself. */
    isKnown?: boolean;
    /** What was undone stays, and can be made again after a step that leads there. */
    isWithinUndone?: boolean;
  }): string | undefined {
    const store = useOperationStore();
    if (step.isKnown) {
      store.historyManager.followCanvas();
      return undefined;
    }
    const canvas = { id: step.canvasId, title: useEditorState().canvasName ?? '' };
    const command = new AddEditorCommand(canvas, step.displaysInfo);
    const back = step.isWithinUndone ? new AddEditorCommand(canvas, [], 'redoStack') : undefined;
    const id = store.push(command, back);
    if (id) step.callback?.(id);
    return id;
  },
});

/** Records the steps of the machine's package. */
export const useExtOperation = () => ({
  recordHistory({ canvasId }: { canvasId: string }): void {
    useOperationStore().push(new AddDeviceExtendCommand({ id: canvasId, title: '' }));
  },

  /** One undo takes back both steps. */
  recordHistoryWithParentID({ canvasId, bindingOpStackId }: { canvasId: string; bindingOpStackId: string }): void {
    const store = useOperationStore();
    const command = new AddDeviceExtendCommand({ id: canvasId, title: '' });
    const parent = store.find(bindingOpStackId);
    if (parent) store.replace(bindingOpStackId, new BatchCommand([parent, command]));
    else store.push(command);
  },
});
