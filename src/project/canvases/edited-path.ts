import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { announceChange } from '../announce-change';
import { HistoryEventEmitterType } from '../history/names';
import { useOperationStore } from '../history/operation-store';
import { useEditorState } from '../stores/editor-state';
import { QCanvasManager } from './registry';

// Nodes and single contours are no elements, and the path that they belong to may be none until their edit ends. The
// recovery copy has it all the same: one may draw for long.

const modeOf = (canvasId: string) => QCanvasManager.getCanvas(canvasId)?.modeManager.curSubEditMode;

/** Its parameters are kept, too. */
export function editedPathOf(canvasId: string): { id: string }[] {
  const id = modeOf(canvasId)?.getCurModeEditDisplayId();
  return id ? [{ id }] : [];
}

/** The canvas with the path that is being drawn or edited, as if that ended now. */
export function withEditedPath(record: CanvasRecord): CanvasRecord {
  const path = modeOf(record.id)?.draft?.();
  if (!path) return record;
  const others = record.displays.filter(({ id }) => id !== path.id);
  // A new one lies above all others.
  path.zOrder ||= 1 + Math.max(0, ...others.map(({ zOrder = 0 }) => zOrder as number));
  return { ...record, displays: [path, ...others] };
}

/** Only the steps of the history tell that it has changed. */
export function followEditedPath(): void {
  const follow = () => {
    const { currentId } = useEditorState();
    if (!modeOf(currentId)?.draft) return;
    announceChange();
    useCloudStorageActionStore().recordLayerUpdateAction({ id: currentId });
  };
  for (const event of ['AFTER_EXEC', 'UNDO', 'REDO'] as const)
    useOperationStore().subscribeEvent(HistoryEventEmitterType[event], follow);
}
