import { ref, watch } from 'vue';

/** The longest that systems wait for the second click. */
const DOUBLE_CLICK = 500;

/**
 * Presses on a window's mask. They don't count as long as the second half of the double click that has opened the window may
 * still come.
 */
export function useMask(isShown: () => boolean | undefined, container: () => HTMLElement | null | undefined) {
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
  /** A menu that belongs to the window lies outside it, and a click there is none on the mask. */
  const isPressed = ({ target }: MouseEvent) => isReady.value && Boolean(container()?.contains(target as Node));
  return { isReady, isPressed };
}

/** For buttons that open and close: the second half of a double click doesn't close again. */
export function skipSecondClick(event: MouseEvent): void {
  if (event.detail > 1) event.stopPropagation();
}
