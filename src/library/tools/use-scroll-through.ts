import { useEventListener } from '@vueuse/core';
import { findPanel } from './use-panel-place';

/** A mask keeps presses from the drawing, but whoever looks for the last copy can scroll and zoom. */
export function useScrollThrough(hasMask: () => boolean): void {
  function scrollDrawing(event: WheelEvent): void {
    const panel = findPanel();
    const target = event.target as Element;
    const isOnMask = !panel?.contains(target) && panel?.closest('.n-modal-container')?.contains(target);
    if (!hasMask() || !isOnMask) return;
    const below = document.elementsFromPoint(event.clientX, event.clientY);
    const drawing = below.find(element => element.matches('#canvasContainer canvas'));
    if (!drawing) return;
    event.preventDefault();
    drawing.dispatchEvent(new WheelEvent('wheel', event));
  }
  useEventListener(document, 'wheel', scrollDrawing, { passive: false });
}
