import { isBrowserKey } from './browser-keys';

const isTextField = (target: EventTarget | null) =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'));

/**
 * The press before has led the keyboard out of this page, and it is still on its way to the next one. Taken for a press of
 * this page's own, it would fetch the keyboard back: a held Tab key would never leave a page with few controls.
 */
const isForNextPage = ({ key }: KeyboardEvent) => key === 'Tab' && !document.hasFocus();

/**
 * What the browser offers by keys, wheel and buttons, it would do to the whole window, or open another one beside it. Only
 * text fields keep what it offers there: its menu, and the middle button that pastes what is marked.
 */
export const guardWindow = (): void => {
  const keep = { capture: true, passive: false };
  window.addEventListener(
    'keydown',
    event => (isBrowserKey(event) || isForNextPage(event)) && event.preventDefault(),
    keep,
  );
  window.addEventListener('wheel', event => (event.ctrlKey || event.metaKey) && event.preventDefault(), keep);
  window.addEventListener('contextmenu', event => isTextField(event.target) || event.preventDefault());
  window.addEventListener(
    'mouseup',
    event => event.button !== 1 || isTextField(event.target) || event.preventDefault(),
    keep,
  );
};
