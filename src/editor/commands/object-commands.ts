/*
 * Defines the commands that combine shapes, open their nodes, handle compound paths, outline a
 * selection and end editing. Their conditions are built from a few shared checks: `canReshape`
 * rules out editing modes and locked elements, and `isSelected` tests number and types. The work
 * itself is passed on to the editor store, its canvas or an edit panel. The `run` methods mostly
 * don't check again, so they rely on callers asking `enabled` first, as `runCommand` does.
 */
import { SUB_EDIT_MODE } from '@/canvas/enums';
import { openNodes } from '@/canvas/q-canvas/open-nodes';
import { gtmVectorEditor } from '@/platform/analytics/editor-events';
import { VectorLikeTypes, VectorTypes } from '@/project/editor-constants';
import { useEditorStore } from '@/project/stores/editor-store';
import { EditDragglePanelType } from '@/project/stores/edit-panel-store';
import { defineCommands, type Command } from '@/project/command';
import type { TextKey } from '@/texts';
import type { IconName } from '@/ui/icons';
import { hasEditPanel, openEditPanel } from '@/project/open-edit-panel';
import { QUICK_ACTION_TYPE } from './menus/menu-keys';

const editor = () => useEditorStore();

/** Whether nothing but elements of these types is selected, and how many. */
export function isSelected(types: readonly string[], least = 1, most = Infinity): boolean {
  const { data, countByType } = editor().selected;
  // With the default `least` of 1 an empty selection fails at the length, before the types are
  // asked. With 2 and no upper limit, two or more elements pass.
  return data.length >= least && data.length <= most && countByType.only([...types]);
}

/** What is locked keeps its shape. */
const canReshape = () => !editor().isEditingMode && editor().isWholeSelectionFree();

const combine = (type: string, labelKey: TextKey, icon: IconName): Command => ({
  labelKey,
  icon,
  enabled: () => canReshape() && isSelected(VectorLikeTypes, 2),
  run: () => editor().boolOperation(type),
});

/**
 * It is enough that the selection has a compound path in it; plain vector shapes may be selected
 * beside it.
 */
const isCompound = () => isSelected(VectorTypes) && editor().selected.hasCompoundPath;
const firstSelected = () => editor().canvas?.selected[0]?.id;

/** What is made of shapes, and the ways into them. */
export const objectCommands = defineCommands({
  unite: combine('union', 'editor.operation.bool_union', 'editor-bool-op-union'),
  subtract: combine('difference', 'editor.operation.bool_subtract', 'editor-bool-op-subtract'),
  intersect: combine('intersection', 'editor.operation.bool_intersect', 'editor-bool-op-intersection'),
  exclude: combine('xor', 'editor.operation.bool_exclude', 'editor-bool-op-difference'),

  editNodes: {
    labelKey: 'editor.v1_0.edit_node',
    icon: 'editor-tool-vector',
    // Exactly one element, since `run` opens the nodes of the first selected one and would pass
    // over the rest.
    enabled: () => canReshape() && isSelected(VectorTypes, 1, 1),
    run() {
      const { canvas } = editor();
      if (canvas) void openNodes(canvas, canvas.selected[0]);
      gtmVectorEditor({ type: 'rightPanel' });
    },
  },
  makeCompoundPath: {
    labelKey: 'editor.context_menu.make_compound_path_context',
    icon: 'editor-tool-make-compound-path',
    enabled: () => canReshape() && isSelected(VectorTypes, 2),
    run: () => editor().canvas?.makeCompoundPath(),
  },
  editCompoundPath: {
    labelKey: 'v2_1.edit_compound',
    icon: 'editor-edit-compound-path',
    // Editing works on a single target, while releasing below takes several elements at once.
    enabled: () => canReshape() && isCompound() && editor().selected.data.length === 1,
    run: () => editor().canvas?.updateSubEditMode(SUB_EDIT_MODE.COMPOUND_PATH_EDIT, { target: firstSelected() }),
  },
  releaseCompoundPath: {
    labelKey: 'v2_1.release_compound',
    icon: 'editor-split-compound-path',
    enabled: () => canReshape() && isCompound(),
    run: () => editor().canvas?.releaseCompoundPath(),
  },
  outline: {
    labelKey: 'editor.v1_0.offset',
    icon: 'editor-tool-create-outline',
    visible: () => hasEditPanel(EditDragglePanelType.Outline),
    // Editing a text is the one editing mode that doesn't stand in the way; `run` leaves it before
    // the panel opens.
    enabled: () => editor().selected.num > 0 && (!editor().isEditingMode || editor().isEditingText),
    run() {
      editor().exitCanvasAllEditing();
      openEditPanel(EditDragglePanelType.Outline, QUICK_ACTION_TYPE.EXTRACT_CONROURS);
    },
  },
  /** Ends whatever is edited inside an element. */
  finishEditing: {
    labelKey: 'editor.context_menu.exit_vector_editor',
    enabled: () => editor().isEditingMode,
    // A mask has its own ending in the store; other modes are finished by the canvas, if there is
    // one.
    run: () => (editor().isEditingMask ? editor().endEditMask() : editor().canvas?.finishCurMode()),
  },
});
