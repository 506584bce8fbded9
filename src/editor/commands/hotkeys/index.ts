import { ModalObserver } from '@/platform/modal-observer';
import { SCOPE_TYPES } from '@/project/stores/editor/getters';
import { FADING } from '@/ui';
import { applyPendingInput } from '@/ui/inputs/pending-input';
import { followClipboard } from './clipboard-events';
import { createEditorBindings } from './editor-bindings';
import { CLASS_TO_SCOPE, manageHotkeyScope, TEXT_FIELDS } from './hotkey-scopes';
import { KeyDispatcher, type KeyBinding } from './key-bindings';
import { isSliderActionKey } from './select-lists';

let scopes: ReturnType<typeof manageHotkeyScope> | undefined;

function acceptsKey(event: KeyboardEvent, { scope, isMeant }: KeyBinding): boolean {
  const { target } = event;
  if (!(target instanceof HTMLElement || target instanceof SVGElement) || isMeant?.(event) === false) return false;
  // A field that fades away with its dialog keeps the focus until it has gone, but takes no more text.
  const takesText = target.matches(TEXT_FIELDS) && !target.closest(FADING);
  return !takesText || target.classList.contains('enableHotKey') || scope === SCOPE_TYPES.FORM_CONTROL;
}

/** Keys act on what was entered before them; those of a slider are themselves what is entered. */
const afterInput = (binding: KeyBinding): KeyBinding => ({
  ...binding,
  handle(key, event) {
    if (!isSliderActionKey(event.target as Element, event.key)) applyPendingInput();
    binding.handle(key, event);
  },
});

/** Follows the clipboard, and which dialog is in front. All stay for the life of the page. */
function watchScopes(): ReturnType<typeof manageHotkeyScope> {
  const manager = manageHotkeyScope({ classToScopeMap: CLASS_TO_SCOPE });
  followClipboard(manager.active);
  new ModalObserver({
    containerClass: 'n-modal-container',
    wrapperClass: 'n-modal-body-wrapper',
    // A hint that accompanies somebody's work takes them nothing.
    modalClass: '.n-modal:not(.leaves-keyboard)',
    onModalWrapperRemove() {
      // Under a dialog that has closed another one may be open.
      const modals = [...document.querySelectorAll('.n-modal-container:has(.n-modal-mask) .n-modal')];
      if (modals.every(modal => modal.getClientRects().length === 0))
        manager.updateActiveHotkeyScope(manager.getRootHotkeyScope());
    },
  }).observe(document.body);
  return manager;
}

/** Makes the keys act; the answer ends it. */
export function hotkeyPlugin(): () => void {
  const manager = (scopes ??= watchScopes());
  manager.setRootHotkeyScope(SCOPE_TYPES.EDITOR);
  const dispatcher = new KeyDispatcher(manager.active, acceptsKey);
  for (const binding of createEditorBindings()) dispatcher.bind(afterInput(binding));
  dispatcher.start(document);
  manager.updateBindState(true);
  return () => {
    dispatcher.stop();
    manager.updateBindState(false);
  };
}
