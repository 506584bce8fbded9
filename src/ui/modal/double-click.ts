import { ref, watch, type Ref } from 'vue';

/** The longest that systems wait for the second click. */
const DOUBLE_CLICK = 500;

/** False as long as the second half of the double click that has opened a window may still come: it would hit the mask. */
export function useMaskReady(isShown: () => boolean | undefined): Ref<boolean> {
  const isReady = ref(false);
  watch(
    isShown,
    (shown, _, onCleanup) => {
      isReady.value = false;
      if (!shown) return;
      const timer = setTimeout(() => (isReady.value = true), DOUBLE_CLICK);
      onCleanup(() => clearTimeout(timer));
    },
    { immediate: true },
  );
  return isReady;
}

/** For buttons that open and close: the second half of a double click doesn't close again. */
export function skipSecondClick(event: MouseEvent): void {
  if (event.detail > 1) event.stopPropagation();
}
