/** What is on its way out: its dialog, menu or panel is closed, and shows for another moment. */
export const FADING = '[class*="-leave-active"]';

const WINDOW = `.n-modal:not(${FADING})`;
/** Of the library, around each window. One with a mask keeps the user from what lies below it. */
const CONTAINER = '.n-modal-container';
const WITH_MASK = `${CONTAINER}:has(.n-modal-mask)`;

const isShown = (element: Element) => element.getClientRects().length > 0;

/** A menu that the user has open takes the Escape key for itself; one that fades away or is only a hint doesn't. */
export const hasOpenMenu = () =>
  [...document.querySelectorAll('.n-base-select-menu, .n-dropdown-menu:not(.is-hint), .n-popconfirm__panel')].some(
    menu => isShown(menu) && !menu.closest(FADING),
  );

const openDialogs = () => [...document.querySelectorAll(`${WITH_MASK} ${WINDOW}`)].filter(isShown);
export const hasOpenDialog = () => openDialogs().length > 0;

export const zIndexOf = (container: Element) => Number((container as HTMLElement).style.zIndex) || 0;
/** Above 0 when the first container lies above the other. Of two of the same height the later one does. */
const compareHeight = (one: Element, other: Element) =>
  zIndexOf(one) - zIndexOf(other) || (other.compareDocumentPosition(one) & Node.DOCUMENT_POSITION_FOLLOWING ? 1 : -1);

/** The one that lies above all others. */
export const findFrontDialog = (): Element | undefined => {
  const containerOf = (dialog: Element) => dialog.closest(CONTAINER)!;
  return openDialogs()
    .sort((one, other) => compareHeight(containerOf(one), containerOf(other)))
    .at(-1);
};

/** Whether another window lies above this one. Those without a mask stay beside each other, wherever they lie. */
export function isBelowAnother(container: HTMLElement, hasMask: boolean): boolean {
  const isOpen = (other: Element) => [...other.querySelectorAll(WINDOW)].some(isShown);
  return [...document.querySelectorAll(hasMask ? CONTAINER : WITH_MASK)].some(
    other => other !== container && isOpen(other) && compareHeight(other, container) > 0,
  );
}
