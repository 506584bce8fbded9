import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { announceChange } from '../announce-change';
import { HistoryEventEmitterType } from '../history/names';
import { useOperationStore } from '../history/operation-store';
import { useEditorState } from '../stores/editor-state';
import { QCanvasManager } from './registry';

// What is edited may be no element until that ends: a path with its nodes or single contours, a picture with its mask.
// The recovery copy has it all the same: one may draw for long.

/** Its parameters are kept, too. */
export function editedElementOf(canvasId: string): { id: string }[] {
  const canvas = QCanvasManager.getCanvas(canvasId);
  const id = canvas?.bitmapMaskEditing?.bitmap.id ?? canvas?.modeManager.curSubEditMode?.getCurModeEditDisplayId();
  return id ? [{ id }] : [];
}

/** The canvas as if the edit ended now. */
export function withEditedElement(record: CanvasRecord): CanvasRecord {
  const edited = QCanvasManager.getCanvas(record.id)?.exportEdited();
  if (!edited) return record;
  const others = record.displays.filter(({ id }) => id !== edited.id);
  // A new one lies above all others.
  edited.zOrder ||= 1 + Math.max(0, ...others.map(({ zOrder = 0 }) => zOrder as number));
  return { ...record, displays: [edited, ...others] };
}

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
