import { neighbours } from '@/project/neighbours';
import { QCanvasManager } from '@/project/canvases/registry';
import { hasOpenMenu, isTakenByWindow } from '@/ui';
import { isActiveSelect } from './select-lists';

/** Whether the release of the key, which is held, will leave what is being done. */
let isArmed = false;
/** The system's dialog closes on the press, too, and this page hears of the release. */
window.addEventListener('blur', () => (isArmed = false));

/** An open menu closes on the press, and that is all the key is for. */
export function armEscape(): void {
  isArmed = !hasOpenMenu();
}

/** Acts on the release, unless the press was for a list, a menu or a dialog. */
export function leave(event: KeyboardEvent): void {
  const isOfList = isActiveSelect(event.target as Element | null);
  if (event.type === 'keydown') {
    armEscape();
    if (isOfList || isTakenByWindow(event)) isArmed = false;
    return;
  }
  const isMeant = isArmed && !isOfList;
  isArmed = false;
  if (!isMeant) return;
  QCanvasManager.canvas?.onEsc({ isHotKey: true });
  const ext = neighbours.device.ext as { emit?(event: string): void } | null | undefined;
  ext?.emit?.('MARK_POSITION_CANCEL');
  ext?.emit?.('CURVE_MEASURE_CANCEL');
}
