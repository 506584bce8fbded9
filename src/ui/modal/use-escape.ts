import { useEventListener } from '@vueuse/core';
import type { Ref } from 'vue';
import { hasOpenMenu, isBelowAnother } from './open-windows';

const spent = new WeakSet<Event>();
/** A window has taken this press of Escape; by the time that others hear of it, the window may be gone. */
export const isTakenByWindow = (event: Event) => spent.has(event);

/** A field whose text is being changed, or a drawer, ends by Escape itself: it carries `data-takes-escape`. */
const isTakenInside = ({ target }: Event) =>
  target instanceof Element && target.closest('[data-takes-escape]') !== null;

/** Tells a window of Escape while it is the top one; one without a mask hears only of keys pressed inside it. */
export function useEscape(options: {
  container: () => HTMLElement | null;
  active: () => boolean;
  hasMask: () => boolean;
  onEscape: (event: KeyboardEvent) => void;
}): void {
  useEventListener(
    document,
    'keydown',
    event => {
      if (event.key !== 'Escape' || event.isComposing || !options.active() || hasOpenMenu()) return;
      // What a window asks before it closes comes up while others still hear of the same press.
      if (spent.has(event) || isTakenInside(event)) return;
      const container = options.container();
      const hasMask = options.hasMask();
      if (!container || (!hasMask && !container.contains(event.target as Node))) return;
      if (isBelowAnother(container, hasMask)) return;
      spent.add(event);
      options.onEscape(event);
    },
    { capture: true },
  );
}

/** What lies over the page because the pointer is on something closes by Escape, and that is all the key was for. */
export function useHintEscape(isOpen: Ref<boolean>, onEscape: () => void): void {
  useEventListener(
    document,
    'keydown',
    event => {
      if (event.key !== 'Escape' || !isOpen.value || spent.has(event)) return;
      spent.add(event);
      onEscape();
      isOpen.value = false;
    },
    { capture: true },
  );
}
