import { FADING, findFrontDialog } from './open-windows';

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

/** What is hidden or disabled takes no focus. */
function takesFocus(element: HTMLElement): boolean {
  element.focus();
  return document.activeElement === element;
}

/** A window that comes takes the keyboard, also from another page. Its owner may have chosen one of its controls. */
export function takeKeyboard(own: HTMLElement): void {
  const { activeElement } = document;
  const isChosen = own.contains(activeElement) && !activeElement?.matches('.n-modal');
  const find = (selector: string) => [...own.querySelectorAll<HTMLElement>(selector)];
  const beginning = find(BEGINNING);
  if (!isChosen) [...(beginning.length ? beginning : find(ANY_ANSWER)), own].some(takesFocus);
  // A page that is itself covered has no place for the focus, and must not take the keyboard from the one in front.
  if (!document.hasFocus() && own.contains(document.activeElement)) window.focus();
}

/** Menus, messages and other windows lie beside the page's own root. */
const isBelow = (element: Element) =>
  element === document.body || (element.closest('#app') !== null && !element.closest(FIELD_OF_WINDOW));

const CONTROLS = 'a[href], button, input, select, textarea, [tabindex]';

/** Whoever goes back from where a window begins comes to its end. */
function takeFromEnd(own: HTMLElement): void {
  const controls = [...own.querySelectorAll<HTMLElement>(CONTROLS)].filter(({ tabIndex }) => tabIndex >= 0);
  controls.reverse().some(takesFocus);
}

/** Shift and Tab are being pressed. */
let goesBack = false;

/**
 * What the window in front could not take when it came, since its page was covered, or has lost since, it gets as soon as
 * the keyboard comes to the page. Nor does the Tab key lead below it, coming back from the tab bar.
 */
function leadKeyboard(): void {
  const front = findFrontDialog();
  const { activeElement } = document;
  if (!(front instanceof HTMLElement) || front.closest('#app') || !activeElement || !isBelow(activeElement)) return;
  if (goesBack) takeFromEnd(front);
  else takeKeyboard(front);
}

/** Whoever presses on a text or a picture of a window still goes on by Enter. Fields are left: what they hold counts then. */
function keepButton(own: Element): void {
  const { activeElement: button } = document;
  if (!(button instanceof HTMLButtonElement) || !own.contains(button)) return;
  setTimeout(() => {
    if (document.activeElement === own || document.activeElement === document.body) button.focus();
  });
}

/** A press beside the window in front leaves the cursor where it is. */
function stayInFront(event: MouseEvent): void {
  const { target } = event;
  if (!(target instanceof Element) || !target.closest('.n-modal-container')) return;
  const own = target.closest('.n-modal');
  if (own) return keepButton(own);
  event.preventDefault();
  // A number's field is left by each press.
  leadKeyboard();
}
document.addEventListener('mousedown', stayInFront, true);

/**
 * Where the cursor was when another program came to the front. On returning the browser may put it there and take it away
 * again, so it goes back until the user does something here.
 */
let fieldBefore: HTMLElement | undefined;
window.addEventListener('blur', () => {
  const { activeElement } = document;
  if (activeElement instanceof HTMLElement && activeElement !== document.body) fieldBefore = activeElement;
});
window.addEventListener('focus', () => {
  if (document.activeElement === document.body) fieldBefore?.focus();
  leadKeyboard();
});
for (const act of ['keydown', 'pointerdown']) document.addEventListener(act, () => (fieldBefore = undefined), true);
document.addEventListener('focusin', leadKeyboard, true);

/** The Tab key leads into nothing that fades away: the focus would go with it. */
function guideTab({ key, shiftKey }: KeyboardEvent): void {
  if (key !== 'Tab') return;
  goesBack = shiftKey;
  const fading = [...document.querySelectorAll<HTMLElement>(FADING)].filter(
    one => !one.inert && !one.contains(document.activeElement),
  );
  for (const one of fading) one.inert = true;
  // Only for this press: a click on what still shows mustn't reach what lies below.
  setTimeout(() => {
    goesBack = false;
    for (const one of fading) one.inert = false;
  });
}
document.addEventListener('keydown', guideTab, true);
