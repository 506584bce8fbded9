/*
 * Follows elements as they come to a canvas or leave it, and brings the tree, thumbnails,
 * recorder, device extension, variables and unsaved state up to date. The returned table is keyed
 * by event name. Each addition is handled at once, while the tree and the debounced editor action
 * are gathered over bursts. A notice sent before a merge notes which elements go into the new
 * shape, and the addition that follows passes this on.
 */
import { debounce } from 'lodash-es';
import { BUILD_IN_PLUGIN_EVENT, CANVAS_EVENT, OPERATION_TYPE } from '@/canvas/enums';
import type { ElementRecord } from '@/canvas/contracts';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { announceChange } from '../announce-change';
import { neighbours } from '../neighbours';
import { useEditorStore } from '../stores/editor-store';
import type { EventTable } from './canvas-handlers';
import { collecting } from './collecting';
import { ableToSyncCloudStorage, LONG, refreshCanvasThumbnail } from './reactions';

/** What the canvas tells around an operation that replaces elements. */
interface OperationNotice {
  /**
   * An operation is told twice, with the same ids possible in both phases; only the one before it
   * is of use here, as the additions come after.
   */
  type: string;
  phase: 'before' | 'after';
  data: { addIDs: string[]; removeIDs: string[] };
}
/** Make one shape of several. */
const MERGING: string[] = [OPERATION_TYPE.BOOL_OPERATION, OPERATION_TYPE.MAKE_COMPOUND_PATH];

interface Addition {
  canvasId: string;
  /** Elements that the project has brought along. */
  fromProjectInit?: boolean;
  /**
   * Set when the elements come back through the history; it makes them count as a change even if
   * the project had brought them.
   */
  formHistory?: boolean;
}

/** What the project does when elements come to a canvas or leave it. */
export function handleAddedElements(canvas: QCanvas, syncVariables: () => void): EventTable {
  const editor = useEditorStore;
  const recorder = useCloudStorageActionStore;

  // Collects what arrives in quick succession and hands it over as one list, so that many
  // additions cause few rebuilds of the tree.
  const followAdditions = collecting(
    (added: Pick<Addition, 'fromProjectInit'>[]) => {
      editor().updateTree();
      // A single addition that didn't come from the project is enough to treat the whole batch as
      // the user's.
      const fromProjectInit = added.every(one => one.fromProjectInit);
      void editor().handleNewDisplayAddDebounce({ fromProjectInit });
    },
    LONG,
    { leading: true },
  );
  // The first removal shows in the tree at once, and the trailing call catches up with those that
  // follow closely.
  const refreshTree = debounce(() => editor().updateTree(), LONG, { leading: true, trailing: true });

  /** By the id of a shape that is just being made: the elements that become it. */
  const madeOf = new Map<string, string[]>();

  return {
    [BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_PLUGIN]({ eventName, data }: { eventName: string; data?: OperationNotice }) {
      // Other operations leave the map untouched, as does the notice after a merge.
      if (eventName !== CANVAS_EVENT.OPERATION_EXEC || data?.phase !== 'before' || !MERGING.includes(data.type)) return;
      const { addIDs, removeIDs } = data.data;
      // Only the latest merge is kept. Joining a and b into c leaves one entry, c with [a, b];
      // several new shapes share the same list.
      madeOf.clear();
      for (const id of addIDs) madeOf.set(id, removeIDs);
    },
    [CANVAS_EVENT.NEW_DISPLAYS_ADDED](
      records: ElementRecord[],
      { canvasId, fromProjectInit = false, formHistory = false }: Addition,
    ) {
      const added = { id: canvasId, data: records };
      void editor().handleNewDisplayAdd({ ...added, madeOf });
      // Elements the project brought along announce a change without naming parameters, so no
      // parameter update is asked for. An empty list announces nothing, but the steps after it
      // still run.
      if (records.length) announceChange({ parametersOf: fromProjectInit && !formHistory ? undefined : canvasId });
      if (ableToSyncCloudStorage({ emitAction: 'add' }))
        recorder().recordDisplayAddAction({ ...added, fromProjectInit, formHistory });
      refreshCanvasThumbnail(canvas);
      neighbours.device.ext?.onElementsAdded?.(records);
      syncVariables();
      followAdditions({ fromProjectInit });
    },
    [CANVAS_EVENT.DISPLAYS_REMOVED](
      records: ElementRecord[],
      { canvasId, forceUploadCloud }: { canvasId?: string; forceUploadCloud?: boolean } = {},
    ) {
      const displayIds = records.map(({ id }) => id!);
      refreshCanvasThumbnail(canvas);
      // `forceUploadCloud` records the removal even where syncing is held back. Without a canvas
      // id in the event, the current canvas is taken, and an empty id if there is none.
      if (forceUploadCloud || ableToSyncCloudStorage({ emitAction: 'remove' }))
        recorder().recordDisplayRemoveAction({ id: canvasId ?? editor().currentId ?? '', displayIds });
      editor().removeThumbnailByIds(displayIds);
      neighbours.device.ext?.onElementsRemoved?.(records);
      syncVariables();
      // Unlike an addition, a removal names its parameters in every case, and takes the id from
      // the canvas itself, not from the event.
      announceChange({ parametersOf: canvas.id });
      refreshTree();
    },
  };
}
