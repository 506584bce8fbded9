/*
 * Adds, removes and switches canvases, and gives a newly started editor its first one. A new
 * canvas is registered, put into the list, opened and only then handed to storage. With isRecord
 * set, adding and removing also become steps of the history; initEditor adds its canvas without
 * that.
 */
import { gtmImportProject } from '@/platform/analytics/application-events';
import { logger } from '@/platform/logger';
import { useCanvasStorage } from '@/recovery/canvas-storage';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { announceChange } from '../../announce-change';
import { QCanvasManager } from '../../canvases/registry';
import { useCanvasOperation } from '../../history/canvas-operation';
import { neighbours } from '../../neighbours';
import { useDisplayStore } from '../display-store';
import { useEditorState } from '../editor-state';
import { makeCanvasData } from './canvas-entries';
import { editorChangeCanvas, editorSetup, removeWholeCanvas } from './canvas-list';
import type { CanvasEntry } from './state';

// What the user does with the list of canvases: steps of the history.

export async function editorAddCanvas({ isRecord = true } = {}): Promise<CanvasEntry> {
  const state = useEditorState();
  neighbours.colours.tryCachePreCanvasColor?.();
  // Hidden canvases don't count: with three in the list and one of them hidden, makeCanvasData
  // gets 2.
  const entry = makeCanvasData(state.canvasList.filter(({ hidden }) => !hidden).length);
  const { id, title } = entry;
  QCanvasManager.add(id);
  // Must come before editorChangeCanvas, while currentId still names the canvas that the user is
  // leaving.
  if (isRecord) useCanvasOperation().recordAdded({ id, title, preSelectedCanvasId: state.currentId });
  state.canvasList = [...state.canvasList, entry];
  await editorChangeCanvas(id, { isRecord });
  if (isRecord) {
    announceChange();
    useCloudStorageActionStore().recordCanvasAddAction({ data: entry });
  }
  await useCanvasStorage().handleCreateCanvas(entry, isRecord);
  return entry;
}

/** A canvas that takes part in the history is recorded before it goes. */
export async function editorRemoveCanvas(
  { id, isRecord = true }: { id: string; isRecord?: boolean },
  done?: () => void,
): Promise<void> {
  if (isRecord) await useCanvasOperation().recordDeleted(id);
  await removeWholeCanvas(id);
  done?.();
}

export function changeCanvasRecord(id: string): void {
  const { canvasList, currentId } = useEditorState();
  // An id that isn't in the list is recorded all the same, with an empty title.
  const title = canvasList.find(entry => entry.id === id)?.title ?? '';
  useCanvasOperation().recordSelected({ id, title }, currentId);
}

export function actionChangeCanvas(id: string): void {
  if (id === useEditorState().currentId) return;
  neighbours.colours.tryCachePreCanvasColor?.();
  // Reads currentId as the canvas being left, so it has to run before the switch below.
  changeCanvasRecord(id);
  void editorChangeCanvas(id);
  neighbours.colours.activeCanvasColor?.(id);
}

/**
 * Doesn't throw on failure: the error is logged, and callers go on as after a success. Only the
 * analytics event carries the result, and only when a source is given.
 */
export async function initEditor({ source }: { source?: string } = {}): Promise<void> {
  let result = 'success';
  try {
    useDisplayStore().resetDisplayPanelAttrs();
    editorSetup();
    useEditorState().canvasList = [];
    await editorAddCanvas({ isRecord: false });
  } catch (error) {
    logger.error('=> initEditor', error);
    result = 'fail';
  }
  if (source) gtmImportProject({ source, result });
}
