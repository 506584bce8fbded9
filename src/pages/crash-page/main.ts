import { createApp, watch } from 'vue';
import { kvxUI, localization } from '@/pages/ui-kit';
import { useSettingsLocal } from '@/pages/shared/settings';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import App from './app.vue';

const i18n = await localization.setup();
createApp(App).use(i18n).use(kvxUI).mount('#app');
watch(useSettingsLocal(SETTING_CACHE_KEYS.SettingLangKey), language => void localization.updateLocal(language));
