/*
 * Wheel events over the container scroll the strip, and a drag that starts in the container shifts
 * it by the pointer's way since the press.
 */
import { useEventListener } from '@vueuse/core';
import type { Ref } from 'vue';

/** The wheel moves a strip sideways, and so does dragging it with the pointer. */
export function colorCollectorEventController(
  container: Ref<HTMLElement | null>,
  strip: Ref<HTMLElement | null>,
): void {
  useEventListener(
    container,
    'wheel',
    (event: WheelEvent) => {
      // Keeps the page from scrolling too, which works only because the listener is registered as
      // not passive.
      event.preventDefault();
      strip.value?.scrollBy({ left: -(event.deltaX || event.deltaY), behavior: 'smooth' });
    },
    { passive: false },
  );
  let start: { x: number; offset: number } | undefined;
  useEventListener(container, 'mousedown', ({ pageX }: MouseEvent) => {
    start = { x: pageX, offset: strip.value?.scrollLeft ?? 0 };
  });
  // Listens on the document, so a drag goes on when the pointer leaves the container and ends
  // wherever the button is let go.
  useEventListener(document, 'mousemove', (event: MouseEvent) => {
    if (!start || !strip.value) return;
    event.preventDefault();
    // Measured from the press, not from the last move: with offset 100, a press at 300 and the
    // pointer at 260, the strip stands at 140.
    strip.value.scrollLeft = start.offset - (event.pageX - start.x);
  });
  useEventListener(document, 'mouseup', () => (start = undefined));
}
