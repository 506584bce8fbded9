import { cloneDeep } from 'lodash-es';
import { ClearPartType } from '@/project/history/names';
import { buildCanvasDocument } from '../document/live-document';
import { useEditorState } from '../stores/editor-state';
import {
  AddCanvasRenameCommand,
  AddCanvasSelectedCommand,
  AddCanvasSortCommand,
  AddDeleteCanvasCommand,
  AddNewCanvasCommand,
} from './canvas-commands';
import { useOperationStore } from './operation-store';

/** Records changes of the list of canvases. */
export const useCanvasOperation = () => ({
  recordSelected(canvas: { id: string; title: string }, oldCanvasId: string): void {
    useOperationStore().push(new AddCanvasSelectedCommand(canvas, oldCanvasId));
  },

  /** Called before the new title is set. */
  recordRename(title: string): void {
    const { canvasId, canvasName = '' } = useEditorState();
    useOperationStore().push(new AddCanvasRenameCommand({ id: canvasId, title }, canvasName));
  },

  async recordDeleted(canvasId: string): Promise<void> {
    const projectData = cloneDeep(buildCanvasDocument(canvasId));
    const store = useOperationStore();
    store.push(new AddDeleteCanvasCommand({ id: canvasId, title: '', projectData }));
    store.clearCustomHistory(ClearPartType.DELETE_CANVAS, canvasId);
  },

  recordAdded(canvas: { id: string; title: string; preSelectedCanvasId: string }): void {
    useOperationStore().push(new AddNewCanvasCommand(canvas));
  },

  /** Where the canvas was moved to, and where it came from. */
  recordSorted(oldIndex: number, newIndex: number): void {
    useOperationStore().push(new AddCanvasSortCommand(oldIndex, newIndex));
  },
});
