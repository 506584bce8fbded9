import { createApp } from 'vue';
import '@/ui/tokens.css';
import App from './app.vue';

createApp(App).mount('#app');
