/*
 * Ties the language setting, the hotkeys and the opening of the tab to one component. It must be
 * called during setup, where the mount hooks can register. Hotkeys work from then until just
 * before unmounting; the tab opens after mounting, and its failure is only logged.
 */
import { onBeforeUnmount, onMounted } from 'vue';
import { hotkeyPlugin } from '@/editor/commands/hotkeys';
import { logger } from '@/platform/logger';
import { useSettingsLocal } from '@/platform/settings';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import { useLocaleStore } from '@/project/stores/locale-store';
import { openTab } from './open-tab';

/** What begins and ends with the page of a project. */
export function usePageLife() {
  const locale = useLocaleStore();
  useSettingsLocal(SETTING_CACHE_KEYS.SettingLangKey, language => {
    if (language) void locale.updateLangKey(language);
  });

  const removeHotkeys = hotkeyPlugin();
  onMounted(() => void openTab().catch(error => logger.error('=> editor page', error)));
  onBeforeUnmount(removeHotkeys);
}
