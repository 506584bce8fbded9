import '@/platform/console-redirect';
import { createPinia } from 'pinia';
import { createApp, watch } from 'vue';
import { trackClicks } from '@/platform/analytics/click-tracking';
import { initSentry } from '@/platform/analytics/error-reports';
import { createPromiseHandler } from '@/platform/async';
import { EventManager } from '@/platform/event-manager';
import { logger } from '@/platform/logger';
import { setClientLang } from '@/platform/services/environment';
import { useSettingsLocal } from '@/platform/settings';
import { getMessageName } from '@/platform/web-commands';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import { HOME_VIEW_EVENT } from '@/protocol/view-events';
import { setUpAccount } from '@/cloud/account';
import { kvxUI, localization } from '@/ui';
import App from './app.vue';
import { createMessageTable } from './message-table';
import { useSiderStore } from './sider/sider-store';
import { useEmbedPageStore } from './stores/embed-page-store';
import { useHomeStore } from './stores/home-store';

void initSentry();
trackClicks();
setUpAccount();

const pinia = createPinia().use(({ store }) => {
  store.$onAction(({ name, args }) => logger.debug('=> home', name, args));
});
const app = createApp(App).use(pinia);
const home = useHomeStore(pinia);
const mounted = createPromiseHandler();

// The host holds messages back until this script has run, so the table comes before anything that waits.
EventManager.getInstance(getMessageName).registerActionHandlers({
  ...createMessageTable(),
  [HOME_VIEW_EVENT.AwaitHome]: () => mounted.promise,
  async [HOME_VIEW_EVENT.SetLeftMenuActive]({ data }) {
    await mounted.promise;
    // A web page may lie over it.
    const page = useEmbedPageStore();
    if (page.embedPageVisible) page.closeEmbedPage();
    useSiderStore().handleActiveMenu(data.key);
  },
});

app.use(await localization.setup()).use(kvxUI);
const language = useSettingsLocal(SETTING_CACHE_KEYS.SettingLangKey);
home.lang = language.value;
watch(language, lang => {
  home.lang = lang;
  setClientLang(lang);
  localization.updateLocal(lang).catch((error: unknown) => logger.error('=> language', error));
});
app.mount('#app');
mounted.resolve();
