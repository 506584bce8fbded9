import { useEventListener, useTimeoutFn } from '@vueuse/core';
import { ref, watch, type Ref } from 'vue';

/** Milliseconds in which a press may be the first half of a double click. */
const SECOND_PRESS = 400;

/**
 * Whether the strip above the drawing shows. It never comes while something is drawn or dragged, nor between the two
 * presses of a double click at the place that it takes. It moves the lists beside the drawing: while the mouse is over one
 * of them, it neither comes nor goes, until a key is pressed.
 */
export function useStrip(isWanted: () => boolean, row: Ref<HTMLElement | null>, height: number): Ref<boolean> {
  const isShown = ref(isWanted());
  const presses = usePresses(row, height, () => update());
  const tryAgain = useTimeoutFn(() => update(), presses.waitingTime, { immediate: false });
  let hasMouse = true;
  const isOverList = () => hasMouse && row.value?.querySelector('.editor__left:hover') !== null;

  function update(event?: Event): void {
    tryAgain.stop();
    if (isWanted() === isShown.value || (!isKey(event) && isOverList())) return;
    if (!isWanted()) isShown.value = false;
    else if (presses.isPressed()) return;
    else if (presses.waitingTime() > 0) tryAgain.start();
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
  return isShown;
}

/** Those that are held while several rows are clicked say nothing yet. */
const isKey = (event?: Event) =>
  event instanceof KeyboardEvent && !['Shift', 'Control', 'Alt', 'Meta'].includes(event.key);

/** Follows what the pointer does in the row, whose upper part the strip takes. */
function usePresses(row: Ref<HTMLElement | null>, height: number, onRelease: () => void) {
  let isPressed = false;
  /** When a press at the strip's place can no longer be the first of two. */
  let freeAt = 0;

  const isInRow = ({ target }: PointerEvent) => target instanceof Node && row.value?.contains(target) === true;
  function isAtStrip(event: PointerEvent): boolean {
    const isOnCanvas = event.target instanceof HTMLCanvasElement;
    const top = row.value?.getBoundingClientRect().top ?? 0;
    return isInRow(event) && (!isOnCanvas || event.clientY < top + height);
  }

  function release(event: PointerEvent): void {
    isPressed = false;
    if (isAtStrip(event)) freeAt = performance.now() + SECOND_PRESS;
    onRelease();
  }
  useEventListener('pointerdown', event => (isPressed = isInRow(event)), { capture: true });
  useEventListener(['pointerup', 'pointercancel'], release, { capture: true });
  // The button was released where the page didn't hear of it.
  useEventListener('pointermove', event => isPressed && !event.buttons && release(event), { passive: true });

  return { isPressed: () => isPressed, waitingTime: () => freeAt - performance.now() };
}
