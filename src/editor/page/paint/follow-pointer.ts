/** Follows a press until it ends, over the whole page. `done` tells the last call. */
export function followPointer(event: PointerEvent, move: (event: PointerEvent, done: boolean) => void): void {
  event.preventDefault();
  const onMove = (next: PointerEvent) => move(next, false);
  const onEnd = (last: PointerEvent) => {
    document.removeEventListener('pointermove', onMove);
    document.removeEventListener('pointerup', onEnd);
    document.removeEventListener('pointercancel', onEnd);
    move(last, true);
  };
  document.addEventListener('pointermove', onMove);
  document.addEventListener('pointerup', onEnd);
  document.addEventListener('pointercancel', onEnd);
}

/** Where in a box the pointer is, from 0 to 1. */
export function shareOf(box: DOMRect, { clientX, clientY }: MouseEvent): { x: number; y: number } {
  const within = (share: number) => Math.min(1, Math.max(0, share));
  return { x: within((clientX - box.left) / box.width), y: within((clientY - box.top) / box.height) };
}
