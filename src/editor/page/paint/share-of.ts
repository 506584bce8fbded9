/** Where in a box the pointer is, from 0 to 1. */
export function shareOf(box: DOMRect, { clientX, clientY }: MouseEvent): { x: number; y: number } {
  const within = (share: number) => Math.min(1, Math.max(0, share));
  return { x: within((clientX - box.left) / box.width), y: within((clientY - box.top) / box.height) };
}
