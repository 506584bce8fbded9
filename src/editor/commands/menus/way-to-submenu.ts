const MENU = '.n-dropdown-menu';
/** The pointer that stops on its way wants the row below it after all. */
const REST = 200;

interface Point {
  x: number;
  y: number;
}

/** Whether a move from one point to the next leads towards the near side of a box beside them. */
export function headsFor({ left, right, top, bottom }: DOMRect, from: Point, to: Point): boolean {
  const side = from.x < left ? left : from.x > right ? right : undefined;
  const way = to.x - from.x;
  if (side === undefined || way === 0 || way > 0 !== side > from.x) return false;
  const y = from.y + ((to.y - from.y) * (side - from.x)) / way;
  return y >= top && y <= bottom;
}

/**
 * The straight way to an entry of an open sub-menu crosses other rows. Those keep still as long as the pointer heads for
 * the sub-menu. The answer ends it.
 */
export function keepWayToSubmenu(): () => void {
  const lastSubmenu = () => [...document.querySelectorAll(MENU)].slice(1).at(-1);
  let last: Point | undefined;
  let isOnWay = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function onMove({ clientX: x, clientY: y, target }: PointerEvent): void {
    const submenu = lastSubmenu();
    const from = last;
    last = { x, y };
    const isThere = submenu?.contains(target as Node | null);
    isOnWay = Boolean(submenu && from && !isThere && headsFor(submenu.getBoundingClientRect(), from, last));
    clearTimeout(timer);
    if (isOnWay) timer = setTimeout(rest, REST);
  }
  function rest(): void {
    isOnWay = false;
    const row = last && document.elementFromPoint(last.x, last.y)?.closest(`${MENU} *`);
    row?.dispatchEvent(new MouseEvent('mousemove', { bubbles: true }));
  }
  function hold(event: Event): void {
    // Entering the sub-menu is told before the move that leads there.
    if (isOnWay && !lastSubmenu()?.contains(event.target as Node | null)) event.stopImmediatePropagation();
  }

  const held = ['mouseenter', 'mouseleave', 'mousemove'];
  // The browser tells of the pointer first and of the mouse then.
  window.addEventListener('pointermove', onMove, true);
  for (const name of held) window.addEventListener(name, hold, true);
  return () => {
    clearTimeout(timer);
    window.removeEventListener('pointermove', onMove, true);
    for (const name of held) window.removeEventListener(name, hold, true);
  };
}
