import { useEventListener } from '@vueuse/core';
import { onScopeDispose, ref, watch, type Ref } from 'vue';

/** Milliseconds in which a press may be the first half of a double click. */
const SECOND_PRESS = 400;

/** Those that are held while several rows are clicked say nothing yet. */
const isKey = (event?: Event) =>
  event instanceof KeyboardEvent && !['Shift', 'Control', 'Alt', 'Meta'].includes(event.key);

/**
 * Whether the strip above the drawing shows. It never comes while something is drawn or dragged, nor between the two
 * presses of a double click at the place that it takes. It moves the lists beside the drawing: while the mouse is over one
 * of them, it neither comes nor goes, until a key is pressed.
 */
export function useStrip(isWanted: () => boolean, row: Ref<HTMLElement | null>, height: number): Ref<boolean> {
  const isShown = ref(isWanted());
  let isPressed = false;
  let earliest = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let hasMouse = true;
  const isOverList = () => hasMouse && row.value?.querySelector('.editor__left:hover') !== null;

  function update(event?: Event): void {
    clearTimeout(timer);
    const pause = earliest - performance.now();
    if (isWanted() === isShown.value || (!isKey(event) && isOverList())) return;
    if (!isWanted()) isShown.value = false;
    else if (isPressed) return;
    else if (pause > 0) timer = setTimeout(update, pause);
    else isShown.value = true;
  }
  watch(isWanted, () => update(), { flush: 'sync' });
  useEventListener('keydown', update, { capture: true });
  useEventListener(
    'pointerover',
    event => {
      hasMouse = event.pointerType !== 'touch';
      if (isWanted() !== isShown.value) update();
    },
    { passive: true },
  );
  onScopeDispose(() => clearTimeout(timer));

  const isOnCanvas = ({ target }: PointerEvent) => target instanceof HTMLCanvasElement;
  const isInRow = ({ target }: PointerEvent) => target instanceof Node && row.value?.contains(target) === true;
  const press = (event: PointerEvent) => (isPressed = isInRow(event));
  function release(event: PointerEvent): void {
    isPressed = false;
    const top = row.value?.getBoundingClientRect().top ?? 0;
    if (isInRow(event) && (!isOnCanvas(event) || event.clientY < top + height))
      earliest = performance.now() + SECOND_PRESS;
    update();
  }
  useEventListener('pointerdown', press, { capture: true });
  useEventListener(['pointerup', 'pointercancel'], release, { capture: true });
  // The button was released where the page didn't hear of it.
  useEventListener('pointermove', event => isPressed && !event.buttons && release(event), { passive: true });
  return isShown;
}

/** Menus hang from the page, not from what they belong to, and are hidden or empty when closed. */
const isMenuOpen = () =>
  [...document.querySelectorAll('.v-binder-follower-content')].some(({ children }) =>
    [...children].some(child => (child as HTMLElement).style.display !== 'none'),
  );

/**
 * Whether the strip can be kept while it is hidden, for the next selection: making it anew takes longer than the rest of
 * selecting. Not when someone is using it: an open menu, a hint that is due or a half-typed value would stay behind.
 */
export function useKeptStrip(isShown: Ref<boolean>, strip: () => Element | undefined): Ref<boolean> {
  const isKept = ref(true);
  watch(isShown, shown => (isKept.value = shown || !(strip()?.matches(':hover, :focus-within') || isMenuOpen())));
  return isKept;
}
