import { debounce, throttle } from 'lodash-es';
import { DATA_SOURCE_EVENTS } from '@/protocol/processing';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import type { ElementRecord } from '@/canvas/contracts';
import {
  BUILD_IN_PLUGIN_EVENT,
  CANVAS_EVENT,
  EDIT_MODE,
  MODE_EVENT,
  OPERATION_TYPE,
  SUB_EDIT_MODE,
  UNDO_HISTORY_EVENT,
} from '@/canvas/enums';
import { IDS_RENEWED, RECORDS_UNREADABLE } from '@/canvas/formats/stored-canvas';
import { deepCopy } from '@/canvas/model/deep-copy';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { lacksContent } from '@/recovery/resource-rules';
import { announceChange } from '../announce-change';
import { copyElementSettings } from '../document/opened-document';
import { useEditorOperation } from '../history/editor-operation';
import { neighbours } from '../neighbours';
import { useBitmapStore } from '../stores/bitmap-store';
import { useBatchCreateStore } from '../stores/batch-create-store';
import { useDisplayStore } from '../stores/display-store';
import type { SubModeChange } from '../stores/editor/modes-and-selection';
import { useEditorStore } from '../stores/editor-store';
import { useImportStore } from '../stores/import-store';
import { ExtraApp, useExtraAppStore } from '../stores/extra-app-store';
import { useCanvasStore, type TreeItem } from '../stores/hover-store';
import { tellUnreadable } from '../tell-missing';
import type { CanvasHandlers, EventTable } from './canvas-handlers';
import { collecting } from './collecting';
import { QCanvasManager } from './registry';
import { track } from './tracking';

/** A selection summary, or what gives one. */
type SummaryProvider = { getData?(): ElementRecord } & ElementRecord;

interface CommitOptions {
  changedAttr?: unknown;
  selectedJSON?: ElementRecord[];
  /** An edit has ended whose changes were told, and perhaps saved, before. */
  isKnown?: boolean;
  [key: string]: unknown;
}

/** What the canvas tells around an operation that replaces elements. */
interface OperationNotice {
  type: string;
  phase: 'before' | 'after';
  data: { addIDs: string[]; removeIDs: string[] };
}
/** Make one shape of several. */
const MERGING: string[] = [OPERATION_TYPE.BOOL_OPERATION, OPERATION_TYPE.MAKE_COMPOUND_PATH];

type HistoryStep = Parameters<ReturnType<typeof useEditorOperation>['recordHistory']>[0];

/** A burst of changes costs one reaction. */
const SHORT = 150;
const LONG = 1000;
const CANVAS_THUMBNAIL_DELAY = 5000;

const editor = () => useEditorStore();
const recorder = () => useCloudStorageActionStore();

const showFrameIn = ({ x, y, width, height, angle }: ElementRecord) =>
  useDisplayStore().setDisplayPanelAttrs({ x, y, width, height, angle });

const readSummary = (provider: SummaryProvider): ElementRecord => provider.getData?.() ?? provider;

/** While something is edited inside an element, what happens on the canvas is not yet a change of the document. */
function ableToSyncCloudStorage({ emitAction = '' }: { emitAction?: string } = {}): boolean {
  const { opMode, subOpMode } = editor();
  if (opMode === EDIT_MODE.BITMAP_MASK || subOpMode === SUB_EDIT_MODE.COMPOUND_PATH_EDIT) return emitAction === 'add';
  if (subOpMode === SUB_EDIT_MODE.TEXT_EDIT) return emitAction === 'add' || emitAction === 'remove';
  return true;
}

/** What the editor does when one of the project's canvases reports something. */
function createCanvasEventHandlers(canvas: QCanvas): EventTable {
  const refreshCanvasThumbnail = () =>
    editor().setCanvasThumbnailsDirty([canvas.id], { delay: CANVAS_THUMBNAIL_DELAY });
  const syncVariables = debounce(() => neighbours.batchTemplate.syncVarListWithCanvas?.(canvas.id), SHORT);

  // ---- changes of elements

  interface Change {
    provider: SummaryProvider;
    ids: string[];
    options: CommitOptions;
  }

  /** Handles everything that a burst has touched, not only its last element. */
  const updateSelected = collecting((changes: Change[]) => {
    const summary = readSummary(changes.at(-1)!.provider);
    editor().editorOnSelected(summary);
    useBatchCreateStore().updateRadialCenter();

    const records = new Map<string, ElementRecord>();
    for (const { options } of changes) for (const record of options.selectedJSON ?? []) records.set(record.id!, record);
    const unrecorded = new Set(changes.flatMap(({ ids, options }) => (options.selectedJSON ? [] : ids)));
    // Read now, they are newer than what earlier events of the burst brought.
    for (const record of canvas.getMultiDisplayJSON([...unrecorded])) records.set(record.id!, record);
    const data = [...records.values()];
    if (!changes.every(({ options }) => options.isKnown)) announceChange();
    // A mask and its picture are no elements until their edit ends: the copy takes the canvas as it would be saved.
    if (canvas.bitmapMaskEditing) recorder().recordLayerUpdateAction({ id: canvas.id });

    const attributes = changes.map(({ options }) => options.changedAttr);
    // What is typed is safe before the edit ends.
    const editsText = editor().subOpMode === SUB_EDIT_MODE.TEXT_EDIT && attributes.some(one => has(one, 'text'));
    if (!ableToSyncCloudStorage({ emitAction: editsText ? 'add' : '' })) return;
    if (attributes.some(changesLayer)) recorder().recordLayerUpdateAction({ id: canvas.id });
    if (attributes.includes('group')) recorder().recordGroupUpdateAction({ id: canvas.id });
    recorder().recordDisplayUpdateAction({ id: canvas.id, data });
  }, SHORT);
  const noteSelected = (provider: SummaryProvider, options: CommitOptions = {}) =>
    updateSelected({ provider, options, ids: canvas.transformer.selectedIDs });

  /** While the hand moves the selection, panels show where it is. What has changed is read once, at the end. */
  const showFrame = throttle(() => showFrameIn(canvas.transformer.groupJSON), SHORT);

  const tellExtension = debounce((provider: SummaryProvider, reason: 'selected' | 'moveEnd') => {
    if (editor().isEditingMode) return;
    const { ext } = neighbours.device;
    if (reason === 'selected') ext?.onElementsSelected?.(readSummary(provider));
    else ext?.onElementsMoveEnd?.(readSummary(provider));
  }, SHORT);

  const followChange = collecting((changes: { provider: SummaryProvider; changed: unknown }[]) => {
    refreshCanvasThumbnail();
    const { provider } = changes.at(-1)!;
    if (changes.some(({ changed }) => !isArrangement(changed))) tellExtension(provider, 'moveEnd');
  }, SHORT);

  const refreshTree = debounce(() => editor().updateTree(), SHORT, { leading: true, trailing: true });
  /** After the panels have shown what is selected. */
  const refreshTreeLater = debounce(() => editor().updateTree(), SHORT);

  // ---- elements that come and go

  const followAdded = collecting(
    (added: { fromProjectInit?: boolean }[]) => {
      editor().updateTree();
      const fromProjectInit = added.every(one => one.fromProjectInit);
      void editor().handleNewDisplayAddDebounce({ fromProjectInit });
    },
    LONG,
    { leading: true },
  );
  /** By the id of a shape that is just being made: the elements that become it. */
  const madeOf = new Map<string, string[]>();
  const noteMerged = ({ eventName, data }: { eventName: string; data?: OperationNotice }) => {
    if (eventName !== CANVAS_EVENT.OPERATION_EXEC || data?.phase !== 'before' || !MERGING.includes(data.type)) return;
    const { addIDs, removeIDs } = data.data;
    madeOf.clear();
    for (const id of addIDs) madeOf.set(id, removeIDs);
  };
  const onAdded = (
    records: ElementRecord[],
    { canvasId, fromProjectInit, formHistory }: { canvasId: string; fromProjectInit?: boolean; formHistory?: boolean },
  ) => {
    const added = { id: canvasId, data: records };
    void editor().handleNewDisplayAdd({ ...added, madeOf });
    if (records.length) announceChange({ parametersOf: fromProjectInit && !formHistory ? undefined : canvasId });
    if (ableToSyncCloudStorage({ emitAction: 'add' }))
      recorder().recordDisplayAddAction({ ...added, fromProjectInit: !!fromProjectInit, formHistory: !!formHistory });
    refreshCanvasThumbnail();
    neighbours.device.ext?.onElementsAdded?.(records);
    syncVariables();
    followAdded({ fromProjectInit });
  };

  const refreshTreeRarely = debounce(() => editor().updateTree(), LONG, { leading: true, trailing: true });
  const onRemoved = (records: ElementRecord[], options: { canvasId?: string; forceUploadCloud?: boolean } = {}) => {
    const displayIds = records.map(({ id }) => id!);
    refreshCanvasThumbnail();
    if (options.forceUploadCloud || ableToSyncCloudStorage({ emitAction: 'remove' }))
      recorder().recordDisplayRemoveAction({ id: options.canvasId ?? editor().currentId ?? '', displayIds });
    editor().removeThumbnailByIds(displayIds);
    neighbours.device.ext?.onElementsRemoved?.(records);
    syncVariables();
    announceChange({ parametersOf: canvas.id });
    refreshTreeRarely();
  };

  const refreshThumbnails = collecting((lists: string[][]) => {
    if (editor().isEditingMode || editor().subOpMode === SUB_EDIT_MODE.TANGENT_LINE_EDIT) return;
    const ids = [...new Set(lists.flat())];
    if (ids.length) editor().setThumbnailsDirty(ids);
    if (lists.some(list => !list.length))
      neighbours.device.dataSource?.emit?.(DATA_SOURCE_EVENTS.UPDATE_PARAMETER_DATA);
  }, SHORT);

  /** By then, another canvas may be in front. */
  const updateZoom = debounce((scaled: number) => {
    if (canvas === QCanvasManager.canvas) editor().updateCurrentEditorState({ scaled });
  }, SHORT);

  return {
    [CANVAS_EVENT.SELECT_OBJECT]: (provider: SummaryProvider) => {
      editor().editorOnSelected(readSummary(provider));
      tellExtension(provider, 'selected');
      refreshTreeLater();
    },
    [BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_PLUGIN]: noteMerged,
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
      neighbours.device.checkDisplayIsInArea?.();
      noteSelected(provider, options);
    },
    [MODE_EVENT.CHANGE]: (mode: string, subEditModel?: string, otherData?: SubModeChange['otherData']) => {
      const changed = (editor().subOpMode ?? '') !== (subEditModel ?? '');
      if (changed && subEditModel !== SUB_EDIT_MODE.TANGENT_LINE_EDIT) editor().setThumbnailsDirty([]);
      editor().updateEditMode(mode);
      editor().updateSubEditMode({ subEditModel, otherData });
    },
    [CANVAS_EVENT.UPDATE_BACKDROP_RESULT]: (hasBackground: boolean) =>
      editor().updateCurrentEditorState({ hasBackground }),
    [CANVAS_EVENT.ZOOMED]: (scaled: number) => {
      updateZoom(scaled);
      useImportStore().resetImportDisplayOffset();
    },
    [CANVAS_EVENT.DRAW_DISPLAY_DONE]: () => editor().updateEditMode(EDIT_MODE.SELECT),
    [CANVAS_EVENT.VIEWPORT_RESIZE]: ({ id }: { id: string }) => {
      editor().setCanvasThumbnailsDirty([id]);
      useImportStore().resetImportDisplayOffset();
    },
    [CANVAS_EVENT.THUMBNAIL_CHANGED]: refreshThumbnails,
    [CANVAS_EVENT.MOVED]: () => useImportStore().resetImportDisplayOffset(),
    [CANVAS_EVENT.DISPLAYS_HOVER_CHANGED]: (records: ElementRecord[]) =>
      useCanvasStore().updateHoverData(records as TreeItem[]),
    [CANVAS_EVENT.HISTORY_ADD]: (step: HistoryStep) => void useEditorOperation().recordHistory(step),
    [MODE_EVENT.SUB_EDIT_MODE_CHANGED]: ({ next }: { next?: { subEditMode?: string } }) => {
      if (next?.subEditMode === SUB_EDIT_MODE.TANGENT_LINE_EDIT)
        useExtraAppStore().updateCurrentPanel(ExtraApp.TangentLine);
    },
    [RECORDS_UNREADABLE]: (records: ElementRecord[]) => {
      // Of what only its storage has, `fetchMissing` tells.
      const unknown = records.filter(record => !lacksContent(record));
      if (unknown.length) tellUnreadable(unknown);
    },
    [IDS_RENEWED]: (renewed: { id: string; formerId: string }[]) => copyElementSettings(canvas.id, renewed),
  };
}

/** The canvas on which the image tools and mockups work. */
function createToolCanvasEventHandlers(): EventTable {
  return {
    [CANVAS_EVENT.ZOOMED]: debounce((scaled: number) => useBitmapStore().updateCurrentEditorScaled({ scaled }), SHORT),
    [CANVAS_EVENT.SET_MIN_SCALED]: ({ data }: { data: { scaled: number } }) =>
      useBitmapStore().updateMinZoom(data.scaled),
    [UNDO_HISTORY_EVENT.CAN_DO_CHANGE]: (enableUndo: boolean, enableRedo: boolean) =>
      useBitmapStore().updateHistoryState({ enableUndo, enableRedo }),
  };
}

const rulerEventHandlers: EventTable = {
  UPDATE_IS_ACTIVE_GUIDE: ({ isActive }: { isActive: boolean }) => editor().updateRulerGuideActive(isActive),
  RECORD_GUIDE_RULER: ({ type }: { type: string }) => {
    if (type === 'ADD_GUIDE') track('createRulerGuide');
  },
  RULER_PLUGIN_DATA_CHANGE: (data: unknown) => {
    recorder().recordGuideRuleUpdateAction(QCanvasManager.id, { rulerPluginData: deepCopy(data) });
    announceChange();
  },
};

export const editorCanvasHandlers: CanvasHandlers = {
  get view() {
    return { type: editor().currentViewType, grid: editor().gridOptions };
  },
  ofCanvas: createCanvasEventHandlers,
  ofToolCanvas: createToolCanvasEventHandlers,
  ofRuler: rulerEventHandlers,
  onReading(percent, leave) {
    editor().progressDialogPercent(percent);
    editor().progressDialogVisible(percent < 100, leave, 'editor.v1_0.edit_node');
  },
};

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
