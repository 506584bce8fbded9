/*
 * Starts the message page: first the client and those who listen to it, then the table of answers
 * for the host, then the interface. Loading the texts makes the module wait, so whatever must be
 * ready early stands before that. The stored machines and the state of running jobs are asked for
 * last, without holding up the page.
 */
import '@/platform/console-redirect';
import { createPinia, setActivePinia } from 'pinia';
import { createApp, watch } from 'vue';
import { initSentry } from '@/platform/analytics/error-reports';
import { EventManager } from '@/platform/event-manager';
import { logger } from '@/platform/logger';
import { useSettingsLocal } from '@/platform/settings';
import { postMessageToMain } from '@/platform/view-messages';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { localization } from '@/texts';
import { placeIconSprite } from '@/ui/icons';
import '@/ui/base.css';
import App from './app.vue';
import { followMachines } from './follow-machines';
import { createMessageTable } from './message-table';
import { useMessageCentre } from './message-store';
import { getPageClient } from './page-client';
import { tellOthers } from './tell-others';

void initSentry();

const pinia = createPinia();
// Makes stores usable outside components, as the table's callback needs, even before the
// application takes the plugin.
setActivePinia(pinia);
const client = getPageClient();
// Listens before the client is given machines or a job state, so events set off by those aren't
// missed.
tellOthers(client);

// The host holds messages back until this script has run, so the table comes before anything that waits.
EventManager.getInstance().registerActionHandlers(createMessageTable(client, () => useMessageCentre().openList()));

const app = createApp(App)
  .use(pinia)
  .use(await localization.setup());
placeIconSprite();
app.mount('#app');
// A new language is loaded into the running page, without mounting it again.
watch(useSettingsLocal(SETTING_CACHE_KEYS.SettingLangKey), lang => void localization.updateLocal(lang));

void followMachines(client);
// No answer counts as no running job.
postMessageToMain(COMMON_VIEW_EVENT.GetJobRuns)
  .then(jobRuns => client.setJobRuns(jobRuns ?? false))
  .catch((error: unknown) => logger.warn('=> running jobs', error));
