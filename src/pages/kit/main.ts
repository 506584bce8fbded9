/*
 * Starts the page's Vue application once its localization is set up.
 */
import { createApp } from 'vue';
import { kvxUI, localization } from '@/ui';
import App from './app.vue';

const i18n = await localization.setup();
createApp(App).use(i18n).use(kvxUI).mount('#app');
