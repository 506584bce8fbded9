import { debounce } from 'lodash-es';

const REST = 200;

let release: (() => void) | undefined;
const releaseSoon = debounce(() => {
  release?.();
  release = undefined;
}, REST);

/** While the arrow keys move through a list, what scrolls under the resting pointer doesn't take the highlight. */
export function fixSelectMenuHover(event: KeyboardEvent, selector: string): void {
  if (event.code !== 'ArrowDown' && event.code !== 'ArrowUp') return;
  release ??= holdHover(selector);
  releaseSoon();
}

function holdHover(selector: string): (() => void) | undefined {
  const menu = [...document.querySelectorAll<HTMLElement>(selector)].find(({ offsetParent }) => offsetParent !== null);
  if (!menu) return undefined;
  const hold = (entering: Event) => entering.stopImmediatePropagation();
  menu.addEventListener('mouseenter', hold, true);
  return () => menu.removeEventListener('mouseenter', hold, true);
}
