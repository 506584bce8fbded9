import { signOfKey } from '@/protocol/pressed-key';

/** Letters and signs that the browser knows with Ctrl, and those that it knows with Ctrl and Shift only. */
const withControl = new Set('wntrpsoujhgfdel-=0');
const withControlAndShift = new Set('abcim').add('Delete');
const functionKeys = new Set(['F1', 'F3', 'F4', 'F5', 'F6', 'F7', 'F12']);
const plainKeys = new Set(['BrowserBack', 'BrowserForward', 'BrowserRefresh']);

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey'>;

const isOnMac = (): boolean => globalThis.navigator?.platform?.startsWith('Mac') ?? false;

/**
 * Keys that would close, reload, print, search or zoom the page. Text editing is not among them: on a Mac, ⌥ with an arrow
 * goes a word further, and Ctrl with a letter moves in the line.
 */
export const isBrowserKey = (
  { key, code, altKey, ctrlKey, metaKey, shiftKey }: KeyPress,
  isMac = isOnMac(),
): boolean => {
  // Alt+F4 closes the window as everywhere.
  if (altKey) return !isMac && (key === 'ArrowLeft' || key === 'ArrowRight' || key === 'Home');
  if (functionKeys.has(key) || plainKeys.has(key)) return true;
  if (!metaKey && (isMac || !ctrlKey)) return shiftKey && key === 'Escape';
  const sign = key.length === 1 ? signOfKey({ key, code }) : key;
  return withControl.has(sign) || (shiftKey && withControlAndShift.has(sign));
};
