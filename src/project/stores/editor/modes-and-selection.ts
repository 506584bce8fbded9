import { EDIT_MODE, SUB_EDIT_MODE } from '@/canvas/enums';
import type { ElementRecord } from '@/canvas/model/record';
import { logger } from '@/platform/logger';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { applyPendingInput } from '@/ui/inputs/pending-input';
import { QCanvasManager } from '../../canvases/registry';
import { CountBy } from '../../count-by';
import { useDisplayStore } from '../display-store';
import { useEditorStore } from '../editor-store';
import { currentState, emptySelection, type CurrentState, type EditorState, type SelectionSummary } from './state';

type SubModeChange = { subEditModel?: string | null; otherData?: EditorState['subOpModeOtherData']['value'] };

const isCompoundPath = ({ type, isCompoundPath: compound }: ElementRecord) => type === DISPLAY_TYPE.PATH && !!compound;

/** The tool in hand, what is selected, and what panels show of it. */
export const modeAndSelectionActions = (state: EditorState) => {
  const { opMode, subOpMode, subOpModeOtherData, selected } = state;
  const canvas = () => QCanvasManager.canvas;

  function updateEditMode(mode: string): void {
    if (mode !== opMode.value) canvas()?.updateEditMode(mode);
    opMode.value = mode;
  }

  function updateSubEditMode(change?: string | null | SubModeChange): void {
    if (change && typeof change === 'object') {
      subOpModeOtherData.value = change.otherData ?? {};
      subOpMode.value = change.subEditModel ?? null;
    } else subOpMode.value = change ?? null;
  }

  function updateCuttingToolStatus(isCutting: boolean): void {
    subOpModeOtherData.value = { ...subOpModeOtherData.value, isCutting };
  }

  function toggleCuttingToolAble(): void {
    const available = subOpModeOtherData.value?.isCutting ?? false;
    canvas()?.toggleVectorEditorTool({ name: 'Cutting', args: { available } });
  }

  /** Whatever is in the middle of being typed or drawn counts from here on. */
  function exitCanvasAllEditing(): void {
    try {
      applyPendingInput();
      canvas()?.finishCurMode();
    } catch (error) {
      logger.error('=> exitCanvasAllEditing', error);
    }
  }

  // ---- selection

  function updateEditorSelected(change: Partial<Omit<SelectionSummary, 'updateId' | 'countByType'>>): void {
    const { data = [], num = 0, groupNum = 0, hasCompoundPath = false } = change;
    const countByType = new CountBy<ElementRecord>(data, 'type');
    selected.value = { updateId: selected.value.updateId + 1, num, data, countByType, groupNum, hasCompoundPath };
  }

  /** Whether place, size and angle of the selection may be changed, or it be taken away: not when all of it is locked. */
  function isSelectionFree(): boolean {
    // The canvas tells nobody by itself; whoever asks hears of the next selection or lock.
    void selected.value;
    return canvas()?.isEnableTransform() ?? true;
  }

  function updateCurrentEditorState(change: Partial<CurrentState>): void {
    state.currentState.value = { ...state.currentState.value, ...change };
  }

  function editorOnSelected(report?: ElementRecord | null): void {
    if (!report || (report.canvasId && report.canvasId !== state.currentId.value)) return;
    const { selectedJSON, groupJSON, selectedLength, groupNum, ...rest } = report;
    const panel = useDisplayStore();
    const data: ElementRecord[] = Array.isArray(selectedJSON) ? selectedJSON : [];
    // What is being typed is meant for what was selected until now: an import may end in the middle of it.
    const before = selected.value.data;
    if (data.length !== before.length || data.some(({ id }, index) => id !== before[index]!.id)) applyPendingInput();
    if (data.length) {
      panel.setDisplayPanelAttrs(subOpMode.value === SUB_EDIT_MODE.VECTOR_EDITOR ? data[0]! : (groupJSON ?? data[0]));
      panel.enableDisplayPanel();
    } else panel.resetDisplayPanelAttrs();
    updateEditorSelected({ num: selectedLength, data, groupNum, hasCompoundPath: data.some(isCompoundPath) });
    updateCurrentEditorState(rest);
  }

  function resetCurrentState(): void {
    selected.value = emptySelection(selected.value.updateId + 1);
    state.insertGraphicVisible.value = false;
    state.imageProcessVisible.value = false;
    state.imageTracingVisible.value = false;
    void useEditorStore().updateFitSizeVisible(false);
    state.currentState.value = currentState();
  }

  function updateTree(): void {
    state.treeData.value = canvas()?.exportCanvasJSONTree() ?? [];
  }

  function updateCurrentPenetrableData(): void {
    state.contextDisplayObjects.value = canvas()?.exportPenetrableJSONTree() ?? [];
  }

  return {
    updateEditMode,
    updateSubEditMode,
    updateCuttingToolStatus,
    toggleCuttingToolAble,
    exitCanvasAllEditing,
    updateEditorSelected,
    isSelectionFree,
    updateCurrentEditorState,
    editorOnSelected,
    resetCurrentState,
    updateTree,
    updateCurrentPenetrableData,
    endEditMask: (): void => canvas()?.endEditMaskAction?.(),
    changeAnchorType: (type: string): void => canvas()?.updateAnchorType(type),
    editorSelectAll: (): void => canvas()?.selectAll(),
    selectSpecDisplays: (ids: string[]): void => canvas()?.selectSpecDisplays(ids),
    editorDeleteSelected(): void {
      if (opMode.value !== EDIT_MODE.BITMAP_MASK) canvas()?.removeSelected();
    },
    layerSelectedRemove: (ids: string[]): void => void canvas()?.removeElements(ids, true, true),
  };
};
