/*
 * Raises a flag 250 ms after the panel asks for the hint and lowers it again 3 seconds later.
 */
import { useTimeoutFn } from '@vueuse/core';
import { ref, watch, type Ref } from 'vue';
import { useLeftPanelStore } from '@/project/stores/left-panel-store';

const OPENING_DELAY = 250;
const HINT_TIME = 3000;

/** Whether the guide's entry tells that it can be started again there. */
export function useGuideHint(): Ref<boolean> {
  const panel = useLeftPanelStore();
  const isShown = ref(false);
  const hide = () => (isShown.value = false);
  const end = useTimeoutFn(hide, HINT_TIME, { immediate: false });
  const begin = useTimeoutFn(
    () => {
      isShown.value = true;
      end.start();
    },
    OPENING_DELAY,
    { immediate: false },
  );
  // The getter copies the object, so a change to a field of it fires too; `sync` handles a write
  // at once instead of merging it with the next.
  watch(
    () => ({ ...panel.guideLearnAgain }),
    ({ show, hasOperatedMenu }) => {
      // Clearing both flags leaves running timers alone.
      if (!show && !hasOperatedMenu) return;
      begin.stop();
      end.stop();
      if (hasOperatedMenu) hide();
      else begin.start();
    },
    { flush: 'sync' },
  );
  return isShown;
}
