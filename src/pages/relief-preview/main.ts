/*
 * Mounts the relief preview once the localization has been set up.
 */
import '@/platform/console-redirect';
import { createApp } from 'vue';
import { kvxUI, localization } from '@/ui';
import App from './app.vue';

createApp(App)
  .use(await localization.setup())
  .use(kvxUI)
  .mount('#app');
