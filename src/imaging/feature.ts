import { defineAsyncComponent } from 'vue';
import type { Feature } from '@/project/feature';
import BitmapAttrs from './bitmap-attrs.vue';
import ClipMask from './clip-mask.vue';
import FilterPanel from './filters/filter-panel.vue';
import FloatingPanel from './floating-panel.vue';
import { imageCommands } from './image-commands';
import ImageAdjust from './panels/image-adjust.vue';
import PathSimplify from './panels/path-simplify.vue';
import ScreenImageProcessing from './panels/screen-image-processing.vue';

/** Work on pictures. */
export const imaging: Feature = {
  editorParts: { dialogs: [FloatingPanel, defineAsyncComponent(() => import('./tools/image-tools.vue'))] },
  // There from the start: the strip measures them to find out what fits.
  sections: {
    bitmap: { component: BitmapAttrs },
    clipMask: { component: ClipMask },
  },
  editPanels: {
    // Small, and shown the moment their button is pressed.
    ...{ ImageFiler: FilterPanel, ImageAdjust, ScreenImageProcessing, PathSimplify },
  },
  commands: imageCommands,
};
