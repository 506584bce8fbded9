import { fixSelectMenuHover } from './menu-hover';

/** Marks of the widget library by which its lists are known. */
const SELECT = '.n-base-selection';
const OPEN = '.n-base-selection--active';
const MENU = '.n-base-select-menu';
const SLIDER_HANDLE = '.n-slider-handle-wrapper, .n-slider-handle';
const SLIDER_KEYS = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', 'Tab', 'Shift', 'Ctrl', 'Alt', 'Meta'];
const ACTIVE = 'is-active-on-keydown';

/** The element belongs to a list that is open, or was when the key went down. */
export function isActiveSelect(element: Element | null): boolean {
  return Boolean(element?.closest(OPEN) ?? element?.closest(`${SELECT}[${ACTIVE}="true"]`));
}

export const isSliderHandle = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(SLIDER_HANDLE) !== null;

export const isSliderActionKey = (element: Element | null, key: string): boolean =>
  SLIDER_KEYS.includes(key) && isSliderHandle(element);

document.addEventListener(
  'keydown',
  event => {
    const { activeElement: focused } = document;
    if (!focused || event.target !== focused) return;
    const box = focused.closest(SELECT);
    if (box) {
      box.setAttribute(ACTIVE, String(focused.closest(OPEN) !== null));
      fixSelectMenuHover(event, MENU);
    }
    if (focused.closest('#fonts-panel')) fixSelectMenuHover(event, '#fonts-panel');
  },
  true,
);
