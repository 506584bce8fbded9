import { debounce } from 'lodash-es';
import { ref } from 'vue';
import type { Ref } from 'vue';

const CLICK_DELAY = 200;
const BUSY_DELAY = 200;

/**
 * Takes clicks in quick succession as one, and none while the answer to the last one is pending. `busy` shows that it
 * takes longer.
 */
export function useBusyClick(run: (event: MouseEvent) => unknown): {
  busy: Ref<boolean>;
  click: (event: MouseEvent) => void;
} {
  const busy = ref(false);
  let isPending = false;

  const click = debounce(async (event: MouseEvent) => {
    if (isPending) return;
    isPending = true;
    let timer: ReturnType<typeof setTimeout> | undefined;
    try {
      const result = run(event);
      if (!(result instanceof Promise)) return;
      timer = setTimeout(() => (busy.value = true), BUSY_DELAY);
      await result;
    } catch (error) {
      console.error(error);
    } finally {
      clearTimeout(timer);
      busy.value = isPending = false;
    }
  }, CLICK_DELAY);

  return { busy, click };
}
