/*
 * Chooses the menu for a right-click on the canvas from the state of the editor: a ruler guide, an
 * edited vector, an empty selection or a selected one, in that order. canvasMenu makes the paste
 * row once, bound to the place of the click, and hands it to the menu for blank canvas or for a
 * selection. The selection's menu also holds a list of the objects under the pointer, made from
 * the editor's tree, through which one of them can be highlighted or selected instead.
 */
import { h } from 'vue';
import type { PointLike } from '@/geometry/point';
import type { ElementRecord } from '@/canvas/model/record';
import type { TreeNode } from '@/canvas/q-canvas/object-tree';
import { EDIT_MODE } from '@/canvas/enums';
import { hotkeyTextOf } from '@/editor/commands';
import { getDividerOption, tidyMenu, type MenuItem } from '@/editor/commands/menus/menu-items';
import { useEditorStore } from '@/project/stores/editor-store';
import { t } from '@/texts';
import { sameAttributeRows } from '../colours/same-attribute-rows';
import type { ObjectRow } from './object-row';
import { arrangeRow, compoundPathRows, contextItem, layerRows, maskRows } from './selection-rows';
import SubContextMenu from './sub-context-menu.vue';

interface Surroundings {
  /** Where the pointer was in the window. */
  point: PointLike;
  isOnRuler: boolean;
  /**
   * Called by rows that are rendered as components, which close the menu themselves after a click.
   */
  close(): void;
}

/**
 * The height of one row that the object list is given as its nodeHeight.
 */
const ctxNodeHeight = 32;

interface PointedRow extends ObjectRow {
  /** What a click on the row selects. */
  elements: string[];
  /**
   * Set on group rows only; a click uses it to tell a group from an element.
   */
  group?: string;
}

/**
 * Turns an element into a list row. The id serves as key and as the only thing a click selects, so
 * each node passed here needs an id and a type.
 */
const toRow = (node: ElementRecord, isChild: boolean): PointedRow => {
  const { id, name, type, selected, isCompoundPath, text } = node;
  const { enableTransform, lockState, visible, visibleState } = node;
  return {
    key: id!,
    value: name ?? '',
    elements: [id!],
    type: type!,
    selected,
    isCompoundPath,
    text,
    isChild,
    enableTransform,
    lockState,
    visible,
    visibleState,
  };
};

/** What lies under the pointer, groups followed by their members. */
const pointedRows = (tree: readonly TreeNode[]): PointedRow[] =>
  tree.flatMap(node => {
    // A node without children is a plain element at the top level.
    if (!node.children) return toRow(node, false);
    const { groupTag, groupName, selected, enableTransform, visible } = node;
    // The group's own row selects allChildren where the node has them, else children, while the
    // rows below it show children alone. So a click on the group can select more than the list
    // shows.
    const group: PointedRow = {
      key: groupTag!,
      group: groupTag,
      value: groupName as string,
      type: 'GROUP',
      selected,
      enableTransform,
      visible,
      elements: (node.allChildren ?? node.children).flatMap(({ id }) => id ?? []),
    };
    return [group, ...node.children.map(member => toRow(member, true))];
  });

function pointedMenu(close: () => void): MenuItem[] {
  const editor = useEditorStore();
  // Read once, when the menu is built; the render function below reuses these rows at each
  // drawing.
  const rows = pointedRows(editor.contextDisplayObjects);
  // With nothing under the pointer there is no submenu at all, rather than an empty one.
  if (!rows.length) return [];
  const list = () =>
    h(SubContextMenu, {
      class: 'context-menu__objects',
      options: rows,
      nodeHeight: ctxNodeHeight,
      isShowStatusIcon: !editor.isEditingCompoundPath,
      // A group row highlights all of its elements at once, as its list holds their ids.
      onMenuMouseEnter: row => editor.canvas?.highlightDisplays((row as PointedRow).elements),
      onMenuMouseLeave: () => editor.canvas?.resetHighlightDisplays(),
      onMenuMouseClick(row) {
        const { elements, group } = row as PointedRow;
        // Clears the highlight itself, since the menu goes away beneath the pointer and a leave
        // event can't be counted on.
        editor.canvas?.resetHighlightDisplays();
        // A group is selected by its members together with its tag; for a single element the list
        // of tags is empty.
        editor.canvas?.updateSelectedByIds(elements, group ? [group] : []);
        close();
      },
    });
  return [
    {
      key: 'objectList',
      id: 'objectList_context',
      label: t('editor.context_menu.select_object'),
      children: [{ key: 'objects', type: 'render', render: list }],
    },
  ];
}

/**
 * A function, so that each menu gets a row of its own; it is used for vector editing and for
 * compound paths.
 */
const done = () => contextItem('finishEditing', 'exitVectorEditor', 'exitVectorEdit');

const blankMenu = (paste: MenuItem): MenuItem[] => {
  const editor = useEditorStore();
  const isDrawing = editor.opMode === EDIT_MODE.PEN;
  const { isEditingCompoundPath, isEditingMask } = editor;
  // Spreads the paste row into a new object, so the one passed in stays unchanged. It has no id
  // here and is disabled during pen drawing and mask editing.
  return [
    { ...paste, id: undefined, disabled: isDrawing || isEditingMask },
    contextItem('selectAll', 'selectAll', undefined, { disabled: isDrawing }),
    contextItem('zoomIn', 'zoomIn', undefined, { show: !isEditingCompoundPath }),
    contextItem('zoomOut', 'zoomOut', undefined, { show: !isEditingCompoundPath }),
    contextItem('toggleGrid', 'gridVisible'),
    contextItem('showHidden', 'showInvisible', undefined, { show: !isEditingMask && !isEditingCompoundPath }),
    getDividerOption(),
    contextItem('hideBackground', 'hideBackground'),
    contextItem('showBackground', 'showBackground'),
    contextItem('deletePhoto', 'deleteLocalPic'),
    getDividerOption(),
    ...(isEditingCompoundPath ? [done()] : []),
  ];
};

function selectionMenu(paste: MenuItem, close: () => void): MenuItem[] {
  const editor = useEditorStore();
  const clipboard = [contextItem('cut', 'cut', 'cut_context'), contextItem('copy', 'copy', 'copy_context'), paste];
  // While text is being edited, only cut, copy and paste are offered; the rows for whole objects
  // are left out.
  if (editor.isEditingText) return clipboard;
  const common = [
    ...clipboard,
    contextItem('delete', 'delete', 'delete_context'),
    getDividerOption(),
    ...pointedMenu(close),
  ];
  // Inside a compound path the menu ends with the row that finishes editing, before the rows for
  // grouping, masks and layers.
  if (editor.isEditingCompoundPath) return [...common, getDividerOption(), done()];
  return [
    ...common,
    ...sameAttributeRows(),
    arrangeRow(),
    getDividerOption(),
    contextItem('group', 'group', 'group_context'),
    contextItem('ungroup', 'ungroup', 'ungroup_context'),
    contextItem('lock', 'lock', 'lock_context'),
    contextItem('toggleVisible', 'visible', 'visible_panel'),
    contextItem('textToPath', 'toPath', 'toPath'),
    contextItem('splitText', 'splitText', 'splitText'),
    ...compoundPathRows(),
    ...maskRows('context'),
    contextItem('leadLines.remove', 'delTangentLine', 'delete_tangent_line'),
    getDividerOption(),
    contextItem('exportSelectedSvg', 'exportSVG', undefined, { suffix: hotkeyTextOf('exportSvg') }),
    ...layerRows(close),
  ];
}

/** What a right-click on the canvas offers. */
export function canvasMenu({ point, isOnRuler, close }: Surroundings): MenuItem[] {
  const editor = useEditorStore();
  // Passes its own handler, so that the content is pasted at the point of the right-click.
  const paste = contextItem('paste', 'paste', 'paste_context', { onSelected: () => editor.editorPaste(point) });
  // The first case that holds wins: an active guide brings up the guide rows even when elements
  // are selected.
  if (editor.rulerGuideActive)
    return tidyMenu([
      contextItem('deleteGuide', 'removeActiveRulerGuide', 'removeActiveRulerGuide', { show: !isOnRuler }),
      contextItem('deleteAllGuides', 'removeAllRulerGuide', 'removeAllRulerGuide'),
    ]);
  if (editor.isEditingVector) return [done()];
  // Editing a mask gives the blank canvas's menu although something may be selected, so no row
  // there can cut, group or delete it.
  if (!editor.selected.num || editor.isEditingMask) return tidyMenu(blankMenu(paste));
  return tidyMenu(selectionMenu(paste, close));
}
