/*
 * Builds the button strips of the design panel as a table keyed by section id. The strips share
 * one component and differ in their attributes: which command a button runs, and how the buttons
 * are laid out. The table is spread into the section map of sections.ts, which finds a strip by
 * its key and pairs it with a condition for showing it. The `active` and `when` entries are
 * functions that read the editor store when called, so building the table touches no store.
 */
import { PATH_CONTROL_POINT_TYPE } from '@/canvas/enums';
import type { CommandId } from '@/editor/commands';
import { QUICK_ACTION_TYPE } from '@/editor/commands/menus/menu-keys';
import { useEditorStore } from '@/project/stores/editor-store';
import { EditDragglePanelType } from '@/project/stores/edit-panel-store';
import type { Section } from '@/project/feature';
import CommandButtons, { type CommandButton } from './command-buttons.vue';

/**
 * Columns and gap stay undefined when a strip leaves them out: `AnchorType` sets 4 columns and no
 * gap, `bool` sets 2 columns and a gap of 12.
 */
const section = (buttons: CommandButton[], columns?: number, columnGap?: number): Section => ({
  component: CommandButtons,
  attrs: { buttons, columns, columnGap },
});

/** The type that all selected nodes have. */
const isNodeType = (type: PATH_CONTROL_POINT_TYPE) => () => {
  // Read anew at every call, so that the answer follows the selection of that moment.
  const { data } = useEditorStore().selected;
  // `every` is true for an empty list, so without the length check all four type buttons would be
  // active while no node is selected. Two straight nodes and one smooth one make none of them
  // active.
  return data.length > 0 && data.every(({ cpType }) => cpType === type);
};
/**
 * The type is both the button's id and the value that the selected nodes are compared with.
 * `active` gets the function itself, not its result.
 */
const nodeType = (type: PATH_CONTROL_POINT_TYPE, command: CommandId): CommandButton => ({
  id: type,
  command,
  active: isNodeType(type),
});

/** The strip offers grouping or ungrouping, whichever is more likely meant. */
const isAllGrouped = () => useEditorStore().selected.groupNum === useEditorStore().selected.num;

/** What the strip offers for shapes, paths and their nodes. */
export const pathSections: Record<string, Section> = {
  bool: section(
    [
      { id: 'union', command: 'unite' },
      { id: 'difference', command: 'subtract' },
      { id: 'intersection', command: 'intersect' },
      { id: 'xor', command: 'exclude' },
    ],
    2,
    12,
  ),
  compoundPath: section([{ id: 'compoundPathCreate', command: 'makeCompoundPath' }]),
  vector: section([
    { id: 'editVector', command: 'editNodes', labelKey: 'v2_1.edit_2' },
    { id: 'compoundPathEdit', command: 'editCompoundPath', isOptional: true },
    { id: 'releaseCompoundPath', command: 'releaseCompoundPath', isOptional: true },
  ]),

  relief: section([{ id: QUICK_ACTION_TYPE.EMBOSS_PREVIEW, command: 'relief.preview' }]),
  quickAction: section([
    { id: QUICK_ACTION_TYPE.EXTRACT_CONROURS, command: 'outline', panel: EditDragglePanelType.Outline },
    { id: QUICK_ACTION_TYPE.GROUP_PANEL, command: 'group', isOptional: true },
    { id: QUICK_ACTION_TYPE.UNGROUP_PANEL, command: 'ungroup', isOptional: true, when: isAllGrouped },
  ]),

  vectorEditAlign: section(
    [
      { id: 'alignToLeft', command: 'leftAlign' },
      { id: 'alignToVerticalCenter', command: 'horizontalAlign' },
      { id: 'alignToRight', command: 'rightAlign' },
      { id: 'alignToTop', command: 'topAlign' },
      { id: 'alignToHorizontalCenter', command: 'verticalAlign' },
      { id: 'alignToBottom', command: 'bottomAlign' },
    ],
    3,
    8,
  ),
  AnchorType: section(
    [
      nodeType(PATH_CONTROL_POINT_TYPE.STRAIGHT, 'sharpNode'),
      nodeType(PATH_CONTROL_POINT_TYPE.MIRROR_ANGLE_AND_LENGTH, 'symmetricNode'),
      nodeType(PATH_CONTROL_POINT_TYPE.NO_MIRRORING, 'freeNode'),
      nodeType(PATH_CONTROL_POINT_TYPE.MIRROR_ANGLE, 'smoothNode'),
    ],
    4,
  ),
  vectorEditTools: section([
    { id: 'simplify', command: 'simplify', panel: EditDragglePanelType.PathSimplify },
    { id: 'cutting', command: 'scissors' },
    { id: 'cutting', command: 'endScissors' },
  ]),
};
