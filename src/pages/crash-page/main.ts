import { createApp, watch } from 'vue';
import { useSettingsLocal } from '@/platform/settings';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import { kvxUI, localization } from '@/ui';
import App from './app.vue';

const i18n = await localization.setup();
createApp(App).use(i18n).use(kvxUI).mount('#app');
watch(useSettingsLocal(SETTING_CACHE_KEYS.SettingLangKey), language => void localization.updateLocal(language));
