/** Marks of the widget library by which its lists are known. */
const BOX = '.n-base-selection';
const IS_OPEN = 'n-base-selection--active';
const MENU = '.n-base-select-menu';
const OPTION = '.n-base-select-option';
/** Some lists draw their entries themselves. */
const PENDING = `${OPTION}--pending, [role="option"].is-pending`;

const FIELDS = `${BOX} [tabindex], ${BOX} input, .n-slider [role="slider"], .n-input__input-el, [role="switch"]`;

function nameOf(field: Element): string {
  const label = field.closest('.kvx-field')?.querySelector('.kvx-label-text')?.textContent;
  return label || field.closest('[role="group"][aria-label]')?.ariaLabel || '';
}

let optionIds = 0;

/** Says whether the list is open, and which entry the arrow keys have reached. */
function tellList(field: Element, box: Element): void {
  const isOpen = box.classList.contains(IS_OPEN);
  field.ariaExpanded = String(isOpen);
  const menu = isOpen ? [...document.querySelectorAll(MENU)].find(one => one.checkVisibility()) : undefined;
  const option = menu?.querySelector(PENDING);
  if (!menu || !option) return field.removeAttribute('aria-activedescendant');
  menu.role = 'listbox';
  menu.id ||= `list-${++optionIds}`;
  option.role = 'option';
  option.id ||= `option-${++optionIds}`;
  if (option.matches(OPTION)) option.ariaSelected = String(option.matches(`${OPTION}--selected`));
  field.setAttribute('aria-controls', menu.id);
  field.setAttribute('aria-activedescendant', option.id);
}

/** Their names follow the language. */
const named = new WeakSet<Element>();
let following: MutationObserver | undefined;

function describe({ target }: FocusEvent): void {
  if (!(target instanceof Element) || !target.matches(FIELDS)) return;
  if (named.has(target) || (!target.ariaLabel && !target.closest('label, [placeholder]:not([placeholder=""])'))) {
    target.ariaLabel = nameOf(target) || null;
    named.add(target);
  }
  const box = target.closest(BOX);
  if (!box) return;
  target.role = 'combobox';
  target.ariaHasPopup = 'listbox';
  tellList(target, box);
  following = new MutationObserver(() => tellList(target, box));
  following.observe(document.body, { subtree: true, childList: true, attributeFilter: ['class'] });
}

const ARROWS = new Set(['ArrowDown', 'ArrowUp', 'ArrowLeft', 'ArrowRight']);
const MENU_ENTRY = '.n-dropdown-option-body--pending';

/** What stands in it is read out, and nobody sees it. */
let voice: HTMLElement | undefined;
function createVoice(): HTMLElement {
  const element = document.createElement('div');
  element.role = 'status';
  element.style.cssText = 'position: fixed; width: 1px; height: 1px; overflow: hidden; clip-path: inset(50%)';
  document.body.append(element);
  return element;
}

/** A menu leaves the focus where it was, mostly on its button: its entries have to be said. */
function sayMenuEntry(): void {
  const entry = [...document.querySelectorAll<HTMLElement>(MENU_ENTRY)].findLast(one => one.checkVisibility());
  if (entry) voice ??= createVoice();
  if (voice) voice.textContent = entry?.innerText ?? '';
}

/** The library adds it with the first message. */
function readMessagesAloud(): void {
  for (const messages of document.querySelectorAll('body > .n-message-container:not([role])')) {
    messages.role = 'alert';
    messages.ariaAtomic = 'false';
  }
}

/**
 * Whoever hears the page instead of seeing it learns what a field is for, and hears messages, and the entries of lists and
 * menus while they go through them: the widget library tells nothing of all that.
 */
export function tellScreenReaders(): void {
  new MutationObserver(readMessagesAloud).observe(document.body, { childList: true });
  document.addEventListener('focusin', describe, true);
  document.addEventListener('focusout', () => following?.disconnect(), true);
  // The menu follows the key.
  document.addEventListener('keydown', ({ key }) => ARROWS.has(key) && setTimeout(sayMenuEntry, 50), true);
}
