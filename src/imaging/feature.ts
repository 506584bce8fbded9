import { defineAsyncComponent } from 'vue';
import type { Feature } from '@/project/feature';
import FilterPanel from './filters/filter-panel.vue';
import FloatingPanel from './floating-panel.vue';
import { imageCommands } from './image-commands';
import ImageAdjust from './panels/image-adjust.vue';
import PathSimplify from './panels/path-simplify.vue';
import ScreenImageProcessing from './panels/screen-image-processing.vue';

/** Work on pictures. */
export const imaging: Feature = {
  editorParts: { dialogs: [FloatingPanel, defineAsyncComponent(() => import('./tools/image-tools.vue'))] },
  sections: {
    bitmap: { component: defineAsyncComponent(() => import('./bitmap-attrs.vue')) },
    clipMask: { component: defineAsyncComponent(() => import('./clip-mask.vue')) },
  },
  editPanels: {
    // Small, and shown the moment their button is pressed.
    ...{ ImageFiler: FilterPanel, ImageAdjust, ScreenImageProcessing, PathSimplify },
  },
  commands: imageCommands,
};
