/*
 * Keeps three holders in step: the list and current id in the editor state, the canvases in
 * `QCanvasManager`, and the canvas storage. State and canvases are generally changed at once, and
 * storage is awaited last, so the view need not wait for it. Removing a canvas hides its entry
 * instead of dropping it, which lets a later step bring it back. Switching goes through
 * `editorChangeCanvas`, which also renews the tree and the panels.
 */
import { cloneDeep } from 'lodash-es';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { logger } from '@/platform/logger';
import { DEFAULT_LAYER_COLOR } from '@/protocol/canvas-defaults';
import { useCanvasStorage } from '@/recovery/canvas-storage';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { announceChange } from '../../announce-change';
import { QCanvasManager } from '../../canvases/registry';
import { neighbours } from '../../neighbours';
import { useDisplayStore } from '../display-store';
import { useEditorState } from '../editor-state';
import { useImportStore } from '../import-store';
import { handleExportCanvasData } from './canvas-entries';
import { editorOnSelected, updateTree } from './modes-and-selection';
import type { CanvasEntry } from './state';

// Which canvases there are, and which one is shown. None of this is a step of the history: its steps call it.

const entryOf = (id: string) => useEditorState().canvasList.find(entry => entry.id === id);

export const editorSetup = (): void => QCanvasManager.destroyAll();

/**
 * The entries are made before storing, because that step can write default layers into the
 * records. Storage then receives them one after another, in list order.
 */
export async function editorDeserialize(canvases: CanvasRecord[]): Promise<void> {
  QCanvasManager.deserialize(canvases);
  useEditorState().canvasList = handleExportCanvasData(canvases);
  for (const canvas of canvases) await useCanvasStorage().handleCreateCanvas(canvas, false);
}

/**
 * Replaces the entry at its old position. If the id is not in the list, the canvas is created but
 * the list stays as it was.
 */
export function editorSimpleDeserialize(canvas: CanvasRecord, options?: { formHistory?: boolean }): void {
  QCanvasManager.initCanvas(canvas, options).updateInitLog();
  const [entry] = handleExportCanvasData([canvas]);
  const state = useEditorState();
  state.canvasList = state.canvasList.map(known => (known.id === canvas.id ? entry : known));
}

export async function restoreSimpleCanvas(canvas: CanvasRecord, options?: { formHistory?: boolean }): Promise<void> {
  editorSimpleDeserialize(canvas, options);
}

export function restoreCanvasStatus(id: string): void {
  const entry = entryOf(id);
  if (entry) entry.hidden = false;
}

/**
 * Everything visible is switched before the first await. Callers that do not wait for the promise
 * can therefore rely on the new canvas being current when the call returns.
 */
export async function editorChangeCanvas(id: string, { isRecord = true } = {}): Promise<void> {
  const state = useEditorState();
  // Keys would go on being meant for a guide of the canvas before, not for what is selected on this one.
  QCanvasManager.canvas?.getPluginByName('ruler')?.releaseGuide?.();
  state.rulerGuideActive = false;
  state.currentId = id;
  // From here on `QCanvasManager.canvas` is the new canvas, which is why the guide had to be
  // released above.
  QCanvasManager.id = id;
  QCanvasManager.canvas?.updateEditMode(state.opMode);
  updateTree();
  // Panels would take what is selected on the canvas before for elements of this one.
  editorOnSelected(QCanvasManager.canvas?.currentState);
  useImportStore().resetImportDisplayOffset();
  await useCanvasStorage().handleUpdateCanvasSelected(id, isRecord);
}

/**
 * Prefers the nearest shown canvas before the index, else the first shown one. With A, B, C and B
 * just hidden, index 1 gives A; with A hidden, index 0 gives B. The result is an empty id when all
 * are hidden.
 */
function nextCanvas(index: number): string {
  const { canvasList } = useEditorState();
  const isShown = ({ hidden }: CanvasEntry) => !hidden;
  return (canvasList.slice(0, index + 1).findLast(isShown) ?? canvasList.find(isShown))?.id ?? '';
}

export async function mutationRemoveCanvas({
  canvasId,
  isDelete = true,
  preSelectedCanvasId = '',
}: {
  canvasId: string;
  isDelete?: boolean;
  preSelectedCanvasId?: string;
}): Promise<void> {
  // `currentId` is a plain value taken here, so it still tells which canvas was shown when the
  // removal began.
  const { canvasList, currentId } = useEditorState();
  const index = canvasList.findIndex(({ id }) => id === canvasId);
  if (index < 0) return;
  // Must come before `nextCanvas`, whose search includes this index and would otherwise choose the
  // very canvas that is going.
  canvasList[index].hidden = true;
  // The panels follow at once; the records of the canvas are taken away after that.
  const next = entryOf(preSelectedCanvasId)?.id ?? (currentId === canvasId ? nextCanvas(index) : undefined);
  // Without `isDelete` the canvas and its colours stay in memory and only the entry is hidden.
  if (isDelete) {
    QCanvasManager.delete(canvasId);
    neighbours.colours.removeCanvasColor?.(canvasId);
  }
  // Undefined means that another canvas was shown and no successor was asked for, so the view
  // stays.
  if (next !== undefined) void editorChangeCanvas(next);
  announceChange();
  await useCanvasStorage().handleDeleteCanvas(canvasId);
}

/** With all that others keep of it. */
export async function removeWholeCanvas(id: string): Promise<void> {
  // Started but not yet awaited: entry and canvas are already dealt with when the others are told,
  // and only the storage is still waited for.
  const removing = mutationRemoveCanvas({ canvasId: id });
  neighbours.device.dataSource?.removeCanvas?.(id);
  useCloudStorageActionStore().recordCanvasRemoveAction({ id });
  await removing;
}

/**
 * Appends the entries and makes the last one current. An empty array adds nothing, yet still
 * selects the last canvas of the list.
 */
export function editorUpdateCanvas(entries: CanvasEntry[]): void {
  if (!Array.isArray(entries)) return;
  const state = useEditorState();
  state.canvasList = [...state.canvasList, ...entries];
  const last = state.canvasList.at(-1);
  if (!last) return;
  // Has to precede the change of id, since it ends the mode on the canvas that is being left.
  QCanvasManager.canvas?.finishCurMode();
  state.currentId = last.id;
  QCanvasManager.id = last.id;
  QCanvasManager.canvas?.updateEditMode(state.opMode);
}

export async function sortCanvas({ curIndex, updateIndex }: { curIndex: number; updateIndex: number }): Promise<void> {
  const state = useEditorState();
  const list = [...state.canvasList];
  // Checked before anything moves, so a wrong index leaves the order untouched.
  if ([curIndex, updateIndex].some(index => index < 0 || index >= list.length)) {
    logger.error('=> order of canvases', curIndex, updateIndex);
    return;
  }
  // The inner `splice` runs first, so `updateIndex` counts in the list without the moved entry.
  // Moving 0 to 2 in A, B, C, D gives B, C, A, D: the entry ends up exactly at `updateIndex`.
  list.splice(updateIndex, 0, ...list.splice(curIndex, 1));
  state.canvasList = list;
  announceChange();
  await useCanvasStorage().handleUpdateCanvasToProject();
}

export async function actionRestoreCanvas(id: string): Promise<void> {
  restoreCanvasStatus(id);
  void editorChangeCanvas(id);
  const entry = entryOf(id);
  // Storage gets a deep copy, so later changes to the live entry do not reach into what was handed
  // over.
  if (entry) await useCanvasStorage().handleCreateCanvas(cloneDeep(entry));
  announceChange({ parametersOf: id });
}

export async function editorRenameCanvas({ id, name }: { id: string; name: string }): Promise<void> {
  const entry = entryOf(id);
  if (entry) entry.title = name;
  announceChange();
  await useCanvasStorage().handleUpdateCanvasToProject();
}

/**
 * The panel is reset first, as its values belong to an element of the canvases about to be
 * destroyed.
 */
export async function renderCanvas({ canvas }: { canvas: CanvasRecord[]; canvasId?: string }): Promise<void> {
  useDisplayStore().resetDisplayPanelAttrs();
  editorSetup();
  await editorDeserialize(canvas);
}

export function layer_data_update({ layerData = {} }: { layerData?: CanvasEntry['layerData'] }): void {
  const state = useEditorState();
  const entry = entryOf(state.currentId);
  if (entry) entry.layerData = layerData;
  // A sorted view of the same data, highest order first: orders 1, 2, 3 are listed as 3, 2, 1.
  // Both have to be renewed together.
  state.layerListData = Object.entries(layerData)
    .map(([color, { name, order, visible }]) => ({ color, name, order, visible }))
    .sort((one, other) => other.order - one.order);
}

/**
 * Colour and tag get the same value, because layers are keyed by their colour.
 */
export function current_layer_update({ currentLayer = DEFAULT_LAYER_COLOR }: { currentLayer?: string }): void {
  const entry = entryOf(useEditorState().currentId);
  if (entry) entry.currentLayer = currentLayer;
  QCanvasManager.canvas?.updateDisplayConfig({
    layerColor: currentLayer,
    layerTag: currentLayer,
    updateCanvasDisplay: false,
  });
}

/** The others first: the current one decides the size of the drawing. */
export function resizeCanvas(size?: { lw?: number; rw?: number; th?: number; bh?: number }): void {
  // Without a current canvas all of them count as others, and the missing one at the end is
  // skipped.
  const others = [...QCanvasManager.canvasList.values()].filter(canvas => canvas !== QCanvasManager.canvas);
  for (const canvas of [...others, QCanvasManager.canvas]) canvas?.resizeCanvas(size);
}
