import { ModalZIndex, RAISED } from './z-order';

/** These lie beside what the guide explains, and stay below it. */
const KEPT_DOWN = [
  'material-modal',
  'calibrationProcess',
  'parameter-panel',
  'guide-text-panel',
  'process-mode-modal',
  'mockupModal',
]
  .map(id => `[id="${id}"]`)
  .join(',');
const DIALOGS = '.n-modal-container, .n-message-container';

/** A new dialog or message of the application lies above the guide's cover. */
export function raiseDialogs(changes: MutationRecord[]): void {
  for (const { addedNodes, target } of changes) {
    const [added] = addedNodes;
    const dialog = added instanceof HTMLElement && added.matches(DIALOGS) ? added : undefined;
    const around = target instanceof Element ? target.closest<HTMLElement>('.n-modal-container') : undefined;
    const container = dialog ?? around;
    if (!container || container.querySelector(KEPT_DOWN)) continue;
    const isOpen = Boolean(dialog) || Boolean(container.firstElementChild?.childElementCount);
    // Nothing is written that stands there already: that would be a change to hear again.
    if (container.classList.contains(RAISED) !== isOpen) container.classList.toggle(RAISED, isOpen);
    if (isOpen && container.style.zIndex !== String(ModalZIndex)) container.style.zIndex = String(ModalZIndex);
  }
}
