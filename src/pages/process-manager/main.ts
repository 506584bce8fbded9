/*
 * Creates the Vue app from App and mounts it on #app.
 */
import { createApp } from 'vue';
import '@/pages/ui-kit/tokens.css';
import App from './app.vue';

createApp(App).mount('#app');
