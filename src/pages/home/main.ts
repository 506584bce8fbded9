import '@/platform/console-redirect';
import { createPinia } from 'pinia';
import { createApp, watch } from 'vue';
import {
  createPromiseHandler,
  EventManager,
  HOME_VIEW_EVENT,
  initSentry,
  logger,
  SETTING_CACHE_KEYS,
  setClientLang,
  trackClicks,
  useSettingsLocal,
} from '@/platform';
import { kvxUI, localization } from '@/ui';
import App from './app.vue';
import { createMessageTable, getMessageName } from './message-table';
import { useHomeStore } from './stores/home-store';

void initSentry();
trackClicks();

const pinia = createPinia().use(({ store }) => {
  store.$onAction(({ name, args }) => logger.debug('=> home', name, args));
});
const app = createApp(App).use(pinia);
const home = useHomeStore(pinia);
const mounted = createPromiseHandler();

// The host holds messages back until this script has run, so the table comes before anything that waits.
EventManager.getInstance(getMessageName).registerActionHandlers({
  ...createMessageTable(),
  async [HOME_VIEW_EVENT.SetLeftMenuActive]({ data }) {
    // The tab bar asks with this whether there is something to see.
    await mounted.promise;
    home.handleActiveMenu(data.key);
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
