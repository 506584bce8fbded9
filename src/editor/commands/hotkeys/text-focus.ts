import { QCanvasManager } from '@/project/canvases/registry';
import { armEscape } from './escape-key';
import { isActiveSelect, isSliderActionKey } from './select-lists';

/** A key that is pressed outside the edited text goes to it all the same. */
export function keepTextFocus(_key: string, event: KeyboardEvent): void {
  if (event.key === 'Escape') armEscape();
  const plugin = QCanvasManager.canvas?.modeManager.curSubEditMode?.curPlugin;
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
