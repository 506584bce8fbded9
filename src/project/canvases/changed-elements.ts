import { debounce, throttle } from 'lodash-es';
import { CANVAS_EVENT, SUB_EDIT_MODE } from '@/canvas/enums';
import type { ElementRecord } from '@/canvas/contracts';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { announceChange } from '../announce-change';
import { neighbours } from '../neighbours';
import { useBatchCreateStore } from '../stores/batch-create-store';
import { useDisplayStore } from '../stores/display-store';
import { useEditorStore } from '../stores/editor-store';
import type { EventTable } from './canvas-handlers';
import { changesLayer, changesText, isArrangement } from './changed-attributes';
import { collecting } from './collecting';
import { ableToSyncCloudStorage, refreshCanvasThumbnail, SHORT } from './reactions';

/** A selection summary, or what gives one. */
type SummaryProvider = { getData?(): ElementRecord } & ElementRecord;

interface ChangeOptions {
  changedAttr?: unknown;
  selectedJSON?: ElementRecord[];
  /** The hand is still moving it. */
  fromTransformer?: boolean;
  /** An edit has ended whose changes were told, and perhaps saved, before. */
  isKnown?: boolean;
  [key: string]: unknown;
}

interface Change {
  provider: SummaryProvider;
  /** What was selected then. */
  ids: string[];
  options: ChangeOptions;
}

const readSummary = (provider: SummaryProvider): ElementRecord => provider.getData?.() ?? provider;

/** All elements that a burst has touched, as they are now. */
function readChanged(canvas: QCanvas, changes: readonly Change[]): ElementRecord[] {
  const records = new Map<string, ElementRecord>();
  for (const { options } of changes) for (const record of options.selectedJSON ?? []) records.set(record.id!, record);
  const unrecorded = new Set(changes.flatMap(({ ids, options }) => (options.selectedJSON ? [] : ids)));
  // Read now, they are newer than what earlier events of the burst brought.
  for (const record of canvas.getMultiDisplayJSON([...unrecorded])) records.set(record.id!, record);
  return [...records.values()];
}

function recordChanges(canvas: QCanvas, changes: readonly Change[]): void {
  const { id } = canvas;
  const recorder = useCloudStorageActionStore();
  const data = readChanged(canvas, changes);
  // A mask and its picture are no elements until their edit ends: the copy takes the canvas as it would be saved.
  if (canvas.bitmapMaskEditing) recorder.recordLayerUpdateAction({ id });

  const attributes = changes.map(({ options }) => options.changedAttr);
  // What is typed is safe before the edit ends.
  const editsText = useEditorStore().subOpMode === SUB_EDIT_MODE.TEXT_EDIT && attributes.some(changesText);
  if (!ableToSyncCloudStorage({ emitAction: editsText ? 'add' : '' })) return;
  if (attributes.some(changesLayer)) recorder.recordLayerUpdateAction({ id });
  if (attributes.includes('group')) recorder.recordGroupUpdateAction({ id });
  recorder.recordDisplayUpdateAction({ id, data });
}

/** What the project does when elements of a canvas are selected or changed. */
export function handleChangedElements(canvas: QCanvas, syncVariables: () => void): EventTable {
  const editor = useEditorStore;

  const handleChanges = collecting((changes: Change[]) => {
    editor().editorOnSelected(readSummary(changes.at(-1)!.provider));
    useBatchCreateStore().updateRadialCenter();
    if (!changes.every(({ options }) => options.isKnown)) announceChange();
    recordChanges(canvas, changes);
  }, SHORT);
  const collectChange = (provider: SummaryProvider, options: ChangeOptions = {}) =>
    handleChanges({ provider, options, ids: canvas.transformer.selectedIDs });

  /** While the hand moves the selection, panels show where it is. What has changed is read once, at the end. */
  const showFrame = throttle(() => {
    const { x, y, width, height, angle } = canvas.transformer.groupJSON;
    useDisplayStore().setDisplayPanelAttrs({ x, y, width, height, angle });
  }, SHORT);

  const tellExtension = debounce((provider: SummaryProvider, reason: 'selected' | 'moveEnd') => {
    if (editor().isEditingMode) return;
    const { ext } = neighbours.device;
    if (reason === 'selected') ext?.onElementsSelected?.(readSummary(provider));
    else ext?.onElementsMoveEnd?.(readSummary(provider));
  }, SHORT);

  const followMoves = collecting((moves: { provider: SummaryProvider; changed: unknown }[]) => {
    refreshCanvasThumbnail(canvas);
    if (moves.some(({ changed }) => !isArrangement(changed))) tellExtension(moves.at(-1)!.provider, 'moveEnd');
  }, SHORT);

  const refreshTree = debounce(() => editor().updateTree(), SHORT, { leading: true, trailing: true });
  /** After the panels have shown what is selected. */
  const refreshTreeLater = debounce(() => editor().updateTree(), SHORT);

  return {
    [CANVAS_EVENT.SELECT_OBJECT](provider: SummaryProvider) {
      editor().editorOnSelected(readSummary(provider));
      tellExtension(provider, 'selected');
      refreshTreeLater();
    },
    [CANVAS_EVENT.SELECT_OBJECT_TRANSFORMERED](provider: SummaryProvider, changed, options?: ChangeOptions) {
      if (options?.fromTransformer) return void showFrame();
      if (changed !== 'matrix') refreshTree();
      collectChange(provider, { changedAttr: changed, ...options });
      followMoves({ provider, changed });
      syncVariables();
    },
    [CANVAS_EVENT.SELECTED_TRANSFORM_COMMIT](provider: SummaryProvider, options?: ChangeOptions) {
      refreshCanvasThumbnail(canvas);
      neighbours.device.checkDisplayIsInArea?.();
      collectChange(provider, options);
    },
  };
}
