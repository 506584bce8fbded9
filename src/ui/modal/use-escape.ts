import { useEventListener } from '@vueuse/core';
import type { Ref } from 'vue';

/** What is on its way out: its dialog, menu or panel is closed, and shows for another moment. */
export const FADING = '[class*="-leave-active"]';

const isShown = (element: Element) => element.getClientRects().length > 0;

/** A menu that the user has open takes the Escape key for itself; one that fades away or is only a hint doesn't. */
export const hasOpenMenu = () =>
  [...document.querySelectorAll('.n-base-select-menu, .n-dropdown-menu:not(.is-hint), .n-popconfirm__panel')].some(
    menu => isShown(menu) && !menu.closest(FADING),
  );

/** One that fades away is none. */
const OPEN_WINDOW = `.n-modal:not(${FADING})`;

/** A window with a mask keeps the user from what lies below it. */
const openDialogs = () =>
  [...document.querySelectorAll(`.n-modal-container:has(.n-modal-mask) ${OPEN_WINDOW}`)].filter(isShown);
export const hasOpenDialog = () => openDialogs().length > 0;

const spent = new WeakSet<Event>();
/** A window has taken this press of Escape; by the time that others hear of it, the window may be gone. */
export const isTakenByWindow = (event: Event) => spent.has(event);

/** A field whose text is being changed, or a drawer, ends by Escape itself: it carries `data-takes-escape`. */
const isTakenInside = ({ target }: Event) =>
  target instanceof Element && target.closest('[data-takes-escape]') !== null;

const zIndexOf = (container: Element) => Number((container as HTMLElement).style.zIndex) || 0;
/** Of two windows of the same height the later one lies above. */
const liesAbove = (one: Element, other: Element) =>
  zIndexOf(one) - zIndexOf(other) || (other.compareDocumentPosition(one) & Node.DOCUMENT_POSITION_FOLLOWING ? 1 : -1);

/** The one that lies above all others. */
export const findFrontDialog = (): Element | undefined => {
  const containerOf = (dialog: Element) => dialog.closest('.n-modal-container')!;
  return openDialogs()
    .sort((one, other) => liesAbove(containerOf(one), containerOf(other)))
    .at(-1);
};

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
      const own = options.container();
      if (!own || (!options.hasMask() && !own.contains(event.target as Node))) return;
      // Beside a window without a mask, others without one stay as they are, wherever they lie.
      const around = `.n-modal-container${options.hasMask() ? '' : ':has(.n-modal-mask)'}`;
      const others = [...document.querySelectorAll(around)].filter(
        other => other !== own && [...other.querySelectorAll(OPEN_WINDOW)].some(isShown),
      );
      if (others.some(other => liesAbove(own, other) <= 0)) return;
      spent.add(event);
      options.onEscape(event);
    },
    { capture: true },
  );
}
