import { ref, type Ref } from 'vue';
import { delay } from '@/platform/async';
import { useMessageStore } from '@/platform/message-store';
import { PROCESSING_EVENT } from '@/protocol/processing';
import { useEditorStore } from '@/project/stores/editor-store';
import { useExtraAppStore } from '@/project/stores/extra-app-store';
import { useProcessingStore } from '../job/processing-store';
import { machine } from '../machine';
import { whyNoJob } from './why-no-job';

interface PrintOptions {
  loading?: Ref<boolean>;
  /** All that lie in the frame unless told. */
  ids?: string[];
  /** What lies beside the film is brought onto it. */
  useAutoPosition?: boolean;
  autoCloseLeftPanel?: boolean;
}

const ALLOW_RENDER = 100;

/** The way of the garment printer: from the drawing to its screens. */
export const usePrint = () => ({
  async print(options: PrintOptions = {}): Promise<void> {
    const { loading = ref(false), ids, useAutoPosition = false, autoCloseLeftPanel = true } = options;
    const { ext } = machine;
    if (!ext) return;
    const store = useProcessingStore();
    let source: unknown;
    loading.value = true;
    try {
      await delay(ALLOW_RENDER);
      // What was pasted or typed a moment ago belongs to the print, and so does what is being edited.
      await useEditorStore().endEdits();
      // Some printers do all of it themselves.
      if (!ext.checkElementInFrame) return void (await ext.print?.({ ids, useAutoPosition }));
      source = await ext.checkElementInFrame({ ids, useAutoPosition });
    } catch (error) {
      useMessageStore().pushMessage({ type: 'error', contentI18nKey: whyNoJob(error) });
      throw error;
    } finally {
      loading.value = false;
    }
    if (!source || (await ext.checkerStart?.()) === false) return;
    if (autoCloseLeftPanel) useExtraAppStore().closePanel();
    store.updateStepName(PROCESSING_EVENT.PRINT_PREVIEW);
    ext.initTaskLoop?.();
    await ext.processing.setProcessingVisible({ visible: true, enableDataSource: true });
    if (await ext.getPrintSourceImage?.(source)) return;
    useMessageStore().pushMessage({ type: 'error', contentI18nKey: 'device.job.no_preview' });
    store.minimizeProcessing();
  },
});
