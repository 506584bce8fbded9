/** Calls back for every move until the button is released. */
export function followPointer(
  { pointerId }: PointerEvent,
  onMove: (event: PointerEvent) => void,
  onEnd?: (event: PointerEvent) => void,
): void {
  // A second finger has another `pointerId`, so its moves and its release leave this drag alone.
  const own = (listener: (event: PointerEvent) => void) => (event: PointerEvent) => {
    if (event.pointerId === pointerId) listener(event);
  };
  const moved = own(onMove);
  // A cancelled pointer ends the drag like a release; all three listeners go before `onEnd` runs,
  // so none stays behind if it throws.
  const ended = own(event => {
    window.removeEventListener('pointermove', moved);
    window.removeEventListener('pointerup', ended);
    window.removeEventListener('pointercancel', ended);
    onEnd?.(event);
  });
  window.addEventListener('pointermove', moved);
  window.addEventListener('pointerup', ended);
  window.addEventListener('pointercancel', ended);
}
