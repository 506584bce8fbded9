/*
 * Builds the rows of the main menu's lists as plain data, anew at each call. The rows take their
 * label, keys and state from the command table by way of `commandItem` and `lastingItem`, while
 * text styles and grid strengths have no command here and call their own handlers. Ticks and
 * greyed parents come from store state read during the build, so a list is a snapshot and follows
 * later changes only if its caller builds it again.
 */
import { ARRANGE_MENU_KEYS } from '@/project/stores/edit-cap-store';
import { useEditorStore } from '@/project/stores/editor-store';
import { FONT_RANGES } from '@/project/text-attributes';
import { t, type TextKey } from '@/texts';
import { isCommandEnabled, type CommandId } from '..';
import { handleUpdateStyle } from '../change-texts';
import type { TextAttribute } from '../text-change';
import { commonTextStyle } from '../text-commands';
import {
  commandItem,
  getDividerOption,
  lastingItem,
  renderCheckIcon,
  subMenu,
  tidyMenu,
  type MenuItem,
} from './menu-items';
import { ARRANGE_MENU, EDIT_MENU, FILE_MENU, OBJECT_MENU, TEXT_MENU, VIEW_MENU } from './menu-keys';

/**
 * Importing an image is left out altogether while it isn't enabled, where the other rows would be
 * greyed. The `id: undefined` of "save as" does take effect: `commandItem` spreads it last, over
 * the id that it made from the key.
 */
export const fileMenus = (): MenuItem[] => [
  commandItem('newProject', FILE_MENU.FILE_NEW),
  getDividerOption(),
  commandItem('openProject', FILE_MENU.FILE_OPEN),
  ...(isCommandEnabled('importImage') ? [commandItem('importImage', FILE_MENU.FILE_IMPORT_IMAGE)] : []),
  commandItem('closeProject', FILE_MENU.FILE_CLOSE),
  getDividerOption(),
  commandItem('saveProject', FILE_MENU.FILE_SAVE),
  commandItem('saveProjectAs', FILE_MENU.FILE_SAVE_AS, { id: undefined }),
  commandItem('renameProject', FILE_MENU.FILE_RENAME),
  getDividerOption(),
  commandItem('exportSvg', FILE_MENU.FILE_EXPORT_SVG),
];

export const editMenus = (): MenuItem[] => [
  commandItem('undo', EDIT_MENU.EDIT_UNDO),
  commandItem('redo', EDIT_MENU.EDIT_REDO),
  getDividerOption(),
  commandItem('copy', EDIT_MENU.EDIT_COPY),
  commandItem('paste', EDIT_MENU.EDIT_PASTE),
  commandItem('cut', EDIT_MENU.EDIT_CUT),
  commandItem('delete', EDIT_MENU.EDIT_DELETE),
  getDividerOption(),
  commandItem('selectAll', EDIT_MENU.EDIT_SELECT_ALL),
];

export const arrangeMenus = (): MenuItem[] => {
  // Command and row name are paired by hand, and the names don't always agree: `horizontalAlign`
  // belongs to `ARRANGE_ALIGN_VERTICAL_CENTER`. The order of the groups and of their pairs is the
  // order in the menu.
  const groups: [CommandId, keyof typeof ARRANGE_MENU][][] = [
    [
      ['frontLayer', 'ARRANGE_LAYER_TOP'],
      ['backwardLayer', 'ARRANGE_LAYER_DOWN'],
      ['forwardLayer', 'ARRANGE_LAYER_UP'],
      ['backLayer', 'ARRANGE_LAYER_END'],
    ],
    [
      ['leftAlign', 'ARRANGE_ALIGN_LEFT'],
      ['horizontalAlign', 'ARRANGE_ALIGN_VERTICAL_CENTER'],
      ['rightAlign', 'ARRANGE_ALIGN_RIGHT'],
      ['topAlign', 'ARRANGE_ALIGN_TOP'],
      ['verticalAlign', 'ARRANGE_ALIGN_HORIZONTAL_CENTER'],
      ['bottomAlign', 'ARRANGE_ALIGN_BOTTOM'],
      ['alignCenter', 'ARRANGE_ALIGN_CENTER'],
    ],
    [
      ['horizontalDistribute', 'ARRANGE_ALIGN_HORIZONTAL_DISTRIBUTE'],
      ['verticalDistribute', 'ARRANGE_ALIGN_VERTICAL_DISTRIBUTE'],
    ],
    [
      ['horizontallyFlip', 'ARRANGE_REFLECT_HORIZONTAL'],
      ['verticallyFlip', 'ARRANGE_REFLECT_VERTICAL'],
    ],
  ];
  // A divider goes before each group but the first, so the four groups get three. One row name
  // gives two values: the row's key from `ARRANGE_MENU_KEYS` and its id from `ARRANGE_MENU`.
  return groups.flatMap((group, i) => [
    ...(i ? [getDividerOption()] : []),
    ...group.map(([command, row]) => commandItem(command, ARRANGE_MENU_KEYS[row], { id: ARRANGE_MENU[row] })),
  ]);
};

export const objectMenus = (): MenuItem[] => {
  const { bitmapMask } = useEditorStore().currentState;
  // The mask parent follows the store's mask state, while the boolean and compound parents look at
  // whether one of their own rows can be used.
  const canMask = bitmapMask === 'can-build' || bitmapMask === 'can-modify';
  // `subMenu` leaves `disabled` unset, so a parent that has to be greyed gets it here.
  const parent = (key: string, labelKey: TextKey, children: MenuItem[], isOn: boolean): MenuItem => ({
    ...subMenu(key, labelKey, children),
    disabled: !isOn,
  });
  // This looks at `disabled` alone. A row whose command is absent counts as off as well, since
  // `isCommandEnabled` is false for it.
  const isOn = ({ disabled }: MenuItem) => !disabled;
  // These are built before the menu because the parent's own state is worked out from them.
  const combining = [
    lastingItem('unite', OBJECT_MENU.OBJECT_BOOL_UNION),
    lastingItem('subtract', OBJECT_MENU.OBJECT_BOOL_DIFFERENCE),
    lastingItem('intersect', OBJECT_MENU.OBJECT_BOOL_INTERSECTION),
    lastingItem('exclude', OBJECT_MENU.OBJECT_BOOL_XOR),
  ];
  const compound = [
    lastingItem('makeCompoundPath', OBJECT_MENU.OBJECT_MAKE_COMPOUND_PATH),
    lastingItem('releaseCompoundPath', OBJECT_MENU.OBJECT_RELEASE_COMPOUND_PATH),
    lastingItem('editCompoundPath', OBJECT_MENU.OBJECT_EDIT_COMPOUND_PATH),
  ];
  const masks = [
    lastingItem('imaging.createMask', OBJECT_MENU.OBJECT_CREATE_MASK),
    lastingItem('imaging.releaseMask', OBJECT_MENU.OBJECT_RELEASE_MASK),
    lastingItem('imaging.editMask', OBJECT_MENU.OBJECT_EDIT_MASK),
  ];
  // Whole runs of rows may be hidden here. If nothing between the two dividers shows, they end up
  // next to each other, and `tidyMenu` drops the first and keeps the second.
  return tidyMenu([
    commandItem('group', OBJECT_MENU.OBJECT_GROUP),
    commandItem('ungroup', OBJECT_MENU.OBJECT_UNGROUP),
    parent(OBJECT_MENU.OBJECT_MASK, 'editor.v1_0.mask', masks, canMask),
    commandItem('outline', OBJECT_MENU.OBJECT_OUTLINE),
    getDividerOption(),
    lastingItem('imaging.cutout', OBJECT_MENU.OBJECT_CUTOUT_IMAGE),
    lastingItem('imaging.trace', OBJECT_MENU.OBJECT_TRACE_IMAGE),
    lastingItem('imaging.filter', OBJECT_MENU.OBJECT_FILTER_IMAGE),
    lastingItem('imaging.adjust', OBJECT_MENU.OBJECT_ADJUST_IMAGE),
    lastingItem('imaging.enhance', OBJECT_MENU.OBJECT_ENHANCE_IMAGE),
    lastingItem('imaging.crop', OBJECT_MENU.OBJECT_CROP_IMAGE),
    commandItem('relief.preview', OBJECT_MENU.OBJECT_EMBOS),
    commandItem('imaging.splitColours', OBJECT_MENU.OBJECT_SCREEN_ENGRAVING),
    getDividerOption(),
    parent(OBJECT_MENU.OBJECT_BOOL, 'editor.v1_0.boolean', combining, combining.some(isOn)),
    lastingItem('editNodes', OBJECT_MENU.OBJECT_VECTOR_EDIT),
    parent(OBJECT_MENU.OBJECT_COMPOUND_PATH, 'editor.v1_0.compound', compound, compound.some(isOn)),
  ]);
};

export const textMenus = (): MenuItem[] => {
  // Read once for the whole menu, so all ticks and greyed lists agree with each other.
  const style = commonTextStyle();
  // The tick needs strict equality. If `isUppercase` is undefined in the common style, neither
  // case row is ticked, because undefined isn't `false`.
  const choice = (key: string | number, label: string, name: TextAttribute, value: unknown): MenuItem => ({
    key,
    label,
    icon: renderCheckIcon(style?.[name] === value),
    onSelected: () => void handleUpdateStyle(name, value),
  });
  // Without a common style the list is greyed as a whole; its rows are still built, with none
  // ticked.
  const list = (key: string, labelKey: TextKey, children: MenuItem[]): MenuItem => ({
    ...subMenu(key, labelKey, children),
    disabled: style === undefined,
  });
  // A font size serves as key, label and value at once: 12 gives the number 12 as key and "12" as
  // label.
  return [
    list(
      TEXT_MENU.TEXT_FONT_SIZE,
      'editor.v1_0.size',
      FONT_RANGES.FONT_SIZE.map(fontSize => choice(fontSize, String(fontSize), 'fontSize', fontSize)),
    ),
    getDividerOption(),
    list(TEXT_MENU.TEXT_FONT_CASE, 'editor.v1_0.case', [
      choice(TEXT_MENU.TEXT_FONT_ORIGINAL_CASE, t('editor.v1_0.cancel_uppercase'), 'isUppercase', false),
      choice(TEXT_MENU.TEXT_FONT_UPPER_CASE, t('editor.v1_0.uppercase'), 'isUppercase', true),
    ]),
    list(TEXT_MENU.TEXT_FONT_ALIGNMENT, 'v2_1.alignment', [
      choice(TEXT_MENU.TEXT_FONT_ALIGN_LEFT, t('editor.display.text_align_left'), 'align', 'left'),
      choice(TEXT_MENU.TEXT_FONT_ALIGN_MIDDLE, t('editor.display.text_align_middle'), 'align', 'center'),
      choice(TEXT_MENU.TEXT_FONT_ALIGN_RIGHT, t('editor.display.text_align_right'), 'align', 'right'),
    ]),
    getDividerOption(),
    lastingItem('weldText', TEXT_MENU.TEXT_FONT_WELD),
    lastingItem('textToPath', TEXT_MENU.TEXT_FONT_COVERT_TO_PATH),
    lastingItem('splitText', TEXT_MENU.TEXT_FONT_SPILT_LETTERS),
  ];
};

export const viewMenus = (): MenuItem[] => {
  const editor = useEditorStore();
  // These rows have no command behind them, so they write to the store directly. The tick compares
  // with the colour at the time of the build.
  const strength = (color: 'strong' | 'normal' | 'weak', key: string, label: string): MenuItem => ({
    key,
    id: key,
    label,
    icon: renderCheckIcon(editor.gridOptions.color === color),
    onSelected: () => editor.updateGridColor(color),
  });
  return [
    commandItem('toggleGrid', VIEW_MENU.VIEW_TOGGLE_GRID),
    getDividerOption(),
    strength('strong', VIEW_MENU.VIEW_GRID_BOLD, t('editor.v1_0.dark')),
    strength('normal', VIEW_MENU.VIEW_GRID_NORMAL, t('editor.v1_0.medium')),
    strength('weak', VIEW_MENU.VIEW_GRID_LIGHT, t('editor.v1_0.light')),
  ];
};
