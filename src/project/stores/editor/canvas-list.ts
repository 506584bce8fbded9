import { cloneDeep } from 'lodash-es';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { gtmImportProject } from '@/platform/analytics/application-events';
import { delay } from '@/platform/async';
import { logger } from '@/platform/logger';
import { v4 } from '@/platform/uuid';
import { DEFAULT_LAYER_COLOR, DEFAULT_LAYER_NAME } from '@/protocol/canvas-defaults';
import { useCanvasStorage } from '@/recovery/canvas-storage';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { announceChange } from '../../announce-change';
import { QCanvasManager } from '../../canvases/registry';
import { useCanvasOperation } from '../../history/canvas-operation';
import { neighbours } from '../../neighbours';
import { useDisplayStore } from '../display-store';
import { useEditorStore } from '../editor-store';
import { useImportStore } from '../import-store';
import type { CanvasEntry, EditorState } from './state';

export const makeCanvasData = (number: number): CanvasEntry => ({
  id: v4(),
  title: `{panel}${number + 1}`,
  isHasCloseImg: false,
  hidden: false,
  groupData: {},
  layerData: {},
  currentLayer: DEFAULT_LAYER_COLOR,
});

/** The list entries of stored canvases. Elements without a layer get the default one. */
function handleExportCanvasData(canvases: readonly CanvasRecord[]): CanvasEntry[] {
  return canvases.map(canvas => {
    const { id, title, displays = [], groupData = {} } = canvas;
    return {
      id,
      title,
      isHasCloseImg: Boolean(canvas.isHasCloseImg),
      hidden: Boolean(canvas.hidden),
      groupData,
      layerData: canvas.layerData ?? layersOf(displays),
      currentLayer: displays.at(-1)?.layerTag ?? DEFAULT_LAYER_COLOR,
    };
  });
}

function layersOf(displays: CanvasRecord['displays']): CanvasEntry['layerData'] {
  for (const display of displays)
    if (!display.layerTag) Object.assign(display, { layerTag: DEFAULT_LAYER_COLOR, layerColor: DEFAULT_LAYER_COLOR });
  const colors = [...new Set(displays.map(({ layerTag }) => layerTag as string))];
  return Object.fromEntries(
    colors.map((color, i) => [color, { name: DEFAULT_LAYER_NAME[color]!, order: i + 1, visible: true }]),
  );
}

/** Which canvases there are, and which one is shown. */
export const canvasListActions = (state: EditorState, canvasesChanged: { value: number }) => {
  const { canvasList, currentId, layerListData } = state;
  const entryOf = (id: string) => canvasList.value.find(entry => entry.id === id);
  const visible = () => canvasList.value.filter(({ hidden }) => !hidden);

  function editorSetup(): void {
    QCanvasManager.destroyAll();
    canvasesChanged.value++;
  }

  async function editorDeserialize(canvases: CanvasRecord[]): Promise<void> {
    QCanvasManager.deserialize(canvases);
    canvasList.value = handleExportCanvasData(canvases);
    canvasesChanged.value++;
    for (const canvas of canvases) await useCanvasStorage().handleCreateCanvas(canvas, false);
  }

  function editorSimpleDeserialize(canvas: CanvasRecord, options?: { formHistory?: boolean }): void {
    QCanvasManager.initCanvas(canvas, options).updateInitLog();
    canvasesChanged.value++;
    const [entry] = handleExportCanvasData([canvas]);
    canvasList.value = canvasList.value.map(known => (known.id === canvas.id ? entry! : known));
  }

  async function restoreSimpleCanvas(canvas: CanvasRecord, options?: { formHistory?: boolean }): Promise<void> {
    editorSimpleDeserialize(canvas, options);
  }

  function restoreCanvasStatus(id: string): void {
    const entry = entryOf(id);
    if (entry) entry.hidden = false;
  }

  async function editorChangeCanvas(id: string, pause = false, isRecord = true): Promise<void> {
    currentId.value = id;
    QCanvasManager.id = id;
    QCanvasManager.canvas?.updateEditMode(state.opMode.value);
    useEditorStore().updateTree();
    useImportStore().resetImportDisplayOffset();
    if (pause) await delay(1000);
    await useCanvasStorage().handleUpdateCanvasSelected(id, isRecord);
  }

  async function editorAddCanvas({ isRecord = true } = {}): Promise<CanvasEntry> {
    neighbours.colours.tryCachePreCanvasColor?.();
    const entry = makeCanvasData(visible().length);
    QCanvasManager.add(entry.id);
    canvasesChanged.value++;
    const { id, title } = entry;
    if (isRecord) useCanvasOperation().recordAdded({ id, title, preSelectedCanvasId: currentId.value });
    canvasList.value = [...canvasList.value, entry];
    await editorChangeCanvas(id, false, isRecord);
    if (isRecord) {
      announceChange();
      useCloudStorageActionStore().recordCanvasAddAction({ data: entry });
    }
    await useCanvasStorage().handleCreateCanvas(entry, isRecord);
    return entry;
  }

  function nextCanvas(index: number): string {
    const before = canvasList.value.slice(0, index + 1).findLast(({ hidden }) => !hidden);
    return (before ?? visible()[0])?.id ?? '';
  }

  async function mutationRemoveCanvas({
    canvasId,
    isDelete = true,
    preSelectedCanvasId = '',
  }: {
    canvasId: string;
    isDelete?: boolean;
    preSelectedCanvasId?: string;
  }): Promise<void> {
    const index = canvasList.value.findIndex(({ id }) => id === canvasId);
    if (index < 0) return;
    canvasList.value[index]!.hidden = true;
    const wasCurrent = currentId.value === canvasId;
    // The panels follow at once; the records of the canvas are taken away after that.
    const next = entryOf(preSelectedCanvasId)?.id ?? (wasCurrent ? nextCanvas(index) : undefined);
    if (isDelete) {
      QCanvasManager.delete(canvasId);
      canvasesChanged.value++;
      neighbours.colours.removeCanvasColor?.(canvasId);
    }
    if (next !== undefined) void editorChangeCanvas(next);
    announceChange();
    await useCanvasStorage().handleDeleteCanvas(canvasId);
  }

  /** A canvas that takes part in the history is recorded before it goes. */
  async function editorRemoveCanvas(
    { id, isRecord = true }: { id: string; isRecord?: boolean },
    done?: () => void,
  ): Promise<void> {
    if (isRecord) await useCanvasOperation().recordDeleted(id);
    const removing = mutationRemoveCanvas({ canvasId: id }).then(() => done?.());
    neighbours.device.dataSource?.removeCanvas?.(id);
    useCloudStorageActionStore().recordCanvasRemoveAction({ id });
    await removing;
  }

  function editorUpdateCanvas(entries: CanvasEntry[]): void {
    if (!Array.isArray(entries)) return;
    canvasList.value = [...canvasList.value, ...entries];
    canvasesChanged.value++;
    const last = canvasList.value.at(-1);
    if (!last) return;
    QCanvasManager.canvas?.finishCurMode();
    currentId.value = last.id;
    QCanvasManager.id = last.id;
    QCanvasManager.canvas?.updateEditMode(state.opMode.value);
  }

  async function sortCanvas({ curIndex, updateIndex }: { curIndex: number; updateIndex: number }): Promise<void> {
    const list = [...canvasList.value];
    if ([curIndex, updateIndex].some(index => index < 0 || index >= list.length)) {
      logger.error('[画布列表排序]', curIndex, updateIndex);
      return;
    }
    list.splice(updateIndex, 0, ...list.splice(curIndex, 1));
    canvasList.value = list;
    announceChange();
    await useCanvasStorage().handleUpdateCanvasToProject();
  }

  function changeCanvasRecord(id: string): void {
    useCanvasOperation().recordSelected({ id, title: entryOf(id)?.title ?? '' }, currentId.value);
  }

  function actionChangeCanvas(id: string): void {
    if (id === currentId.value) return;
    neighbours.colours.tryCachePreCanvasColor?.();
    changeCanvasRecord(id);
    void editorChangeCanvas(id);
    neighbours.colours.activeCanvasColor?.(id);
  }

  async function actionRestoreCanvas(id: string): Promise<void> {
    restoreCanvasStatus(id);
    void editorChangeCanvas(id);
    const entry = entryOf(id);
    if (entry) await useCanvasStorage().handleCreateCanvas(cloneDeep(entry));
    announceChange({ parametersOf: id });
  }

  async function editorRenameCanvas({ id, name }: { id: string; name: string }): Promise<void> {
    const entry = entryOf(id);
    if (entry) entry.title = name;
    announceChange();
    await useCanvasStorage().handleUpdateCanvasToProject();
  }

  async function renderCanvas({ canvas }: { canvas: CanvasRecord[]; canvasId?: string }): Promise<void> {
    useDisplayStore().resetDisplayPanelAttrs();
    editorSetup();
    await editorDeserialize(canvas);
  }

  async function initEditor({ source }: { source?: string } = {}): Promise<void> {
    let result = 'success';
    try {
      useDisplayStore().resetDisplayPanelAttrs();
      editorSetup();
      canvasList.value = [];
      await editorAddCanvas({ isRecord: false });
    } catch (error) {
      logger.error('=> initEditor', error);
      result = 'fail';
    }
    if (source) gtmImportProject({ source, result });
  }

  function layer_data_update({ layerData = {} }: { layerData?: CanvasEntry['layerData'] }): void {
    const entry = entryOf(currentId.value);
    if (entry) entry.layerData = layerData;
    layerListData.value = Object.entries(layerData)
      .map(([color, { name, order, visible: shown }]) => ({ color, name, order, visible: shown }))
      .sort((one, other) => other.order - one.order);
  }

  function current_layer_update({ currentLayer = DEFAULT_LAYER_COLOR }: { currentLayer?: string }): void {
    const entry = entryOf(currentId.value);
    if (entry) entry.currentLayer = currentLayer;
    QCanvasManager.canvas?.updateDisplayConfig({
      layerColor: currentLayer,
      layerTag: currentLayer,
      updateCanvasDisplay: false,
    });
  }

  /** The others first: the current one decides the size of the drawing. */
  function resizeCanvas(size?: { lw?: number; rw?: number; th?: number; bh?: number }): void {
    const others = [...QCanvasManager.canvasList.values()].filter(canvas => canvas !== QCanvasManager.canvas);
    for (const canvas of [...others, QCanvasManager.canvas]) canvas?.resizeCanvas(size);
  }

  return {
    editorSetup,
    editorDeserialize,
    editorSimpleDeserialize,
    restoreSimpleCanvas,
    restoreCanvasStatus,
    editorAddCanvas,
    mutationRemoveCanvas,
    editorRemoveCanvas,
    editorUpdateCanvas,
    sortCanvas,
    editorChangeCanvas,
    actionChangeCanvas,
    actionRestoreCanvas,
    changeCanvasRecord,
    editorRenameCanvas,
    renderCanvas,
    initEditor,
    layer_data_update,
    current_layer_update,
    resizeCanvas,
  };
};
