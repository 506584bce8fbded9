/*
 * Defines the commands for the nodes of a path: four that set the node type, one that opens the
 * simplify panel and two that switch the scissors. They keep no state of their own but ask the
 * editor store at each call, so their answers follow the current mode. `visible` ties them to
 * vector editing, and since `isCommandEnabled` checks it too, `runCommand` doesn't run them
 * outside that mode.
 */
import { PATH_CONTROL_POINT_TYPE, VectorModel } from '@/canvas/enums';
import { gtmButtonClickCustom } from '@/platform/analytics/application-events';
import { gtmAnchorTypeChange } from '@/platform/analytics/editor-events';
import { useEditorStore } from '@/project/stores/editor-store';
import { EditDragglePanelType } from '@/project/stores/edit-panel-store';
import { defineCommands, type Command } from '@/project/command';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { TextKey } from '@/texts';
import type { IconName } from '@/ui/icons';
import { hasEditPanel, openEditPanel } from '@/project/open-edit-panel';

const editor = () => useEditorStore();
/**
 * Without data of a sub-mode this is false.
 */
const isCutting = () => Boolean(editor().subOpModeOtherData?.isCutting);
const isDrawing = () => editor().subOpModeOtherData?.mode === VectorModel.ADD;

/** Handles of a curve have no place that could be aligned. */
export const canAlignNodes = (): boolean =>
  !isDrawing() && !isCutting() && editor().selected.data.every(({ type }) => type !== DISPLAY_TYPE.CONTROL_POINT);

/**
 * Makes the four type commands alike, so they differ in type, label and icon alone. They need a
 * selected node and rest while the scissors are in use.
 */
const nodeType = (type: PATH_CONTROL_POINT_TYPE, labelKey: TextKey, icon: IconName): Command => ({
  labelKey,
  icon,
  visible: () => editor().isEditingVector,
  enabled: () => editor().selected.num > 0 && !isCutting(),
  run() {
    editor().changeAnchorType(type);
    gtmAnchorTypeChange({ type });
  },
});

/**
 * Serves both scissors commands. `isCutting` is asked again after the switch, so the click is
 * reported when cutting begins and not when it ends.
 */
function toggleScissors(): void {
  editor().updateCuttingToolStatus(!isCutting());
  editor().toggleCuttingToolAble();
  if (isCutting()) gtmButtonClickCustom({ name: 'Cutting', source: 'rightPanel' });
}

/** While the nodes of a path are edited. */
export const nodeCommands = defineCommands({
  sharpNode: nodeType(
    PATH_CONTROL_POINT_TYPE.STRAIGHT,
    'editor.vector_editor.sharp_corner',
    'editor-anchor-right-angle',
  ),
  symmetricNode: nodeType(
    PATH_CONTROL_POINT_TYPE.MIRROR_ANGLE_AND_LENGTH,
    'editor.vector_editor.perfect_symmetry',
    'editor-anchor-symmetry',
  ),
  freeNode: nodeType(
    PATH_CONTROL_POINT_TYPE.NO_MIRRORING,
    'editor.vector_editor.total_asymmetry',
    'editor-anchor-asymmetry',
  ),
  smoothNode: nodeType(
    PATH_CONTROL_POINT_TYPE.MIRROR_ANGLE,
    'editor.vector_editor.angled_symmetry',
    'editor-anchor-angle-symmetry',
  ),
  simplify: {
    labelKey: 'v2_1.simplify',
    icon: 'editor-simplify-node',
    // Stays hidden where no simplify panel exists, as `run` would have nothing to open.
    visible: () => editor().isEditingVector && hasEditPanel(EditDragglePanelType.PathSimplify),
    enabled: () => !isDrawing() && !isCutting(),
    run() {
      openEditPanel(EditDragglePanelType.PathSimplify, 'simplify');
      gtmButtonClickCustom({ name: 'nodeSimplify' });
    },
  },
  scissors: {
    labelKey: 'editor.vector.cutting',
    icon: 'editor-tool-cutting',
    visible: () => editor().isEditingVector && !isCutting(),
    run: toggleScissors,
  },
  endScissors: {
    labelKey: 'editor.mode.select',
    icon: 'editor-tool-move',
    // The opposite of the condition of `scissors`, so the two take turns in one place.
    visible: () => editor().isEditingVector && isCutting(),
    run: toggleScissors,
  },
});
