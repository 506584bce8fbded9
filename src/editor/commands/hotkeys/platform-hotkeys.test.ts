import { expect, it } from 'vitest';
import { formatHotkeyTexts, getPlatformHotkeys, HotkeysTextFormatOptions } from './platform-hotkeys';

it.each([
  ['darwin', { SaveAs: '⇧ ⌘ S', ZoomIn: '⌘ +', AlignCenter: '⇧ ⌥ ⌘ M', Backspace: '⌫', UnGroup: '⇧ ⌘ G' }],
  ['win32', { SaveAs: 'Ctrl+Shift+S', ZoomIn: 'Ctrl+[+]', AlignCenter: 'Ctrl+Shift+Alt+M', Redo: 'Ctrl+Shift+Z' }],
  ['linux', { ZoomIn: 'Ctrl+=', ZoomOut: 'Ctrl+-', ProcessingInfoToText: 'Ctrl+D+B', MoveObject: 'Up' }],
])('shows the keys as people on %s read them', (platform, texts) => {
  expect(formatHotkeyTexts(getPlatformHotkeys(platform), HotkeysTextFormatOptions[platform])).toMatchObject(texts);
});
