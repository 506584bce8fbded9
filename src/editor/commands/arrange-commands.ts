/*
 * Builds the commands that reorder, align, distribute and flip the selection. Each belongs to a
 * group, which decides how many things must be selected and which method of the editor store does
 * the work. `arrange` binds the group first and then takes the key, label, icon and hotkey of a
 * single command. The key serves twice: it is the argument of the operation and the name under
 * which the edit cap store may forbid it.
 */
import { ALIGN_TYPE, CHANGE_LAYER_TYPE, FLIP_TYPE } from '@/canvas/enums';
import type { HotkeyName } from '@/platform/hotkeys';
import { useEditCapStore } from '@/project/stores/edit-cap-store';
import { useEditorStore } from '@/project/stores/editor-store';
import type { TextKey } from '@/texts';
import type { IconName } from '@/ui/icons';
import { defineCommands, type Command } from '@/project/command';
import { canAlignNodes } from './node-commands';

/** How many things have to be selected. */
export const actionSelectedLimitMap = { layer: 1, align: 1, distributed: 3, flip: 1 } as const;
export type ArrangeGroup = keyof typeof actionSelectedLimitMap;

/**
 * The stores are fetched inside the functions, since the tables here are built on import, when no
 * Pinia need be active yet. Distributing goes through `alignGraphics` like aligning; it is a group
 * of its own because it needs more things selected.
 */
const operations: Record<ArrangeGroup, (key: string) => void> = {
  layer: key => useEditorStore().layerOperation(key),
  align: key => useEditorStore().alignGraphics(key),
  distributed: key => useEditorStore().alignGraphics(key),
  flip: key => useEditorStore().flipOperation(key as 'flipX' | 'flipY'),
};

/**
 * With two things selected, `align` (1) passes the limit and `distributed` (3) doesn't. Changing
 * the layer is the one group that is allowed even when the selection isn't free.
 */
export const isArrangeGroupEnabled = (group: ArrangeGroup): boolean =>
  useEditorStore().selected.num >= actionSelectedLimitMap[group] &&
  (group === 'layer' || useEditorStore().isSelectionFree());

const arrange =
  (group: ArrangeGroup) =>
  (key: string, labelKey: TextKey, icon: IconName, hotkey: HotkeyName): Command => ({
    labelKey,
    icon,
    hotkey,
    // Only an explicit false from the edit cap store forbids the command; undefined leaves it
    // enabled. While a vector is edited, `canAlignNodes` has to agree as well, and that holds for
    // all four groups.
    enabled: () =>
      isArrangeGroupEnabled(group) &&
      useEditCapStore().getEnabledByMenuKey(key) !== false &&
      (!useEditorStore().isEditingVector || canAlignNodes()),
    // Doesn't ask `enabled` again, so whoever calls it has to do so first.
    run: () => operations[group](key),
  });
const layer = arrange('layer');
const align = arrange('align');
const distribute = arrange('distributed');
const flip = arrange('flip');
const { TOP, DOWN, UP, END } = CHANGE_LAYER_TYPE;

export const arrangeCommands = defineCommands({
  frontLayer: layer(TOP, 'editor.operation.layer_top', 'editor-zorder-top', 'BringToFront'),
  backwardLayer: layer(DOWN, 'editor.operation.layer_down', 'editor-zorder-lower', 'SendBackward'),
  forwardLayer: layer(UP, 'editor.operation.layer_up', 'editor-zorder-upper', 'BringForward'),
  backLayer: layer(END, 'editor.operation.layer_end', 'editor-zorder-bottom', 'SendToBack'),

  leftAlign: align(ALIGN_TYPE.LEFT, 'editor.operation.align_left', 'editor-sort-left', 'AlignLeft'),
  horizontalAlign: align(
    ALIGN_TYPE.VERTICAL_CENTER,
    'editor.operation.align_horizontal',
    'editor-sort-horizon-center',
    'AlignHorizontalCenter',
  ),
  rightAlign: align(ALIGN_TYPE.RIGHT, 'editor.operation.align_right', 'editor-sort-right', 'AlignRight'),
  topAlign: align(ALIGN_TYPE.TOP, 'editor.operation.align_top', 'editor-sort-top', 'AlignTop'),
  verticalAlign: align(
    ALIGN_TYPE.HORIZONTAL_CENTER,
    'editor.operation.align_vertical',
    'editor-sort-vertical-center',
    'AlignVerticalCenter',
  ),
  bottomAlign: align(ALIGN_TYPE.BOTTOM, 'editor.operation.align_bottom', 'editor-sort-bottom', 'AlignBottom'),
  alignCenter: align(ALIGN_TYPE.ALIGN_CENTER, 'editor.operation.align_center', 'editor-sort-center', 'AlignCenter'),

  horizontalDistribute: distribute(
    ALIGN_TYPE.HORIZONTAL_DISTRIBUTE,
    'editor.operation.distributed_horizontal',
    'editor-align-between',
    'DistributeHorizontal',
  ),
  verticalDistribute: distribute(
    ALIGN_TYPE.VERTICAL_DISTRIBUTE,
    'editor.operation.distributed_vertical',
    'editor-align-center',
    'DistributeVertical',
  ),

  horizontallyFlip: flip(
    FLIP_TYPE.FLIP_X,
    'editor.operation.flip_horizontal',
    'editor-reverse-horizon',
    'FlipHorizontal',
  ),
  verticallyFlip: flip(FLIP_TYPE.FLIP_Y, 'editor.operation.flip_vertical', 'editor-reverse-vertical', 'FlipVertical'),
});
/**
 * Derived from the table, so a command added there becomes a valid id by itself.
 */
export type ArrangeCommandId = keyof typeof arrangeCommands;
