import { watch } from 'vue';
import { logger } from '@/platform/logger';
import { useEditorStore } from '@/project/stores/editor-store';
import { SCOPE_TYPES } from '@/project/stores/editor/getters';
import { useProjectState } from '@/project/stores/project-state';
import { FADING, findFrontDialog, hasOpenDialog } from '@/ui';
import { followFocus } from './focus-moves';

/** Fields that take the letters typed into them. */
export const TEXT_FIELDS = 'input:not([type="radio"], [type="checkbox"]), textarea, select';
export const CLASS_TO_SCOPE: [selector: string, scope: string][] = [
  ['.text-edit', SCOPE_TYPES.TEXT_EDIT],
  [TEXT_FIELDS, SCOPE_TYPES.FORM_CONTROL],
  ['.n-modal-container:has(.n-modal-mask)', SCOPE_TYPES.MODAL],
];

const ATTRIBUTE = 'data-hotkey-scope';

/** Decides from focus, presses and open dialogs whose keys act. */
export function manageHotkeyScope({ classToScopeMap }: { classToScopeMap: [selector: string, scope: string][] }) {
  let root: string = SCOPE_TYPES.EDITOR;
  let active = '';
  let isBound = false;
  /** What `active` was read from. */
  let holder: Element | null = null;
  const selector = [`[${ATTRIBUTE}]`, ...classToScopeMap.map(([given]) => given)].join(',');

  const show = () => document.documentElement.setAttribute('data-active-hotkey-scope', isBound ? active : '(unbind)');

  /** Behind the screens of a job the editor takes no keys. */
  const isCovered = () => document.getElementById('editorContainer')?.inert === true;
  const getRootHotkeyScope = (): string =>
    isCovered() ? 'processing' : root === SCOPE_TYPES.EDITOR ? useEditorStore().currEditorHotkeyScope : root;

  function updateActiveHotkeyScope(scope: string): void {
    if (!scope || scope === active) return;
    logger.debug('[ Hotkey ] change scope:', `${active}=>${scope}`);
    active = scope;
    show();
  }

  function setRootHotkeyScope(scope: string): void {
    root = scope;
    updateActiveHotkeyScope(scope);
  }

  function updateBindState(bound: boolean): void {
    logger.debug('[ Hotkey ] change bind state:', isBound, bound);
    isBound = bound;
    show();
  }

  const findOwner = (element: Element | null) =>
    element && element !== document.body ? element.closest(selector) : null;

  function scopeOf(element: Element | null): string {
    if (element instanceof HTMLIFrameElement) return SCOPE_TYPES.IFRAME;
    const owner = findOwner(element);
    if (!owner) return getRootHotkeyScope();
    return (
      owner.getAttribute(ATTRIBUTE) ||
      classToScopeMap.find(([given]) => owner.matches(given))?.[1] ||
      getRootHotkeyScope()
    );
  }

  function follow(element: Element | null): void {
    holder = element;
    updateActiveHotkeyScope(scopeOf(element));
  }

  const focusMoves = followFocus({ move: follow, lose: () => updateActiveHotkeyScope(getRootHotkeyScope()) });

  // What is edited on the canvas changes the editor's own scope without any focus moving.
  watch(
    () => useEditorStore().currEditorHotkeyScope,
    (scope, before) => {
      if (active === before) updateActiveHotkeyScope(scope);
    },
    { flush: 'sync' },
  );

  /** A dialog that fades away keeps the keys until it has gone, but they are meant for what comes out below it. */
  const isFading = (): boolean =>
    [holder, document.activeElement].some(element => element?.closest(FADING)) && !hasOpenDialog();

  /** Dialogs with keys of their own, and texts within them, don't belong to the canvas. */
  const isCanvasScope = (scope: string): boolean =>
    scope === useEditorStore().currEditorHotkeyScope &&
    (scope === SCOPE_TYPES.EDITOR || scope === SCOPE_TYPES.TEXT_EDIT);

  /** The screens of a job may go while the keyboard is in another tab, and then no event tells of it. */
  const isOwned = () =>
    Boolean(holder?.checkVisibility() && (holder instanceof HTMLIFrameElement || findOwner(holder)));

  /** What follows a click at once finds the scope that the click has made. A project that is still coming has none. */
  const readActive = (): string => {
    if (useProjectState().projectLoading) return 'loading';
    focusMoves.applyNow();
    if (isFading()) return getRootHotkeyScope();
    // Where a dialog has closed over another one, or a panel has just opened, no focus has moved into that yet.
    const scope = isOwned() ? active : getRootHotkeyScope();
    const dialog = isCanvasScope(scope) ? findFrontDialog() : undefined;
    return dialog ? scopeOf(dialog) : scope;
  };

  return { setRootHotkeyScope, getRootHotkeyScope, updateActiveHotkeyScope, updateBindState, active: readActive };
}
