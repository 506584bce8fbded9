import { defineAsyncComponent, markRaw, watch } from 'vue';
import { delay } from '@/platform/async';
import { logger } from '@/platform/logger';
import { useEditorStore } from '@/project/stores/editor-store';
import { LeftPanel, useLeftPanelStore } from '@/project/stores/left-panel-store';
import { features } from '@/project/feature';
import type { AiImageSide } from '@/project/neighbours';
import { projectSource } from '@/recovery/project-source';
import { goOnFiltering, useAiFilterQueue } from './filters/filter-tasks';
import { ImagoraEnter, useImagoraPanelStore } from './panel-store';
import { generateMethodMap } from './panel-types';
import type { ImageTaskQueue } from './pictures/image-task-queue';
import { enableEnhance } from './pictures/sharpness';
import { goOnSharpening, useEnhanceTaskQueue } from './pictures/sharpen';

function openForShapes(): void {
  const panel = useImagoraPanelStore();
  panel.updateCurSelect({ style: '2D graphics', scene: generateMethodMap.vectorgraphics });
  panel.updateEnterSource(ImagoraEnter.Shape);
  useLeftPanelStore().updateCurrentPanel(LeftPanel.Imagora, true);
}

/** A tab that is to close waits so long for its tasks. */
const LONGEST_CANCEL = 3000;

/** Pictures that the AI panel makes go on: they wait in its history. */
async function callOffTasks(): Promise<void> {
  const { enhanceImageQueue, aiFilterQueue } = useEditorStore();
  const queues = [enhanceImageQueue, aiFilterQueue] as (ImageTaskQueue | null)[];
  await Promise.race([Promise.all(queues.map(queue => queue?.cancelAll())), delay(LONGEST_CANCEL)]);
}

/** Whoever is signed in, now or later, gets what they had begun in the project before this page. */
function goOnWithTasks(): void {
  const goOn = (uid: string) =>
    Promise.all([goOnSharpening(uid), goOnFiltering(uid)]).catch(error => logger.warn('=> AI tasks: going on', error));
  watch(
    () => projectSource().account.uid,
    uid => void (uid && goOn(uid)),
    { immediate: true },
  );
}

/** What other areas may ask of the AI tools. */
export const aiImages: AiImageSide = {
  useEnhanceTaskQueue,
  useAiFilterQueue,
  goOnWithTasks,
  callOffTasks,
  enableEnhance,
  filterPanel: markRaw(defineAsyncComponent(() => import('./filters/ai-filter.vue'))),
  get userCredits() {
    return useImagoraPanelStore().userCredits;
  },
  async initUserCredits() {
    const store = useImagoraPanelStore();
    await Promise.all([store.initUserCredits(), store.initUrlConfig()]);
  },
  get creditsRules() {
    return useImagoraPanelStore().urlConfig.creditsRules;
  },
  openAuthUrl: (url, kind) => useImagoraPanelStore().openAuthUrl(url, kind),
  get openForShapes() {
    return features.parts.leftPanels[LeftPanel.Imagora] && openForShapes;
  },
};
