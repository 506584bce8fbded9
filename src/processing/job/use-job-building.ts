/*
 * Prepares a job when asked and talks with the drawing page through window messages. The result
 * code of a build is remembered in built, because the page may report itself ready before or after
 * the build is done. When the extension's data source is switched off, nothing is built and the
 * page is shown the machine's current task instead.
 */
import { useEventListener } from '@vueuse/core';
import { computed, type ComputedRef } from 'vue';
import { isFromUs } from '@/platform/message-senders';
import { logger } from '@/platform/logger';
import { tellNewerVersion } from '@/project/document/newer-version';
import { PROCESSING_STEP_NAMES } from '@/protocol/processing';
import { machine } from '../machine';
import { estimateJob } from './build-job';
import { useProcessingStore } from './processing-store';

/**
 * Naming our own origin as the target keeps the message from a window of another origin.
 */
const post = (type: string, data?: unknown) => window.postMessage({ type, data }, location.origin);

/** Builds the job of the screens that show, and brings it to the page that draws it. */
export function useJobBuilding(isVisible: ComputedRef<boolean>) {
  const store = useProcessingStore();
  const ext = computed(() => machine.ext);

  function showCurrentTask(): void {
    const current = ext.value;
    if (!current) return;
    current.postOriginGcode2GcodeViewer();
    // The segment's position is looked up in the layers: with segment 1 and layer[1].index 4, the
    // page gets [4]. Without a segment the first layer is used, and without that layer the index
    // is 0.
    const index: number = current.reactiveData.processing.layer[current.segmentedProcess?.index ?? 0]?.index ?? 0;
    const { onlyShowCurTask = false } = current.data;
    post('updateState', { onlyShowCurTask, curTaskArr: [index] });
    current.checkCurrentTask?.(current);
  }

  /** The G-code that belongs to this opening of the screens; the drawing page may come up after it. */
  let built: string | undefined;
  // Clears built before anything else, so a page that becomes ready during a new build isn't given
  // the code of the last one.
  async function prepare(): Promise<void> {
    const current = ext.value;
    built = undefined;
    if (!current?.processing.enableDataSource) return;
    tellNewerVersion().catch((error: unknown) => logger.warn('=> newer version', error));
    if (!current.isInProcessing) {
      Object.assign(current.data, { onlyShowCurTask: false });
      if (store.currentState.stepName !== PROCESSING_STEP_NAMES.PROCESSING) store.resetHasGenerateTotalTime();
    }
    try {
      const result = await store.calculateGcode();
      // A missing result or the code -1 leaves built undefined, and no time is estimated.
      if (!result || result.code === -1) return;
      built = String(result.code);
      // Comes after built is set, so a page that reports ready during the estimate already gets
      // its code. If the estimate throws, that is logged and built stays valid.
      await estimateJob(store.updateTotalTime);
    } catch (error) {
      logger.error('=> job', error);
    }
  }

  const messages: Record<string, (data?: { onlyShowCurTask?: boolean }) => void> = {
    previewPageReady() {
      if (!isVisible.value) return;
      if (!ext.value?.processing.enableDataSource) showCurrentTask();
      else if (built) void ext.value.afterCalculateGcode({ code: built });
    },
    previewRenderFinish(data) {
      // Of screens that were closed meanwhile: the next job isn't ready because of it.
      if (!isVisible.value) return;
      store.updateCalculatedGcodeStatus(true);
      if (data && ext.value) Object.assign(ext.value.data, { onlyShowCurTask: data.onlyShowCurTask });
    },
  };
  useEventListener(window, 'message', (event: MessageEvent) => {
    if (!isFromUs(event) || typeof event.data?.type !== 'string') return;
    const { type, data } = event.data as { type: string; data?: { onlyShowCurTask?: boolean } };
    // The own-property check keeps a type such as "toString" from reaching an inherited function.
    // The extension hears the message afterwards, also when the type is unknown here or the
    // screens are closed.
    if (Object.hasOwn(messages, type)) messages[type](data);
    ext.value?.onPreviewMesageEvent?.({ type, data });
  });

  return { prepare };
}
