import { defineAsyncComponent } from 'vue';
import type { Feature } from '@/project/feature';
import BitmapAttrs from './bitmap-attrs.vue';
import ClipMask from './clip-mask.vue';
import FilterPanel from './filters/filter-panel.vue';
import DisplayEditDragglePanel from './display-edit-draggle-panel.vue';
import { imageCommands } from './image-commands';
import ImageAdjust from './panels/image-adjust.vue';
import SimplifyModal from './panels/simplify-modal.vue';
import ScreenImageProcessing from './panels/screen-image-processing.vue';

/** Work on pictures. */
export const imaging: Feature = {
  editorParts: { dialogs: [DisplayEditDragglePanel, defineAsyncComponent(() => import('./tools/image-tools.vue'))] },
  // There from the start: the strip measures them to find out what fits.
  sections: {
    bitmap: { component: BitmapAttrs },
    clipMask: { component: ClipMask },
  },
  editPanels: {
    // Small, and shown the moment their button is pressed.
    ImageFiler: FilterPanel,
    ImageAdjust,
    ScreenImageProcessing,
    PathSimplify: SimplifyModal,
  },
  commands: imageCommands,
};
