/*
 * Answers what canvases ask of the editor and passes what they report on to the stores, the
 * recorder, the message store and the connected device. Each member looks up its store or
 * neighbour when it is called, so nothing is held from the time the host was made. Members given
 * in `drawing` are laid over this object at the end, and one of the same name replaces the one
 * made here. The host keeps no state of its own.
 */
import {
  gtmAnchorAdd,
  gtmAnchorTypeChange,
  gtmCreateRulerGuide,
  gtmFusionNode,
  gtmParseNode,
  gtmTextBend,
  gtmVectorEditor,
  gtmVectorExit,
} from '@/platform/analytics/editor-events';
import { useMessageStore } from '@/platform/message-store';
import { getHitAreaEnabled } from '@/platform/settings';
import { DATA_SOURCE_EVENTS } from '@/protocol/processing';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import type { CanvasHost } from './canvases/canvas-host';
import { copyElementSettings } from './document/opened-document';
import { useEditorOperation } from './history/editor-operation';
import { neighbours } from './neighbours';
import { updateProcessParametersSoon } from './project-mirror';
import { useCacheStore } from './stores/cache-store';
import { useBatchCreateStore } from './stores/device-stores';
import { useDisplayStore } from './stores/display-store';
import { useEditorStore } from './stores/editor-store';
import { useImportStore } from './stores/import-store';
import { ExtraApp, useCanvasStore, useExtraAppStore, type TreeItem } from './stores/panel-stores';

/**
 * Keys are the event names that canvases pass to `track`, and they differ from the tracker names
 * in places: `textCurve` ends in `gtmTextBend`.
 */
const TRACKERS: Record<string, ((data: any) => void) | undefined> = {
  vectorEditor: gtmVectorEditor,
  anchorTypeChange: gtmAnchorTypeChange,
  anchorAdd: gtmAnchorAdd,
  fusionNode: gtmFusionNode,
  vectorExit: gtmVectorExit,
  parseNode: gtmParseNode,
  createRulerGuide: gtmCreateRulerGuide,
  textCurve: gtmTextBend,
};

/**
 * What the project does when its canvases report something. The page adds what draws: renderers, rulers and handles.
 */
export function createCanvasHost(drawing: Partial<CanvasHost>): CanvasHost {
  // These are the store functions themselves, not their results: `editor()` fetches the store at
  // each call, so making the host doesn't yet need the stores.
  const editor = useEditorStore;
  const cache = useCacheStore;
  const recorder = useCloudStorageActionStore;

  const host: CanvasHost = {
    gridColor: () => editor().gridOptions.color,
    gridVisible: () => editor().gridOptions.isShow,
    viewType: () => editor().currentViewType,
    accurateHitArea: () => getHitAreaEnabled(),
    // An event without an entry in the table is dropped silently. Missing data becomes an empty
    // object, so a tracker can read fields from it without a check.
    track: (event, data) => TRACKERS[event]?.(data ?? {}),

    get currentId() {
      return editor().currentId;
    },
    get canvasName() {
      return editor().canvasName;
    },
    get opMode() {
      return editor().opMode;
    },
    // The host's contract knows only a string or `undefined`, so a `null` from the store is turned
    // into the latter.
    get subOpMode() {
      return editor().subOpMode ?? undefined;
    },
    get isEditingMode() {
      return editor().isEditingMode;
    },
    // Read from the device at each access, so a canvas sees the extension of the moment.
    get extension() {
      return neighbours.device.ext;
    },

    editorOnSelected: summary => editor().editorOnSelected(summary),
    // Only the five frame values go to the panel; whatever else the summary carries is left out.
    showSelectionFrame: ({ x, y, width, height, angle }) =>
      useDisplayStore().setDisplayPanelAttrs({ x, y, width, height, angle }),
    updateCurrentEditorState: state => editor().updateCurrentEditorState(state),
    updateEditMode: mode => editor().updateEditMode(mode),
    updateSubEditMode: change => editor().updateSubEditMode(change as never),
    updateTree: () => editor().updateTree(),
    updateHoverData: records => useCanvasStore().updateHoverData(records as TreeItem[]),
    updateRulerGuideActive: active => editor().updateRulerGuideActive(active),
    // `void` drops what the action returns: the canvas goes on without waiting for it. The same
    // goes for the debounced one below.
    handleNewDisplayAdd: added => void editor().handleNewDisplayAdd(added),
    handleNewDisplayAddDebounce: added => void editor().handleNewDisplayAddDebounce(added),
    setCanvasThumbnailsDirty: (ids, options) => editor().setCanvasThumbnailsDirty(ids, options),
    setThumbnailsDirty: ids => editor().setThumbnailsDirty(ids),
    removeThumbnailByIds: ids => editor().removeThumbnailByIds(ids),
    resetImportDisplayOffset: () => useImportStore().resetImportDisplayOffset(),
    updateRadialCenter: () => useBatchCreateStore().updateRadialCenter(),
    recordHistory: step => useEditorOperation().recordHistory(step),
    // A caller may pass a mode by the contract, but it has no effect here: the same panel is
    // opened either way.
    openTangentLineTool: () => useExtraAppStore().updateCurrentPanel(ExtraApp.TangentLine),

    copyElementSettings: copyElementSettings,
    // The user learns only how many elements were affected, as text for the translated message;
    // the canvas id isn't used.
    tellUnreadableRecords: (_canvasId, records) =>
      useMessageStore().pushMessage({
        key: 'unreadableRecords',
        type: 'warning',
        contentI18nKey: 'editor.project.elements_kept',
        contentI18nArgs: { count: String(records.length) },
        options: { duration: 8000, keepAliveOnHover: true },
      }),

    // A change without further detail takes the same path as undo and redo, since there are no
    // records to hand over.
    markProjectChanged: () => cache().cacheRefreshOfRedoUndo(),
    cacheRefreshOfDisplayAdd: added => {
      // Elements that come from the file are no change of it.
      if (!added.fromProjectInit) cache().cacheRefreshOfDisplayAdd(added);
    },
    cacheRefreshOfDisplayRemove: records => cache().cacheRefreshOfDisplayRemove(records),
    cacheRefreshOfDisplayUpdate: records => cache().cacheRefreshOfDisplayUpdate(records),
    cacheRefreshOfRedoUndo: () => cache().cacheRefreshOfRedoUndo(),
    recordDisplayAddAction: added => recorder().recordDisplayAddAction(added),
    recordDisplayRemoveAction: removed => recorder().recordDisplayRemoveAction(removed),
    recordDisplayUpdateAction: updated => recorder().recordDisplayUpdateAction(updated),
    recordLayerUpdateAction: canvas => recorder().recordLayerUpdateAction(canvas),
    recordGroupUpdateAction: canvas => recorder().recordGroupUpdateAction(canvas),
    recordGuideRuleUpdateAction: (id, data) => recorder().recordGuideRuleUpdateAction(id, data),
    handleUpdateCanvasProcessParams: updateProcessParametersSoon,
    // Without a device data source, or one that can't emit, nothing happens; the chain stops at
    // the first missing link.
    updateParameterData: () => neighbours.device.dataSource?.emit?.(DATA_SOURCE_EVENTS.UPDATE_PARAMETER_DATA),
    checkDisplayIsInArea: () => neighbours.device.checkDisplayIsInArea?.(),
    // Canvases call this without an argument; the `true` is added here for the batch template, if
    // it offers the function at all.
    syncVarListWithCanvas: () => neighbours.batchTemplate.syncVarListWithCanvas?.(true),
  };
  // Getters stay getters: the state is read when a canvas asks.
  return Object.defineProperties(host, Object.getOwnPropertyDescriptors(drawing));
}
