/*
 * Builds the key strings of all commands for a platform and the texts by which people read them. A
 * platform name chooses the modifiers and, separately, the signs and the separator. The platform
 * is determined once, when the module loads, and the exported keys and texts are derived from it.
 */
import { upperFirst } from 'lodash-es';
import { EDIT_MODE } from '@/canvas/enums';
import { getBridge } from './get-bridge';

/** Macs have ⌘ and ⌥ where other keyboards have Ctrl and Alt. */
export function getPlatformHotkeys(platform: string) {
  const [mod, alt] = platform === 'darwin' ? ['command', 'option'] : ['ctrl', 'alt'];
  const arrows = ['up', 'down', 'left', 'right'];
  // A comma separates alternatives and a plus sign the keys held together, so neither can stand
  // for a key itself; zooming in is therefore written with "=". `MoveObject` joins four prefixes
  // with four arrows into sixteen alternatives, beginning with the plain "up".
  return {
    Esc: 'esc',
    Enter: 'enter',
    Space: 'space',
    CommandOrControl: mod,
    New: `${mod}+n`,
    Open: `${mod}+o`,
    ImportImage: `${mod}+i`,
    Save: `${mod}+s`,
    SaveAs: `${mod}+shift+s`,
    Close: `${mod}+w`,
    ExportSvg: `${alt}+x`,
    Undo: `${mod}+z`,
    Redo: `${mod}+shift+z,${mod}+y`,
    Copy: `${mod}+c`,
    Cut: `${mod}+x`,
    Paste: `${mod}+v`,
    Backspace: 'backspace',
    Delete: 'delete',
    SelectAll: `${mod}+a`,
    Group: `${mod}+g`,
    UnGroup: `shift+${mod}+g`,
    LockOrUnlock: `${alt}+${mod}+l`,
    ShowOrHide: `${alt}+${mod}+h`,
    BringToFront: `${mod}+shift+]`,
    SendBackward: `${mod}+[`,
    BringForward: `${mod}+]`,
    SendToBack: `${mod}+shift+[`,
    AlignLeft: `${mod}+shift+l`,
    AlignHorizontalCenter: `${mod}+shift+e`,
    AlignRight: `${mod}+shift+r`,
    AlignTop: `${mod}+shift+t`,
    AlignVerticalCenter: `${mod}+shift+m`,
    AlignBottom: `${mod}+shift+b`,
    AlignCenter: `${mod}+${alt}+shift+m`,
    DistributeHorizontal: `${mod}+shift+h`,
    DistributeVertical: `${mod}+shift+v`,
    FlipHorizontal: 'shift+h',
    FlipVertical: 'shift+v',
    ZoomIn: `${mod}+=`,
    ZoomOut: `${mod}+-`,
    FitView: `${mod}+0`,
    SimplifyPath: `${mod}+l`,
    MoveObject: ['', 'command+', 'shift+', 'ctrl+'].flatMap(held => arrows.map(arrow => held + arrow)).join(','),
    SelectTool: 'v',
    HandTool: 'h',
    QuickHandTool: 'space',
    LineTool: 'l',
    RectTool: 'r',
    CircleTool: 'c',
    VectorTool: 'p',
    TextTool: 't',
    ProcessingInfoToText: `${mod}+d+b`,
    ShowGcodeExportButton: `${mod}+shift+c`,
    ToggleShape: 'shift+i',
    Snap: `${mod}+r`,
    ChangeUnit: `${mod}+k`,
  };
}

/**
 * Follows the object above: a command added there is a valid name here at once.
 */
export type HotkeyName = keyof ReturnType<typeof getPlatformHotkeys>;
export interface HotkeyTextOptions {
  separator?: string;
  charMap?: Record<string, string>;
}

/** How the systems write keys; what they don't name stands as it is. */
export const HotkeysTextFormatOptions: Record<string, HotkeyTextOptions | undefined> = {
  darwin: {
    separator: ' ',
    charMap: { ctrl: '⌃', shift: '⇧', option: '⌥', command: '⌘', backspace: '⌫', '=': '+' },
  },
  win32: { separator: '+', charMap: { '=': '[+]', '-': '[-]' } },
};

/**
 * The order here is the order in the shown text, whatever order a key string uses.
 */
const MODIFIERS = ['ctrl', 'shift', 'alt', 'option', 'command'];
/** Modifiers come first, in this order. */
const rankOf = (key: string) => (MODIFIERS.includes(key) ? MODIFIERS.indexOf(key) : MODIFIERS.length);
/**
 * Keys that aren't modifiers rank equal, and the sort is stable, so "ctrl+d+b" keeps D before B.
 */
const softKey = (one: string, other: string) => rankOf(one) - rankOf(other);

/** The first alternative of a key string as people read it. */
export function formatKeysText(keys: string, { separator = '+', charMap = {} }: HotkeyTextOptions = {}): string {
  // "ctrl+shift+z,ctrl+y" is shown as "Ctrl+Shift+Z" alone.
  const [first = ''] = keys.split(/\s*,\s*/);
  // Signs are replaced only after splitting and sorting, since ranks go by the plain names. With
  // the Mac options "command+option+shift+m" is sorted to shift, option, command, m and becomes "⇧
  // ⌥ ⌘ M".
  return first
    .split(/\s*\+\s*/)
    .sort(softKey)
    .map(key => charMap[key] ?? upperFirst(key))
    .join(separator);
}

export const formatHotkeyTexts = <Name extends string>(
  hotkeys: Record<Name, string>,
  options?: HotkeyTextOptions,
): Record<Name, string> =>
  Object.fromEntries(
    Object.entries<string>(hotkeys).map(([name, keys]) => [name, formatKeysText(keys, options)]),
  ) as Record<Name, string>;

export function getOsPlatform(): string {
  // An empty answer counts as none, and a bridge without this method is passed over.
  const told = getBridge()?.getOsPlatform?.();
  if (told) return told;
  // Without a host's answer, Linux gets the keys of "win32" too; so does an environment that has
  // no `navigator`.
  return globalThis.navigator?.platform?.startsWith('Mac') ? 'darwin' : 'win32';
}

/**
 * Read once at import, so the bridge must be in the page by then; a later one changes neither keys
 * nor texts.
 */
const CurrentPlatform = getOsPlatform();
export const Hotkeys = getPlatformHotkeys(CurrentPlatform);
export const HotkeyTexts = formatHotkeyTexts(Hotkeys, HotkeysTextFormatOptions[CurrentPlatform]);

/**
 * The letters repeat those of the tool commands in `getPlatformHotkeys`; change both together, or
 * a key and its mode drift apart.
 */
export const OpModeHotKeyMap: Record<string, EDIT_MODE> = {
  v: EDIT_MODE.SELECT,
  h: EDIT_MODE.DRAG,
  t: EDIT_MODE.TEXT,
  p: EDIT_MODE.PEN,
  c: EDIT_MODE.CIRCLE,
  l: EDIT_MODE.LINE,
  r: EDIT_MODE.RECT,
};

/** For developers: the hotkeys of all platforms, in the console. */
function testGetHotkeysTexts(): void {
  for (const platform of ['darwin', 'win32']) {
    console.group(platform);
    console.table(formatHotkeyTexts(getPlatformHotkeys(platform), HotkeysTextFormatOptions[platform]));
    console.groupEnd();
  }
}
// Functions of a module aren't global, so the console could not call it by name without this.
Object.assign(globalThis, { testGetHotkeysTexts });
