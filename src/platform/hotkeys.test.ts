import { afterEach, expect, it, vi } from 'vitest';
import { formatHotkeyTexts, getOsPlatform, getPlatformHotkeys, HotkeysTextFormatOptions } from './hotkeys';

afterEach(() => vi.unstubAllGlobals());

it.each([
  ['darwin', { SaveAs: '⇧ ⌘ S', ZoomIn: '⌘ +', AlignCenter: '⇧ ⌥ ⌘ M', Backspace: '⌫', UnGroup: '⇧ ⌘ G' }],
  ['win32', { SaveAs: 'Ctrl+Shift+S', ZoomIn: 'Ctrl+[+]', AlignCenter: 'Ctrl+Shift+Alt+M', Redo: 'Ctrl+Shift+Z' }],
  ['linux', { ZoomIn: 'Ctrl+=', ZoomOut: 'Ctrl+-', ProcessingInfoToText: 'Ctrl+D+B', MoveObject: 'Up' }],
])('shows the keys as people on %s read them', (platform, texts) => {
  expect(formatHotkeyTexts(getPlatformHotkeys(platform), HotkeysTextFormatOptions[platform])).toMatchObject(texts);
});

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
