/*
 * Connects the panel for batch fill with what the device's package offers for it. View, modes and
 * cancelling are read from the package through computed values, so they follow a change of device.
 * The mode is set anew each time the extra panel becomes visible, and the panel closes when the
 * device changes or a batch processing mode is on.
 */
import { computed, ref, watch } from 'vue';
import { useMessageStore } from '@/platform/message-store';
import { useNetwork } from '@/platform/use-network';
import { PROCESSING_MODE } from '@/protocol/processing';
import { neighbours } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';
import { ExtraApp, useExtraAppStore } from '@/project/stores/extra-app-store';

const BATCH_MODES: readonly unknown[] = [PROCESSING_MODE.BATCH_PROCESS, PROCESSING_MODE.BATCH_PROCESS_VARIABLES];

/** Batch fill is the machine's own: its package brings the view, and works here or on a server. */
export function useBatchFill() {
  const editor = useEditorStore();
  const store = useExtraAppStore();
  const { isOnline } = useNetwork();
  const ext = computed(() => neighbours.device.ext ?? undefined);
  const fill = computed(() => ext.value?.batchFill);
  const fillMode = ref<unknown>();
  const isOpen = computed(() => store.activePanel === ExtraApp.SmartFillNet);

  watch(
    () => store.extraAppPanelVisible,
    isVisible => {
      // Offline, the package is asked to change its mode with false, and what it returns becomes
      // the mode.
      if (isVisible) fillMode.value = isOnline.value ? fill.value?.mode : fill.value?.changeMode?.(false);
    },
    { immediate: true },
  );
  // Watches both conditions together, so it closes the panel whether it is opened during batch
  // processing or such a mode begins while it is open.
  watch(
    () => isOpen.value && BATCH_MODES.includes(ext.value?.reactiveData?.processingMode),
    isInTheWay => {
      if (isInTheWay) store.closePanel();
    },
    { immediate: true },
  );
  watch(
    () => neighbours.device.extId,
    () => {
      if (isOpen.value) store.closePanel();
    },
  );

  const isLocal = computed(() => fillMode.value === fill.value?.localName);
  function close(): void {
    store.closePanel();
    fill.value?.cancel?.();
  }

  return {
    isOpen,
    isLocal,
    close,
    view: computed(() => fill.value?.ui?.BatchFillNet),
    hasChoice: computed(() => !fill.value?.isOnlyLocal),
    attrs: computed(() => ({
      ext: ext.value,
      fillMode: fillMode.value,
      selected: editor.selected,
      isOnline: isOnline.value,
      disconnect: !ext.value?.connected,
      canvasId: editor.currentId,
      close,
    })),
    changeMode(): void {
      // The mode stays as it is during a fill; the user is told to wait instead.
      if (fill.value?.isFillIng)
        useMessageStore().pushMessage({ type: 'info', contentI18nKey: 'v2_7.please_wait_filling' });
      else fillMode.value = fill.value?.changeMode?.();
    },
  };
}
