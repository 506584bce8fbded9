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
    /** The canvas has made again what was undone last. */
    isRepeated?: boolean;
  }): string | undefined {
    if (step.isRepeated) {
      useOperationStore().historyManager.skipDone();
      return undefined;
    }
    const canvas = { id: step.canvasId, title: useEditorState().canvasName ?? '' };
    const id = useOperationStore().push(new AddEditorCommand(canvas, step.displaysInfo));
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
