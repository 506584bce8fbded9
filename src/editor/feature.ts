import { defineAsyncComponent } from 'vue';
import { LeftPanel } from '@/project';
import type { Feature } from '@/project/feature';
import LayerBar from './page/layers/layer-bar.vue';
import { FillStyle, LineStyle } from './page/paint';

/** Panels of the editor itself: beside the drawing, below it, and floating over it. */
export const editor: Feature = {
  editorParts: {
    leftPanels: {
      [LeftPanel.DisplayObjectList]: defineAsyncComponent(() => import('./page/layers/layer-objects.vue')),
    },
    bottomBar: [LayerBar],
  },
  editPanels: { FillStyle, LineStyle },
};
