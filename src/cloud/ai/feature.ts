import { defineAsyncComponent } from 'vue';
import { hasOnlineServices } from '@/platform/services/service-settings';
import { LeftPanel } from '@/project/stores/left-panel-store';
import type { Feature } from '@/project/feature';
import { aiImages } from './ai-images';

/** Pictures made, restyled and sharpened by the AI service. Without that service there is nothing of it to be seen. */
export const aiTools = (): Feature =>
  hasOnlineServices()
    ? {
        services: { aiImages },
        editorParts: {
          leftPanels: { [LeftPanel.Imagora]: defineAsyncComponent(() => import('./panel/imagora-panel.vue')) },
          dialogs: [defineAsyncComponent(() => import('./pictures/enhance-advice-modal.vue'))],
        },
        editPanels: { Enhance: defineAsyncComponent(() => import('./pictures/enhance-operation.vue')) },
      }
    : {};
