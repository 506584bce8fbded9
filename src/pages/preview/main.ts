/*
 * Mounts the page only after the localization is set up, then hands later changes of the language
 * setting on to it.
 */
import '@/platform/console-redirect';
import { createApp, watch } from 'vue';
import { useSettingsLocal } from '@/platform/settings';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import { kvxUI, localization } from '@/ui';
import App from './app.vue';

createApp(App)
  .use(await localization.setup())
  .use(kvxUI)
  .mount('#app');
watch(useSettingsLocal(SETTING_CACHE_KEYS.SettingLangKey), language => void localization.updateLocal(language));
