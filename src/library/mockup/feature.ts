import { defineAsyncComponent } from 'vue';
import type { Feature } from '@/project/feature';
import { useMockupStore } from './mockup-store';

/** Shows a design on garments and bags before it is printed. */
export const mockups: Feature = {
  services: {
    dialogs: {
      get mockupVisible() {
        return useMockupStore().mockupModalVisible;
      },
      endMockup: () => useMockupStore().endMockup(),
    },
  },
  editorParts: {
    besidePrint: [defineAsyncComponent(() => import('./mockup-button.vue'))],
    dialogs: [defineAsyncComponent(() => import('./dialog/mockup-modal.vue'))],
  },
};
