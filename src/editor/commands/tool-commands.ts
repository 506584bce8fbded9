import { EDIT_MODE, SUB_EDIT_MODE } from '@/canvas/enums';
import { gtmVectorDraw } from '@/platform/analytics/editor-events';
import type { HotkeyName } from '@/platform/hotkeys';
import { useEditorStore } from '@/project/stores/editor-store';
import { LeftPanel, useLeftPanelStore } from '@/project/stores/left-panel-store';
import type { TextKey } from '@/texts';
import type { IconName } from '@/ui/icons';
import { defineCommands, type Command } from '@/project/command';
import { features } from '@/project/feature';

/** Leaves what is being edited inside an element, and takes up the drawing tool. */
export function startDrawing(mode: EDIT_MODE): void {
  const editor = useEditorStore();
  if (editor.subOpMode) editor.exitCanvasAllEditing();
  // While nodes are edited, the canvas has the pen: after no tool at all, the pen counts as another one, too.
  if (editor.opMode === EDIT_MODE.SELECT && editor.subOpMode === SUB_EDIT_MODE.VECTOR_EDITOR) editor.updateEditMode('');
  editor.updateEditMode(mode);
  if (mode === EDIT_MODE.PEN) gtmVectorDraw();
}

function takeSelectTool(): void {
  const editor = useEditorStore();
  if (editor.subOpModeOtherData?.mode === 'ADD') editor.canvas?.onEsc();
  if (editor.isEditingText) editor.exitCanvasAllEditing();
  editor.updateEditMode(EDIT_MODE.SELECT);
}

const enabled = () => !useEditorStore().imageProcessMode;
const drawing = (mode: EDIT_MODE, labelKey: TextKey, icon: IconName, hotkey: HotkeyName): Command => ({
  labelKey,
  icon,
  hotkey,
  enabled,
  run: () => startDrawing(mode),
});

export const toolCommands = defineCommands({
  selectTool: {
    labelKey: 'editor.mode.select',
    icon: 'editor-mode-select',
    hotkey: 'SelectTool',
    enabled,
    run: takeSelectTool,
  },
  handTool: {
    labelKey: 'editor.mode.drag',
    icon: 'editor-mode-drag',
    hotkey: 'HandTool',
    enabled,
    run: () => useEditorStore().updateEditMode(EDIT_MODE.DRAG),
  },
  lineTool: drawing(EDIT_MODE.LINE, 'editor.mode.graphic_line', 'editor-mode-line', 'LineTool'),
  rectTool: drawing(EDIT_MODE.RECT, 'editor.mode.graphic_rectangle', 'editor-mode-rect', 'RectTool'),
  circleTool: drawing(EDIT_MODE.CIRCLE, 'editor.mode.graphic_circle', 'editor-mode-circle', 'CircleTool'),
  textTool: drawing(EDIT_MODE.TEXT, 'editor.mode.text', 'editor-mode-text', 'TextTool'),
  vectorTool: drawing(EDIT_MODE.PEN, 'editor.mode.pen', 'editor-mode-pen', 'VectorTool'),
  toggleShapes: {
    labelKey: 'editor.mode.shape',
    icon: 'editor-mode-shape',
    hotkey: 'ToggleShape',
    visible: () => features.parts.leftPanels[LeftPanel.ShapeList] !== undefined,
    enabled,
    run: () => useLeftPanelStore().updateCurrentPanel(LeftPanel.ShapeList),
  },
});
