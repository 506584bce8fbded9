import { defineAsyncComponent } from 'vue';
import type { Feature } from '@/project/feature';
import FloatingPanel from './floating-panel.vue';
import { imageCommands } from './image-commands';

/** Work on pictures. */
export const imaging: Feature = {
  editorParts: { dialogs: [FloatingPanel, defineAsyncComponent(() => import('./tools/image-tools.vue'))] },
  sections: {
    bitmap: { component: defineAsyncComponent(() => import('./bitmap-attrs.vue')) },
    clipMask: { component: defineAsyncComponent(() => import('./clip-mask.vue')) },
  },
  editPanels: {
    ImageAdjust: defineAsyncComponent(() => import('./panels/image-adjust.vue')),
    ScreenImageProcessing: defineAsyncComponent(() => import('./panels/screen-image-processing.vue')),
    PathSimplify: defineAsyncComponent(() => import('./panels/path-simplify.vue')),
  },
  commands: imageCommands,
};
