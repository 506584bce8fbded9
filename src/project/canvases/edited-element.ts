import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { announceChange } from '../announce-change';
import { HistoryEventEmitterType } from '../history/names';
import { useOperationStore } from '../history/operation-store';
import { useEditorState } from '../stores/editor-state';
import { QCanvasManager } from './registry';

// What is edited may be no element until that ends. The recovery copy has it all the same: one may draw for long.

/** Only the steps of the history tell that nodes and contours have changed. */
export function followEdits(): void {
  const follow = () => {
    const { currentId } = useEditorState();
    if (!QCanvasManager.getCanvas(currentId)?.modeManager.curSubEditMode?.draft) return;
    announceChange();
    useCloudStorageActionStore().recordLayerUpdateAction({ id: currentId });
  };
  for (const event of ['AFTER_EXEC', 'UNDO', 'REDO'] as const)
    useOperationStore().subscribeEvent(HistoryEventEmitterType[event], follow);
}
