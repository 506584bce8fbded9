import { defineAsyncComponent, markRaw } from 'vue';
import type { AiImageSide } from '@/project/neighbours';
import { AiFilterQueue } from './filters/filter-tasks';
import { useImagoraPanelStore } from './panel-store';
import { enableEnhance } from './pictures/sharpness';
import { EnhanceTaskQueue } from './pictures/sharpen';

/** What other areas may ask of the AI tools. */
export const aiImages: AiImageSide = {
  createEnhanceQueue: size => new EnhanceTaskQueue(size),
  createFilterQueue: size => new AiFilterQueue(size),
  enableEnhance,
  filterPanel: markRaw(defineAsyncComponent(() => import('./filters/ai-filters.vue'))),
  get userCredits() {
    return useImagoraPanelStore().userCredits;
  },
  initUserCredits: () => useImagoraPanelStore().initUserCredits(),
  get creditsRules() {
    return useImagoraPanelStore().urlConfig.creditsRules;
  },
  openAuthUrl: (url, kind) => useImagoraPanelStore().openAuthUrl(url, kind),
};
