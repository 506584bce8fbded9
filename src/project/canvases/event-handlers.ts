import { debounce, throttle } from 'lodash-es';
import type { ElementRecord } from '@/canvas/contracts';
import { CANVAS_EVENT, EDIT_MODE, MODE_EVENT, SUB_EDIT_MODE, UNDO_HISTORY_EVENT } from '@/canvas/enums';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { canvasHost, type SummaryProvider } from './canvas-host';
import { collecting } from './collecting';

export type EventTable = Record<string, ((...args: any[]) => void) | undefined>;

interface CommitOptions {
  changedAttr?: any;
  selectedJSON?: ElementRecord[];
  [key: string]: unknown;
}

/** A burst of changes costs one reaction. */
const SHORT = 150;
const LONG = 1000;
const CANVAS_THUMBNAIL_DELAY = 5000;

const updateProcessParams = throttle(() => canvasHost().handleUpdateCanvasProcessParams?.(), LONG);
const readSummary = (provider: SummaryProvider): ElementRecord => provider.getData?.() ?? provider;

/** While something is edited inside an element, what happens on the canvas is not yet a change of the document. */
export function ableToSyncCloudStorage({ emitAction = '' }: { emitAction?: string } = {}): boolean {
  const { opMode, subOpMode } = canvasHost();
  if (opMode === EDIT_MODE.BITMAP_MASK || subOpMode === SUB_EDIT_MODE.COMPOUND_PATH_EDIT) return emitAction === 'add';
  if (subOpMode === SUB_EDIT_MODE.TEXT_EDIT) return emitAction === 'add' || emitAction === 'remove';
  return true;
}

/** What the editor does when one of the project's canvases reports something. */
export function createCanvasEventHandlers(canvas: QCanvas): EventTable {
  const host = canvasHost;
  const refreshCanvasThumbnail = () =>
    host().setCanvasThumbnailsDirty?.([canvas.id], { delay: CANVAS_THUMBNAIL_DELAY });
  const syncVariables = debounce(() => host().syncVarListWithCanvas?.(), SHORT);

  // ---- changes of elements

  interface Change {
    provider: SummaryProvider;
    ids: string[];
    options: CommitOptions;
  }

  /** Handles everything that a burst has touched, not only its last element. */
  const updateSelected = collecting((changes: Change[]) => {
    const summary = readSummary(changes.at(-1)!.provider);
    host().editorOnSelected?.(summary);
    host().updateRadialCenter?.();

    const records = new Map<string, ElementRecord>();
    for (const { options } of changes) for (const record of options.selectedJSON ?? []) records.set(record.id!, record);
    const unrecorded = new Set(changes.flatMap(({ ids, options }) => (options.selectedJSON ? [] : ids)));
    // Read now, they are newer than what earlier events of the burst brought.
    for (const record of canvas.getMultiDisplayJSON([...unrecorded])) records.set(record.id!, record);
    const data = [...records.values()];
    host().cacheRefreshOfDisplayUpdate?.(data);

    const attributes = changes.map(({ options }) => options.changedAttr);
    const editsText = host().subOpMode === SUB_EDIT_MODE.TEXT_EDIT && attributes.includes('text');
    if (!ableToSyncCloudStorage({ emitAction: editsText ? 'add' : '' })) return;
    if (attributes.some(changesLayer)) host().recordLayerUpdateAction?.({ id: canvas.id });
    if (attributes.includes('group')) host().recordGroupUpdateAction?.({ id: canvas.id });
    host().recordDisplayUpdateAction?.({ id: canvas.id, data });
  }, SHORT);
  const noteSelected = (provider: SummaryProvider, options: CommitOptions = {}) =>
    updateSelected({ provider, options, ids: canvas.transformer.selectedIDs });

  /** While the hand moves the selection, panels show where it is. What has changed is read once, at the end. */
  const showFrame = throttle(() => host().showSelectionFrame?.(canvas.transformer.groupJSON), SHORT);

  const tellExtension = debounce((provider: SummaryProvider, reason: 'selected' | 'moveEnd') => {
    if (host().isEditingMode) return;
    const { extension } = host();
    if (reason === 'selected') extension?.onElementsSelected?.(readSummary(provider));
    else extension?.onElementsMoveEnd?.(readSummary(provider));
  }, SHORT);

  const followChange = collecting((changes: { provider: SummaryProvider; changed: unknown }[]) => {
    refreshCanvasThumbnail();
    const { provider } = changes.at(-1)!;
    if (changes.some(({ changed }) => changed === 'all')) host().cacheRefreshOfRedoUndo?.();
    if (changes.some(({ changed }) => !isArrangement(changed))) tellExtension(provider, 'moveEnd');
  }, SHORT);

  const refreshTree = debounce(() => host().updateTree?.(), SHORT, { leading: true, trailing: true });
  /** After the panels have shown what is selected. */
  const refreshTreeLater = debounce(() => host().updateTree?.(), SHORT);

  // ---- elements that come and go

  const followAdded = collecting(
    (added: { id: string; records: ElementRecord[]; fromProjectInit?: boolean }[]) => {
      host().updateTree?.();
      const data = added.flatMap(({ records }) => records);
      const fromProjectInit = added.every(one => one.fromProjectInit);
      host().handleNewDisplayAddDebounce?.({ id: added[0].id, data, fromProjectInit });
    },
    LONG,
    { leading: true },
  );
  const onAdded = (
    records: ElementRecord[],
    { canvasId, fromProjectInit, formHistory }: { canvasId: string; fromProjectInit?: boolean; formHistory?: boolean },
  ) => {
    const added = { id: canvasId, data: records };
    host().handleNewDisplayAdd?.(added);
    host().cacheRefreshOfDisplayAdd?.(added);
    if (ableToSyncCloudStorage({ emitAction: 'add' }))
      host().recordDisplayAddAction?.({ ...added, fromProjectInit: !!fromProjectInit, formHistory: !!formHistory });
    refreshCanvasThumbnail();
    host().extension?.onElementsAdded?.(records);
    syncVariables();
    host().copyFilterCache?.(records);
    followAdded({ id: canvasId, records, fromProjectInit });
  };

  const followRemoved = debounce(
    () => {
      host().updateTree?.();
      updateProcessParams();
    },
    LONG,
    { leading: true, trailing: true },
  );
  const onRemoved = (records: ElementRecord[], options: { canvasId?: string; forceUploadCloud?: boolean } = {}) => {
    const displayIds = records.map(({ id }) => id!);
    refreshCanvasThumbnail();
    host().cacheRefreshOfDisplayRemove?.(records);
    if (options.forceUploadCloud || ableToSyncCloudStorage({ emitAction: 'remove' }))
      host().recordDisplayRemoveAction?.({ id: options.canvasId ?? host().currentId ?? '', displayIds });
    host().removeThumbnailByIds?.(displayIds);
    host().extension?.onElementsRemoved?.(records);
    syncVariables();
    updateProcessParams();
    followRemoved();
  };

  const refreshThumbnails = collecting((lists: string[][]) => {
    if (host().isEditingMode || host().subOpMode === SUB_EDIT_MODE.TANGENT_LINE_EDIT) return;
    const ids = [...new Set(lists.flat())];
    if (ids.length) host().setThumbnailsDirty?.(ids);
    if (lists.some(list => !list.length)) host().updateParameterData?.();
  }, SHORT);

  const updateZoom = debounce((scaled: number) => host().updateCurrentEditorState?.({ scaled }), SHORT);

  return {
    [CANVAS_EVENT.SELECT_OBJECT]: (provider: SummaryProvider) => {
      host().editorOnSelected?.(readSummary(provider));
      tellExtension(provider, 'selected');
      refreshTreeLater();
    },
    [CANVAS_EVENT.NEW_DISPLAYS_ADDED]: onAdded,
    [CANVAS_EVENT.DISPLAYS_REMOVED]: onRemoved,
    [CANVAS_EVENT.SELECT_OBJECT_TRANSFORMERED]: (provider: SummaryProvider, changed, options?: CommitOptions) => {
      if (options?.fromTransformer) return void showFrame();
      if (changed !== 'matrix') refreshTree();
      noteSelected(provider, { changedAttr: changed, ...options });
      followChange({ provider, changed });
      syncVariables();
    },
    [CANVAS_EVENT.SELECTED_TRANSFORM_COMMIT]: (provider: SummaryProvider, options?: CommitOptions) => {
      refreshCanvasThumbnail();
      host().checkDisplayIsInArea?.();
      noteSelected(provider, options);
    },
    [MODE_EVENT.CHANGE]: (mode: string, subEditModel: string | undefined, otherData: unknown) => {
      const changed = (host().subOpMode ?? '') !== (subEditModel ?? '');
      if (changed && subEditModel !== SUB_EDIT_MODE.TANGENT_LINE_EDIT) host().setThumbnailsDirty?.([]);
      host().updateEditMode?.(mode);
      host().updateSubEditMode?.({ subEditModel, otherData });
    },
    [CANVAS_EVENT.UPDATE_BACKDROP_RESULT]: (hasBackground: boolean) =>
      host().updateCurrentEditorState?.({ hasBackground }),
    [CANVAS_EVENT.ZOOMED]: (scaled: number) => {
      updateZoom(scaled);
      host().resetImportDisplayOffset?.();
    },
    [CANVAS_EVENT.DRAW_DISPLAY_DONE]: () => host().updateEditMode?.(EDIT_MODE.SELECT),
    [CANVAS_EVENT.VIEWPORT_RESIZE]: ({ id }: { id: string }) => {
      host().setCanvasThumbnailsDirty?.([id]);
      host().resetImportDisplayOffset?.();
    },
    [CANVAS_EVENT.THUMBNAIL_CHANGED]: refreshThumbnails,
    [CANVAS_EVENT.MOVED]: () => host().resetImportDisplayOffset?.(),
  };
}

/** The canvas on which the image tools and mockups work. */
export function createToolCanvasEventHandlers(): EventTable {
  return {
    [CANVAS_EVENT.ZOOMED]: debounce((scaled: number) => canvasHost().updateToolCanvasScaled?.({ scaled }), SHORT),
    [CANVAS_EVENT.SET_MIN_SCALED]: ({ data }: { data: { scaled: number } }) =>
      canvasHost().updateMinZoom?.(data.scaled),
    [UNDO_HISTORY_EVENT.CAN_DO_CHANGE]: (enableUndo: boolean, enableRedo: boolean) =>
      canvasHost().updateHistoryState?.({ enableUndo, enableRedo }),
  };
}

const has = (value: unknown, key: string): boolean =>
  value === key ||
  (Array.isArray(value) ? value.includes(key) : typeof value === 'object' && !!value && Object.hasOwn(value, key));

function changesLayer(changed: any): boolean {
  const layer = changed?.layerAttributes;
  return (
    has(changed, 'layerColor') ||
    has(changed, 'layerTag') ||
    has(layer, 'layerTag') ||
    has(layer, 'name') ||
    !!layer?.orderData
  );
}

/** Changes of order and visibility, which leave the shapes as they are. */
function isArrangement(changed: unknown): boolean {
  const visibility = has(changed, 'visible') && has(changed, 'visibleState');
  return changed === 'all' || has(changed, 'layerTag') || has(changed, 'layerAttributes') || visibility;
}
