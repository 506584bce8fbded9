import { defineAsyncComponent } from 'vue';
import type { Feature } from '@/project/feature';
import { BatchTemplateService, batchTemplateModalVisible } from './batch-template-service';
import { keepCellFilesFresh } from './data/cell-files';
import { BROWSER_VIEW_EVENT } from '@/protocol/view-events';
import { BatchTemplatePreview } from './canvas/preview-canvases';
import TagList from './tag-list.vue';

keepCellFilesFresh();

/** One design becomes many: texts and pictures come from a table. */
export const batchDesigns: Feature = {
  services: {
    batchTemplate: BatchTemplateService,
    dialogs: {
      get batchTemplateVisible() {
        return batchTemplateModalVisible.value;
      },
    },
  },
  messages: { [BROWSER_VIEW_EVENT.BrowserViewActive]: () => BatchTemplatePreview.resume() },
  editorParts: {
    canvasOverlays: [TagList],
    dialogs: [defineAsyncComponent(() => import('./wizard/extra-batch-panel.vue'))],
  },
};
