import { defineAsyncComponent, markRaw } from 'vue';
import { hasOnlineServices } from '@/platform/services/service-settings';
import type { Feature } from '@/project/feature';
import { aiImages } from './ai-images';

/** Pictures made, restyled and sharpened by the AI service. Without that service there is nothing of it to be seen. */
export const aiTools = (): Feature =>
  hasOnlineServices()
    ? {
        services: { aiImages },
        editorParts: { dialogs: [defineAsyncComponent(() => import('./pictures/enhance-advice.vue'))] },
        editPanels: { Enhance: markRaw(defineAsyncComponent(() => import('./pictures/enhance-panel.vue'))) },
      }
    : {};
