import { ref } from 'vue';
import { gtmStartProcess } from '@/platform/analytics/device-events';
import { nextFrame } from '@/platform/async';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { neighbours } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';
import { useExtraAppStore } from '@/project/stores/extra-app-store';
import { useProjectStore } from '@/project/stores/project-store';
import { getImportLayerCount } from '@/project/layers';
import type { TextKey } from '@/texts';
import { machine } from '../machine';
import { whyNoJob } from './why-no-job';

function readLayerExpand(): boolean {
  return localStorage.getItem('LAYER_EXPAND') !== 'false';
}

/** What the Process button does, in all its forms. */
export function useStartJob() {
  const isBusy = ref(false);

  async function start(): Promise<void> {
    const { ext } = machine;
    if (!ext || isBusy.value) return;
    isBusy.value = true;
    useExtraAppStore().closePanel();
    neighbours.materials.cancelRecognitionMaterial?.();
    neighbours.materials.showQrRecommendMaterialModal?.(false);
    let failure: { key?: TextKey } | undefined;
    try {
      // What was pasted or typed a moment ago belongs to the job. A font waits for a sleeping drive longer than an edit does.
      await useEditorStore().endEdits();
      await useEditorStore().changesEnd();
      // Taking large pictures from the canvas keeps the page busy.
      await nextFrame();
      await ext.parseData({ isWalkBorder: false });
      // Whoever has gone to another tab meanwhile doesn't want to be covered by this one's job, and another machine needs
      // one of its own.
      const tabId = useProjectStore().projectID;
      const isSeen = (await postMessageToMain(COMMON_VIEW_EVENT.IsActiveTab, { tabId })) !== false;
      if (isSeen && machine.ext === ext)
        await ext.processing.setProcessingVisible({ visible: true, enableDataSource: true });
    } catch (error) {
      failure = (error ?? {}) as { key?: TextKey };
      logger.error('=> process', error);
      useMessageStore().pushMessage({ type: 'error', contentI18nKey: whyNoJob(error) });
    } finally {
      isBusy.value = false;
      const elements = useEditorStore().allDisplays;
      gtmStartProcess({
        result: failure ? 'fail' : 'success',
        type: 'info',
        text: failure?.key ?? '',
        ...ext.dataParser?.processingModeData,
        idStr: elements.map(({ id = '' }) => id.slice(0, 6)).join(),
        processingParams: ext.dataParser?.processingParams,
        layerCount: getImportLayerCount(elements),
        isExpand: readLayerExpand(),
      });
    }
  }
  return { isBusy, start };
}
