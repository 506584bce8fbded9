/*
 * Builds the menu for a row of the object list from the editor's current selection, not from the
 * row itself, about which it knows only whether it is a group. So the row has to be selected
 * before this is called. Most rows are commands; rename is handed back to the list through its
 * callback.
 */
import { getDividerOption, tidyMenu, type MenuItem } from '@/editor/commands/menus/menu-items';
import { useEditorStore } from '@/project/stores/editor-store';
import { t } from '@/texts';
import { arrangeRow, compoundPathRows, contextItem, layerRows, maskRows } from './selection-rows';

interface MenuRow {
  isGroupRow: boolean;
  rename(): void;
  close(): void;
}

/** What a right-click on a row of the object list offers. */
export function objectListMenu({ isGroupRow, rename, close }: MenuRow): MenuItem[] {
  const editor = useEditorStore();
  const { num, data, groupNum } = editor.selected;
  // With nothing selected, the menu is empty.
  if (!num) return [];
  // Exactly one element and no group, so that a name can belong to it.
  const isOne = data.length === 1 && groupNum === 0;
  // A group counts as one in num however many elements are in data: num 1 with groupNum 1 is a
  // single group. Renaming it also needs the click to be on the group's row, not on a member's.
  const isOneGroup = num === 1 && groupNum === 1 && isGroupRow;
  return tidyMenu([
    contextItem('cut', 'cut', 'cut_layer'),
    contextItem('copy', 'copy', 'copy_layer'),
    contextItem('paste', 'paste', 'paste_layer'),
    contextItem('delete', 'delete', 'delete_layer'),
    getDividerOption(),
    arrangeRow(),
    getDividerOption(),
    {
      key: 'rename',
      id: 'rename_layer',
      show: isOne || isOneGroup,
      label: t('editor.context_menu.rename'),
      onSelected: rename,
    },
    contextItem('group', 'group', 'group_layer'),
    contextItem('ungroup', 'ungroup', 'ungroup_layer'),
    contextItem('lock', 'lock', 'lock_layer'),
    contextItem('toggleVisible', 'visible', 'visible_layer'),
    ...compoundPathRows(),
    ...maskRows('layer'),
    getDividerOption(),
    contextItem('exportSelectedSvg', 'exportSVG', undefined, { suffix: undefined }),
    ...layerRows(close),
  ]);
}
