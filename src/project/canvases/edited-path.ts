import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { SUB_EDIT_MODE } from '@/canvas/enums';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { announceChange } from '../announce-change';
import { HistoryEventEmitterType } from '../history/names';
import { useOperationStore } from '../history/operation-store';
import { useEditorState } from '../stores/editor-state';
import { QCanvasManager } from './registry';

// Nodes are no elements until their edit ends. The recovery copy has them all the same: one may draw for long.

/** The canvas with the path that is being drawn or edited, as if that ended now. */
export function withEditedPath(record: CanvasRecord): CanvasRecord {
  const path = QCanvasManager.getCanvas(record.id)?.modeManager.curSubEditMode?.draft?.();
  if (!path) return record;
  const others = record.displays.filter(({ id }) => id !== path.id);
  // A new one lies above all others.
  if (others.length === record.displays.length)
    path.zOrder = 1 + Math.max(0, ...others.map(({ zOrder = 0 }) => zOrder as number));
  return { ...record, displays: [path, ...others] };
}

/** Only the steps of the history tell that nodes have changed. */
export function followEditedPath(): void {
  const follow = () => {
    const { subOpMode, currentId } = useEditorState();
    if (subOpMode !== SUB_EDIT_MODE.VECTOR_EDITOR) return;
    announceChange();
    useCloudStorageActionStore().recordLayerUpdateAction({ id: currentId });
  };
  for (const event of ['AFTER_EXEC', 'UNDO', 'REDO'] as const)
    useOperationStore().subscribeEvent(HistoryEventEmitterType[event], follow);
}
