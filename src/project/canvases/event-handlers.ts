/*
 * Holds the tables that turn canvas events into calls on the project's stores: one for a project
 * canvas, one for the tool canvas and one for the ruler, handed out together by
 * `editorCanvasHandlers`. The table of a project canvas is made anew for each canvas, so its
 * debounced functions have their own timers and a burst on one canvas can't swallow that of
 * another. Frequent events are gathered for `SHORT` before the stores hear of them, the others are
 * passed on at once.
 */
import { debounce } from 'lodash-es';
import { CANVAS_EVENT, EDIT_MODE, MODE_EVENT, SUB_EDIT_MODE, UNDO_HISTORY_EVENT } from '@/canvas/enums';
import type { ElementRecord } from '@/canvas/contracts';
import { IDS_RENEWED, RECORDS_UNREADABLE } from '@/canvas/formats/stored-canvas';
import { deepCopy } from '@/canvas/model/deep-copy';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { DATA_SOURCE_EVENTS } from '@/protocol/processing';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { lacksContent } from '@/recovery/resource-rules';
import { announceChange } from '../announce-change';
import { copyElementSettings } from '../document/opened-document';
import { useEditorOperation } from '../history/editor-operation';
import { neighbours } from '../neighbours';
import { useBitmapStore } from '../stores/bitmap-store';
import { useEditorStore } from '../stores/editor-store';
import type { SubModeChange } from '../stores/editor/modes-and-selection';
import { ExtraApp, useExtraAppStore } from '../stores/extra-app-store';
import { useCanvasStore, type TreeItem } from '../stores/hover-store';
import { useImportStore } from '../stores/import-store';
import { tellUnreadable } from '../tell-missing';
import { handleAddedElements } from './added-elements';
import type { CanvasHandlers, EventTable } from './canvas-handlers';
import { handleChangedElements } from './changed-elements';
import { collecting } from './collecting';
import { SHORT } from './reactions';
import { QCanvasManager } from './registry';
import { track } from './tracking';

type HistoryStep = Parameters<ReturnType<typeof useEditorOperation>['recordHistory']>[0];

/**
 * Called anew by each handler, so the store is looked up when an event arrives and not when this
 * module loads.
 */
const editor = () => useEditorStore();

/** What the editor does when one of the project's canvases reports something. */
function createCanvasEventHandlers(canvas: QCanvas): EventTable {
  // Shared by the handlers for changed and for added elements, so calls from both within the delay
  // end in one synchronisation.
  const syncVariables = debounce(() => neighbours.batchTemplate.syncVarListWithCanvas?.(canvas.id), SHORT);

  // Merges the lists of a burst: ['a', 'b'], ['b'] and [] mark `a` and `b` once and, because of
  // the empty list, also emit one parameter update. Empty lists alone never reach
  // `setThumbnailsDirty`.
  const refreshThumbnails = collecting((lists: string[][]) => {
    // Asked when the burst ends, not when its events came. The lists gathered until then are
    // dropped, since `collecting` has already emptied its store of them.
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

  // In an object literal a later key replaces an earlier one: an event named both in a spread
  // table and below would run only the handler below.
  return {
    ...handleChangedElements(canvas, syncVariables),
    ...handleAddedElements(canvas, syncVariables),
    [MODE_EVENT.CHANGE](mode: string, subEditModel?: string, otherData?: SubModeChange['otherData']) {
      // Compared before the store is updated below, as it needs the former mode. A missing mode
      // and an empty text count as the same, so going from none to none marks nothing.
      const changed = (editor().subOpMode ?? '') !== (subEditModel ?? '');
      if (changed && subEditModel !== SUB_EDIT_MODE.TANGENT_LINE_EDIT) editor().setThumbnailsDirty([]);
      editor().updateEditMode(mode);
      editor().updateSubEditMode({ subEditModel, otherData });
    },
    [CANVAS_EVENT.UPDATE_BACKDROP_RESULT]: (hasBackground: boolean) =>
      editor().updateCurrentEditorState({ hasBackground }),
    // The offset for imports is reset at each zoom event; only the stored scale waits for the
    // burst to end.
    [CANVAS_EVENT.ZOOMED](scaled: number) {
      updateZoom(scaled);
      useImportStore().resetImportDisplayOffset();
    },
    [CANVAS_EVENT.DRAW_DISPLAY_DONE]: () => editor().updateEditMode(EDIT_MODE.SELECT),
    [CANVAS_EVENT.VIEWPORT_RESIZE]({ id }: { id: string }) {
      editor().setCanvasThumbnailsDirty([id]);
      useImportStore().resetImportDisplayOffset();
    },
    [CANVAS_EVENT.THUMBNAIL_CHANGED]: refreshThumbnails,
    [CANVAS_EVENT.MOVED]: () => useImportStore().resetImportDisplayOffset(),
    [CANVAS_EVENT.DISPLAYS_HOVER_CHANGED]: (records: ElementRecord[]) =>
      useCanvasStore().updateHoverData(records as TreeItem[]),
    [CANVAS_EVENT.HISTORY_ADD]: (step: HistoryStep) => void useEditorOperation().recordHistory(step),
    [MODE_EVENT.SUB_EDIT_MODE_CHANGED]({ next }: { next?: { subEditMode?: string } }) {
      if (next?.subEditMode === SUB_EDIT_MODE.TANGENT_LINE_EDIT)
        useExtraAppStore().updateCurrentPanel(ExtraApp.TangentLine);
    },
    [RECORDS_UNREADABLE](records: ElementRecord[]) {
      // Of what only its storage has, `fetchMissing` tells.
      const unknown = records.filter(record => !lacksContent(record));
      if (unknown.length) tellUnreadable(unknown);
    },
    [IDS_RENEWED]: (renewed: { id: string; formerId: string }[]) => copyElementSettings(canvas.id, renewed),
  };
}

/** The canvas on which the image tools and mockups work. */
function createToolCanvasEventHandlers(): EventTable {
  // Here a zoom goes to the bitmap store, so it leaves the scale kept for the project's canvases
  // alone.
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
  // Other types of guide records are not tracked.
  RECORD_GUIDE_RULER({ type }: { type: string }) {
    if (type === 'ADD_GUIDE') track('createRulerGuide');
  },
  RULER_PLUGIN_DATA_CHANGE(data: unknown) {
    // The event brings no canvas id, so the data is recorded for the current one. The deep copy
    // keeps later changes to the plugin's object out of the record.
    useCloudStorageActionStore().recordGuideRuleUpdateAction(QCanvasManager.id, { rulerPluginData: deepCopy(data) });
    announceChange();
  },
};

export const editorCanvasHandlers: CanvasHandlers = {
  // A getter, so each read gives the view type and grid of that moment.
  get view() {
    return { type: editor().currentViewType, grid: editor().gridOptions };
  },
  ofCanvas: createCanvasEventHandlers,
  ofToolCanvas: createToolCanvasEventHandlers,
  ofRuler: rulerEventHandlers,
  // Any value below 100 keeps the dialog open, so a reading has to report 100 to close it.
  onReading(percent, leave) {
    editor().progressDialogPercent(percent);
    editor().progressDialogVisible(percent < 100, leave, 'editor.v1_0.edit_node');
  },
};
