import { EDIT_MODE, SUB_EDIT_MODE } from '@/canvas/enums';
import type { ElementRecord } from '@/canvas/model/record';
import { logger } from '@/platform/logger';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { applyPendingInput } from '@/ui/inputs/pending-input';
import { QCanvasManager } from '../../canvases/registry';
import { CountBy } from '../../count-by';
import { useDisplayStore } from '../display-store';
import { useEditorState } from '../editor-state';
import { useExtraAppStore } from '../extra-app-store';
import { updateFitSizeVisible } from './dialogs';
import { changesEnd, noteChange } from './pending-changes';
import { currentState, emptySelection, type CurrentState, type EditorState, type SelectionSummary } from './state';

// The tool in hand, what is selected, and what panels show of it.

export type SubModeChange = { subEditModel?: string | null; otherData?: EditorState['subOpModeOtherData']['value'] };

const canvas = () => QCanvasManager.canvas;
const isCompoundPath = ({ type, isCompoundPath: compound }: ElementRecord) => type === DISPLAY_TYPE.PATH && !!compound;

export function updateEditMode(mode: string): void {
  const state = useEditorState();
  if (mode !== state.opMode) canvas()?.updateEditMode(mode);
  state.opMode = mode;
}

export function updateSubEditMode(change?: string | null | SubModeChange): void {
  const state = useEditorState();
  if (change && typeof change === 'object') {
    state.subOpModeOtherData = change.otherData ?? {};
    state.subOpMode = change.subEditModel ?? null;
  } else state.subOpMode = change ?? null;
}

export function updateCuttingToolStatus(isCutting: boolean): void {
  const state = useEditorState();
  state.subOpModeOtherData = { ...state.subOpModeOtherData, isCutting };
}

export function toggleCuttingToolAble(): void {
  const available = useEditorState().subOpModeOtherData?.isCutting ?? false;
  canvas()?.toggleVectorEditorTool({ name: 'Cutting', args: { available } });
}

/** Whatever is in the middle of being typed or drawn counts from here on. */
export function exitCanvasAllEditing(): void {
  try {
    applyPendingInput();
    canvas()?.finishCurMode();
  } catch (error) {
    logger.error('=> exitCanvasAllEditing', error);
  }
}

/** The same for whoever saves: a text goes on being edited, with its cursor where it is. */
export function storeEdits(): void {
  const modes = canvas()?.modeManager;
  if (modes?.curSubEditMode?.storeChanges) applyPendingInput();
  else exitCanvasAllEditing();
  // Also of an edit that has ended a moment ago.
  for (const mode of modes?.subEditModes.values() ?? []) void noteChange(Promise.resolve(mode.storeChanges?.()));
}

/** The same for whoever makes a file or a piece of the drawing: what is edited isn't among the others until then. */
export async function endEdits(): Promise<void> {
  // What is being pasted may belong into the text that is written.
  await changesEnd();
  // Copies that are only tried out hide what they are made of.
  if (canvas()?.editing) {
    canvas()?.finishBatchCreate();
    useExtraAppStore().closePanel();
  }
  exitCanvasAllEditing();
  storeEdits();
  await changesEnd();
}

export const endEditMask = (): void => canvas()?.endEditMaskAction?.();
export const changeAnchorType = (type: string): void => canvas()?.updateAnchorType(type);

// ---- selection

export function updateEditorSelected(change: Partial<Omit<SelectionSummary, 'updateId' | 'countByType'>>): void {
  const { data = [], num = 0, groupNum = 0, hasCompoundPath = false } = change;
  const state = useEditorState();
  const countByType = new CountBy<ElementRecord>(data, 'type');
  state.selected = { updateId: state.selected.updateId + 1, num, data, countByType, groupNum, hasCompoundPath };
}

/** Whether place, size and angle of the selection may be changed, or it be taken away: not when all of it is locked. */
export function isSelectionFree(): boolean {
  // The canvas tells nobody by itself; whoever asks hears of the next selection or lock.
  void useEditorState().selected;
  return canvas()?.isEnableTransform() ?? true;
}

/** Whether the selection may be used up for something new: not when any of it is locked. */
export function isWholeSelectionFree(): boolean {
  void useEditorState().selected;
  const one = canvas();
  return one?.selected.every(element => one.isEnableTransform([element])) ?? true;
}

export function updateCurrentEditorState(change: Partial<CurrentState>): void {
  const state = useEditorState();
  state.currentState = { ...state.currentState, ...change };
}

export function editorOnSelected(report?: ElementRecord | null): void {
  const state = useEditorState();
  if (!report || (report.canvasId && report.canvasId !== state.currentId)) return;
  const { selectedJSON, groupJSON, selectedLength, groupNum, ...rest } = report;
  const panel = useDisplayStore();
  const data: ElementRecord[] = Array.isArray(selectedJSON) ? selectedJSON : [];
  // What is being typed is meant for what was selected until now: an import may end in the middle of it.
  const before = state.selected.data;
  if (data.length !== before.length || data.some(({ id }, index) => id !== before[index].id)) applyPendingInput();
  if (data.length) {
    panel.setDisplayPanelAttrs(state.subOpMode === SUB_EDIT_MODE.VECTOR_EDITOR ? data[0] : (groupJSON ?? data[0]));
    panel.enableDisplayPanel();
  } else panel.resetDisplayPanelAttrs();
  updateEditorSelected({ num: selectedLength, data, groupNum, hasCompoundPath: data.some(isCompoundPath) });
  updateCurrentEditorState(rest);
}

export function resetCurrentState(): void {
  const state = useEditorState();
  state.selected = emptySelection(state.selected.updateId + 1);
  state.insertGraphicVisible = false;
  state.imageProcessVisible = false;
  state.imageTracingVisible = false;
  void updateFitSizeVisible(false);
  state.currentState = currentState();
}

export const editorSelectAll = (): void => canvas()?.selectAll();
export const selectSpecDisplays = (ids: string[]): void => canvas()?.selectSpecDisplays(ids);
export function editorDeleteSelected(): void {
  if (useEditorState().opMode !== EDIT_MODE.BITMAP_MASK) canvas()?.removeSelected();
}
export const layerSelectedRemove = (ids: string[]): void => void canvas()?.removeElements(ids, true, true);

// ---- lists of the elements

export function updateTree(): void {
  useEditorState().treeData = canvas()?.exportCanvasJSONTree() ?? [];
}

export function updateCurrentPenetrableData(): void {
  useEditorState().contextDisplayObjects = canvas()?.exportPenetrableJSONTree() ?? [];
}
