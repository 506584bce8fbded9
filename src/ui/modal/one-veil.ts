import { nextTick, onBeforeUnmount, watch } from 'vue';
import { zIndexOf } from './open-windows';

/** Windows that veil what lies below them, in the order in which they came. */
let windows: HTMLElement[] = [];

const veilOf = (container: HTMLElement) => container.querySelector('.n-modal-mask');

function frontWindow(): HTMLElement | undefined {
  const highest = Math.max(...windows.map(zIndexOf));
  return windows.findLast(container => zIndexOf(container) === highest);
}

function showFrontVeil(): void {
  const front = frontWindow();
  for (const container of windows) veilOf(container)?.classList.toggle('is-below', container !== front);
}

/** Two veils would darken the page twice: of all windows only the front one has its own, and hands it over at once. */
export function useVeil(container: () => HTMLElement | null, isVeiled: () => boolean): void {
  let own: HTMLElement | undefined;
  function leave(): void {
    if (!own) return;
    windows = windows.filter(other => other !== own);
    // It would fade away over the one that has taken its place.
    if (windows.length > 0) veilOf(own)?.classList.add('is-below');
    own = undefined;
    showFrontVeil();
  }
  watch(
    isVeiled,
    async isThere => {
      if (!isThere) return leave();
      await nextTick();
      const opened = container();
      if (!opened || own || !isVeiled()) return;
      own = opened;
      if (windows.length > 0) veilOf(own)?.classList.add('is-handed-over');
      windows.push(own);
      showFrontVeil();
    },
    { immediate: true, flush: 'post' },
  );
  onBeforeUnmount(leave);
}
