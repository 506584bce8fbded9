import { findFrontDialog } from './use-escape';

/** Where a window begins: where it says so, at the field that a question asks for, or at its main answer. */
const BEGINNING = [
  '[data-begins]',
  '.n-dialog__content :is(textarea, input:not([type="radio"], [type="checkbox"]))',
  '.n-dialog__action .n-button--primary-type',
].join();

/** The first one may throw something away, so it is only taken where no other is the main one. */
const ANY_ANSWER = '.n-dialog button';

/** What is typed into a text of the window's own canvas goes to a field below. */
const FIELD_OF_WINDOW = '.text-edit-container';

/** A window that comes takes the keyboard, also from another page. Its owner may have chosen one of its controls. */
export function takeKeyboard(own: HTMLElement): void {
  const { activeElement } = document;
  const isChosen = own.contains(activeElement) && !activeElement?.matches('.n-modal');
  if (!isChosen)
    (own.querySelector<HTMLElement>(BEGINNING) ?? own.querySelector<HTMLElement>(ANY_ANSWER) ?? own).focus();
  // A page that is itself covered has no place for the focus, and must not take the keyboard from the one in front.
  if (!document.hasFocus() && own.contains(document.activeElement)) window.focus();
}

/** Menus, messages and other windows lie beside the page's own root. */
const isBelow = (element: Element) =>
  element === document.body || (element.closest('#app') !== null && !element.closest(FIELD_OF_WINDOW));

/**
 * What the window in front could not take when it came, since its page was covered, or has lost since, it gets as soon as
 * the keyboard comes to the page. Nor does the Tab key lead below it, coming back from the tab bar.
 */
function leadKeyboard(): void {
  const front = findFrontDialog();
  const { activeElement } = document;
  if (front instanceof HTMLElement && !front.closest('#app') && activeElement && isBelow(activeElement))
    takeKeyboard(front);
}

/** The browser may take the keyboard away for a moment, and the cursor with it, when another program was in front. */
const MOMENT = 300;
let lost: { element: HTMLElement; at: number } | undefined;
document.addEventListener('focusout', ({ target, relatedTarget }) => {
  if (target instanceof HTMLElement && !relatedTarget) lost = { element: target, at: performance.now() };
});

window.addEventListener('focus', () => {
  if (document.activeElement === document.body && lost && performance.now() - lost.at < MOMENT) lost.element.focus();
  leadKeyboard();
});
document.addEventListener('focusin', leadKeyboard, true);
