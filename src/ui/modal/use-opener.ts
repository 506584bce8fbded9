import { nextTick, watch } from 'vue';

/** Whoever has opened something by a key goes on from there. The answer leads back once more, when it has faded away. */
export function useOpener(isShown: () => boolean, container: () => Element | null): () => void {
  let opener: HTMLElement | undefined;
  function goBack(own = container()): void {
    const { activeElement } = document;
    const isLost = activeElement === document.body || own?.contains(activeElement);
    if (isLost && document.hasFocus() && !isShown()) opener?.focus();
  }
  watch(
    isShown,
    async now => {
      const { activeElement } = document;
      if (now) {
        const isByKey = activeElement instanceof HTMLElement && activeElement.matches(':focus-visible');
        opener = isByKey ? activeElement : undefined;
        return;
      }
      const own = container();
      await nextTick();
      goBack(own);
    },
    { immediate: true },
  );
  return goBack;
}
