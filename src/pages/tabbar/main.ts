import '@/platform/console-redirect';
import { createPinia } from 'pinia';
import { createApp } from 'vue';
import { trackClicks } from '@/platform/analytics/click-tracking';
import { initSentry } from '@/platform/analytics/error-reports';
import { getOpenAppArgs, openFile, startByUrlScheme } from '@/platform/bridge';
import { EventManager } from '@/platform/event-manager';
import { logger } from '@/platform/logger';
import { setClientLang } from '@/platform/services/environment';
import { useSettingsLocal } from '@/platform/settings';
import { postMessageToAllView, postMessageToMain } from '@/platform/view-messages';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import { MAIN_PROCESS_EVENT } from '@/protocol/view-events';
import { setUpAccount } from '@/cloud/account';
import { checkExtUpdate } from '@/devices/check-ext-update';
import { ExtIndexDBWrapper } from '@/devices/used-devices';
import { kvxUI, localization } from '@/ui';
import App from './app.vue';
import { getGroupedFontList } from './fonts';
import { useMaterialStore } from './materials/material-store';
import { createMessageTable } from './message-table';
import { restoreProjects } from './recovery';
import { useCommonStore } from './stores/common-store';
import { useGuideStore } from './stores/guide-store';
import { useSettingsStore } from './stores/settings-store';

void initSentry();
trackClicks();
setUpAccount();

const pinia = createPinia().use(({ store }) => {
  store.$onAction(({ name, args }) => logger.debug('=> common', name, args));
});
const app = createApp(App).use(pinia);
const common = useCommonStore(pinia);

let opening: Promise<unknown> = Promise.resolve();
/** What comes from outside is opened one after the other, and waits for nothing but the user's answers. */
const openInTurn = (open: () => Promise<unknown>) => {
  opening = opening.then(open).catch((error: unknown) => logger.error('=> open', error));
};

// The host holds messages back until this script has run, so the table comes before anything that waits.
EventManager.getInstance().registerActionHandlers(createMessageTable());
openFile?.setOpenFileHandle(path => path && openInTurn(() => common.openByFile(path)));
startByUrlScheme?.setUrlSchemeHandle(link => link && openInTurn(() => common.openByScheme(link)));
void postMessageToMain(MAIN_PROCESS_EVENT.ENABLE_CUSTOM_HMR, { enable: false });

const applyLanguage = async (language: string) => {
  const used = await localization.updateLocal(language);
  const i18nData = await localization.getMessagesByLocal(used);
  // Another language may have been chosen while this one was loading.
  if (language !== chosenLanguage.value) return;
  setClientLang(language);
  await postMessageToMain(MAIN_PROCESS_EVENT.UpdateLanguage, { langKey: language, i18nData });
  await postMessageToAllView({ action: 'LanguageChange', value: language });
};

/** Reading the computer's fonts keeps a processor busy: what the user sees comes first. */
const loadFonts = () => {
  const delay = Math.max(0, Number(localStorage.getItem('FontListInitDelay')) || 0);
  logger.info('=> FontList init load after', delay);
  const load = () => getGroupedFontList().catch((error: unknown) => logger.error('=> FontList', error));
  setTimeout(() => requestIdleCallback(() => void load(), { timeout: 5000 }), delay);
};

const openWhatWasAskedFor = async () => {
  const { schemeUrl, filePath } = getOpenAppArgs() ?? {};
  logger.info('=> openAppArgs', { filePath, hasLink: Boolean(schemeUrl) });
  if (schemeUrl || filePath) useGuideStore().ignoreWelcome = true;
  // The file or link of this start gives way to projects that the user wants back.
  const restored = restoreProjects();
  useGuideStore().loadersCache = restored;
  if (await restored) return;
  if (filePath) await common.openByFile(filePath);
  if (schemeUrl) await common.openByScheme(schemeUrl);
  checkExtUpdate({ shouldCheckUpdate: true, isAutoUpdateExt: useSettingsStore().autoUpdateDeviceExt }).catch(
    (error: unknown) => logger.warn('=> check for packages', error),
  );
};

app.use(await localization.setup()).use(kvxUI);
const chosenLanguage = useSettingsLocal(
  SETTING_CACHE_KEYS.SettingLangKey,
  language => void applyLanguage(language).catch((error: unknown) => logger.error('=> language', error)),
);
useSettingsStore().UpdateLangOptions();
app.mount('#app');
loadFonts();
ExtIndexDBWrapper.getInstance()
  .takeOverFormer()
  .catch((error: unknown) => logger.error('=> machines of an earlier version', error));
useMaterialStore()
  .updateCommonLocalMaterial()
  .catch((error: unknown) => logger.error('=> materials', error));
openInTurn(openWhatWasAskedFor);
