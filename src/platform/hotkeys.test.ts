/*
 * Checks the key texts per system, the choice of the platform and that no two commands share a
 * key.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { formatHotkeyTexts, getOsPlatform, getPlatformHotkeys, HotkeysTextFormatOptions } from './hotkeys';

afterEach(() => vi.unstubAllGlobals());

// Only the listed names are compared. Linux has no text options, so its keys keep their signs, as
// in "Ctrl+=".
it.each([
  ['darwin', { SaveAs: '⇧ ⌘ S', ZoomIn: '⌘ +', AlignCenter: '⇧ ⌥ ⌘ M', Backspace: '⌫', UnGroup: '⇧ ⌘ G' }],
  ['win32', { SaveAs: 'Ctrl+Shift+S', ZoomIn: 'Ctrl+[+]', AlignCenter: 'Ctrl+Shift+Alt+M', Redo: 'Ctrl+Shift+Z' }],
  ['linux', { ZoomIn: 'Ctrl+=', ZoomOut: 'Ctrl+-', ProcessingInfoToText: 'Ctrl+D+B', MoveObject: 'Up' }],
])('shows the keys as people on %s read them', (platform, texts) => {
  expect(formatHotkeyTexts(getPlatformHotkeys(platform), HotkeysTextFormatOptions[platform])).toMatchObject(texts);
});

// The host's answer wins over the browser's, an empty one counts as none, and whatever isn't a Mac
// becomes "win32".
it.each([
  ['linux', 'MacIntel', 'linux'],
  ['', 'MacIntel', 'darwin'],
  [undefined, 'MacIntel', 'darwin'],
  [undefined, 'Linux x86_64', 'win32'],
])('told %o by the host and %o by the browser, takes %s', (host, platform, expected) => {
  vi.stubGlobal('HxApi', host === undefined ? {} : { getOsPlatform: () => host });
  vi.stubGlobal('navigator', { platform });
  expect(getOsPlatform()).toBe(expected);
});

it.each(['darwin', 'linux'])('gives no key to two commands on %s', platform => {
  // The space bar holds the hand; the first names only say how a key is called.
  const { Space, CommandOrControl, MoveObject, ...commands } = getPlatformHotkeys(platform);
  const keys = Object.values(commands).flatMap(text => text.split(','));
  // Sorting the parts makes "shift+ctrl+g" and "ctrl+shift+g" equal.
  const same = keys.map(key => key.split('+').sort().join('+'));
  // Keeps each key that already occurred earlier in the list.
  expect(same.filter((key, at) => same.indexOf(key) !== at)).toEqual([]);
});
