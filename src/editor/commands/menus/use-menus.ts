/*
 * Joins the lists into the main menu and runs what is chosen there. `menus` is computed, so it is
 * built again when reactive state that the lists or the guide hint read has changed. A choice
 * comes back through `handleAction`, which calls the row's own `onSelected` and then reports the
 * click.
 */
import { computed } from 'vue';
import { gtmButtonClickWithType } from '@/platform/analytics/application-events';
import { getServiceSettings } from '@/platform/services/service-settings';
import { postMessageToAllView, postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { QCanvasManager } from '@/project/canvases/registry';
import { useEmbedPageStore } from '@/project/stores/embed-page-store';
import { t } from '@/texts';
import { useGuideHint } from './guide-hint';
import { getDividerOption, subMenu, type MenuItem } from './menu-items';
import { MENU_KEYS } from './menu-keys';
import { arrangeMenus, editMenus, fileMenus, objectMenus, textMenus, viewMenus } from './menu-lists';

/** The main menu, and what a choice in it does. */
export function useMenus() {
  const guideHint = useGuideHint();
  // Read once for each call of `useMenus`; a later change of the settings doesn't reach the help
  // row.
  const supportCentre = getServiceSettings().site?.support;

  const menus = computed((): MenuItem[] =>
    [
      subMenu(MENU_KEYS.FILE, 'common.menu.file', fileMenus()),
      subMenu(MENU_KEYS.EDIT, 'common.menu.edit', editMenus()),
      subMenu(MENU_KEYS.ARRANGE, 'editor.v1_0.arrange', arrangeMenus()),
      subMenu(MENU_KEYS.OBJECT, 'editor.v1_0.object', objectMenus()),
      subMenu(MENU_KEYS.TEXT, 'editor.v1_0.text', textMenus()),
      subMenu(MENU_KEYS.VIEW, 'editor.v1_0.view', viewMenus()),
      {
        key: MENU_KEYS.HELP,
        id: MENU_KEYS.HELP,
        label: t('common.menu.help'),
        show: Boolean(supportCentre),
        // The assertion holds because the filter below drops this row when there is no address.
        onSelected: () => useEmbedPageStore().openEmbedPage(supportCentre!),
      },
      getDividerOption(),
      {
        key: MENU_KEYS.GUIDE,
        id: MENU_KEYS.GUIDE,
        label: t('example.detail.user_guide'),
        tooltip: { placement: 'right', content: t('v2_4.guide_kvx_settings') },
        tooltipShow: guideHint.value,
        onSelected: showGuide,
      },
      {
        key: MENU_KEYS.SETTING,
        id: MENU_KEYS.SETTING,
        label: t('common.menu.setting'),
        onSelected: () => postMessageToMain(COMMON_VIEW_EVENT.ToggleSetting, { status: true }),
      },
    ].filter(({ show }: MenuItem) => show !== false),
  );

  // A row without a handler, such as the parent of a list, does nothing and isn't counted. The
  // handler is started first and not waited for, so the report doesn't tell whether it succeeded.
  function handleAction(key: string | number, item: MenuItem): void {
    if (!item.onSelected) return;
    void item.onSelected(item);
    gtmButtonClickWithType({ name: String(key), type: 'leftMenu' });
  }

  return { menus, handleAction };
}

function showGuide(): void {
  const { canvas } = QCanvasManager;
  // The current mode is finished and the selection emptied before the views are told to show the
  // guide.
  canvas?.finishCurMode();
  canvas?.updateSelectedByIds([]);
  void postMessageToAllView({ type: 'reshowGuide', from: 'project' });
}
