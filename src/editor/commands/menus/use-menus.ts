import { computed, onScopeDispose, ref, watch } from 'vue';
import { gtmButtonClickWithType } from '@/platform/analytics/application-events';
import { getServiceSettings } from '@/platform/services/service-settings';
import { postMessageToAllView, postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { useEditorStore, useEmbedPageStore, useLeftPanelStore } from '@/project';
import { QCanvasManager } from '@/project/canvases/registry';
import { TAB_BAR_DIALOGS } from '@/protocol/tab-bar-dialogs';
import { t } from '@/texts';
import { isCommandEnabled, type CommandId } from '..';
import { commandItem, getDividerOption, renderCheckIcon, subMenu, type MenuItem } from './menu-items';
import { ARRANGE_MENU, EDIT_MENU, FILE_MENU, MENU_KEYS, OBJECT_MENU, VIEW_MENU } from './menu-keys';

const fileMenus = (): MenuItem[] => [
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

const editMenus = (): MenuItem[] => [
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

const arrangeMenus = (): MenuItem[] => {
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
  return groups.flatMap((group, i) => [
    ...(i ? [getDividerOption()] : []),
    ...group.map(([command, row]) => commandItem(command, ARRANGE_MENU[row])),
  ]);
};

const objectMenus = (): MenuItem[] => [
  commandItem('group', OBJECT_MENU.OBJECT_GROUP),
  commandItem('ungroup', OBJECT_MENU.OBJECT_UNGROUP),
];

const viewMenus = (): MenuItem[] => {
  const editor = useEditorStore();
  const strength = (color: 'strong' | 'normal' | 'weak', key: string, label: string): MenuItem => ({
    ...{ key, id: key, label },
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

const OPENING_DELAY = 250;
const HINT_TIME = 3000;

/** Shows beside the guide's entry where it can be started again. */
function useGuideHint() {
  const panel = useLeftPanelStore();
  const isShown = ref(false);
  let timer: ReturnType<typeof setTimeout> | undefined;
  const after = (delay: number, show: boolean, then?: () => void) => {
    timer = setTimeout(() => {
      isShown.value = show;
      then?.();
    }, delay);
  };
  watch(
    () => ({ ...panel.guideLearnAgain }),
    ({ show, hasOperatedMenu }) => {
      if (hasOperatedMenu) {
        clearTimeout(timer);
        isShown.value = false;
      } else if (show) {
        clearTimeout(timer);
        after(OPENING_DELAY, true, () => after(HINT_TIME, false));
      }
    },
    { flush: 'sync' },
  );
  onScopeDispose(() => clearTimeout(timer));
  return isShown;
}

function showGuide(): void {
  const { canvas } = QCanvasManager;
  canvas?.finishCurMode();
  canvas?.updateSelectedByIds([]);
  void postMessageToAllView({ type: 'reshowGuide', from: 'project' });
}

/** The main menu, and what a choice in it does. */
export function useMenus() {
  const guideHint = useGuideHint();
  const supportCentre = getServiceSettings().site?.support;

  const menus = computed((): MenuItem[] =>
    [
      subMenu(MENU_KEYS.FILE, 'common.menu.file', fileMenus()),
      subMenu(MENU_KEYS.EDIT, 'common.menu.edit', editMenus()),
      subMenu(MENU_KEYS.ARRANGE, 'editor.v1_0.arrange', arrangeMenus()),
      subMenu(MENU_KEYS.OBJECT, 'editor.v1_0.object', objectMenus()),
      subMenu(MENU_KEYS.VIEW, 'editor.v1_0.view', viewMenus()),
      {
        key: MENU_KEYS.HELP,
        id: MENU_KEYS.HELP,
        label: t('common.menu.help'),
        show: Boolean(supportCentre),
        onSelected: () => useEmbedPageStore().openEmbedPage(supportCentre!),
      },
      { ...getDividerOption(), show: TAB_BAR_DIALOGS.guide || TAB_BAR_DIALOGS.settings },
      {
        key: MENU_KEYS.GUIDE,
        id: MENU_KEYS.GUIDE,
        show: TAB_BAR_DIALOGS.guide,
        label: t('example.detail.user_guide'),
        tooltip: { placement: 'right', content: t('v2_4.guide_kvx_settings') },
        tooltipShow: guideHint.value,
        onSelected: showGuide,
      },
      {
        key: MENU_KEYS.SETTING,
        id: MENU_KEYS.SETTING,
        show: TAB_BAR_DIALOGS.settings,
        label: t('common.menu.setting'),
        onSelected: () => postMessageToMain(COMMON_VIEW_EVENT.ToggleSetting, { status: true }),
      },
    ].filter(({ show }: MenuItem) => show !== false),
  );

  function handleAction(key: string | number, item: MenuItem): void {
    if (!item.onSelected) return;
    void item.onSelected(item);
    gtmButtonClickWithType({ name: String(key), type: 'leftMenu' });
  }

  return { menus, handleAction };
}
