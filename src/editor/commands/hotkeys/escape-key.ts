import { neighbours } from '@/project/neighbours';
import { QCanvasManager } from '@/project/canvases/registry';
import { hasOpenMenu, isTakenByWindow } from '@/ui';
import { isActiveSelect, isSliderActionKey } from './select-lists';

const canvas = () => QCanvasManager.canvas;

let isLeaving = false;
/** The system's dialog closes on the press, too, and this page hears of the release. */
window.addEventListener('blur', () => (isLeaving = false));

/**
 * Acts on the release. A list, a menu or a dialog that was open has closed on the press, and that was all the key was for.
 */
export function leave(event: KeyboardEvent): void {
  const isOfList = isActiveSelect(event.target as Element | null);
  if (event.type !== 'keyup') {
    isLeaving = !isTakenByWindow(event) && !hasOpenMenu() && !isOfList;
    return;
  }
  const isMeant = isLeaving && !isOfList;
  isLeaving = false;
  if (!isMeant) return;
  canvas()?.onEsc({ isHotKey: true });
  const ext = neighbours.device.ext as { emit?(event: string): void } | null | undefined;
  ext?.emit?.('MARK_POSITION_CANCEL');
  ext?.emit?.('CURVE_MEASURE_CANCEL');
}

/** A key that is pressed outside the edited text goes to it all the same. */
export function keepTextFocus(_key: string, event: KeyboardEvent): void {
  if (event.key === 'Escape') isLeaving = !hasOpenMenu();
  const plugin = canvas()?.modeManager.curSubEditMode?.curPlugin;
  const area = plugin?.textAreaEl as HTMLTextAreaElement | undefined;
  if (!area) return;
  const focused = document.activeElement;
  if (focused === area) {
    if (event.key === 'Tab') event.preventDefault();
    return;
  }
  if (['Tab', 'Shift'].includes(event.key) || isActiveSelect(focused) || isSliderActionKey(focused, event.key)) return;
  plugin._willEndByEscapeKey = true;
  area.focus();
}
