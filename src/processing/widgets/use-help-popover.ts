import { onBeforeUnmount, ref, watch } from 'vue';

const OPEN_DELAY = 1000;
const TEXT_STAYS = 500;

/** Help that opens after a moment of rest, and by itself when the value is wrong. */
export function useHelpPopover(hasError: () => boolean, isMenuOpen: () => boolean) {
  const isShown = ref(false);
  /** The text outlives its error until the popover has gone. */
  const showsError = ref(hasError());
  let opening: ReturnType<typeof setTimeout> | undefined;
  let fading: ReturnType<typeof setTimeout> | undefined;

  function open(): void {
    clearTimeout(opening);
    opening = setTimeout(() => (isShown.value = !isMenuOpen()), OPEN_DELAY);
  }
  function close(): void {
    clearTimeout(opening);
    isShown.value = false;
  }
  watch(hasError, isWrong => {
    clearTimeout(fading);
    if (isWrong) {
      showsError.value = true;
      open();
      return;
    }
    close();
    fading = setTimeout(() => (showsError.value = false), TEXT_STAYS);
  });
  watch(isMenuOpen, isOpen => isOpen && close());
  onBeforeUnmount(() => {
    clearTimeout(opening);
    clearTimeout(fading);
  });
  return {
    isShown,
    showsError,
    close,
    enter: () => (hasError() || isMenuOpen() ? undefined : open()),
    leave: () => (hasError() ? undefined : close()),
  };
}
