import { EDIT_MODE, SUB_EDIT_MODE } from '@/canvas/enums';
import { Hotkeys } from '@/platform/hotkeys';
import { neighbours } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';
import { SCOPE_TYPES } from '@/project/stores/editor/getters';
import { useImportStore } from '@/project/stores/import-store';
import { useSettingStore } from '@/project/stores/setting-store';
import { QCanvasManager } from '@/project/canvases/registry';
import { hasOpenMenu, isTakenByWindow } from '@/ui';
import { commands, runCommand, type Command, type CommandId } from '..';
import { isTyping } from './field-text';
import type { KeyBinding } from './key-bindings';
import { takesArrows, takesSpace } from './key-focus';
import { createQuickHand } from './quick-hand';
import { isActiveSelect, isSliderActionKey, isSliderHandle } from './select-lists';

const editor = () => useEditorStore();
const canvas = () => QCanvasManager.canvas;
const inEditor = (binding: Omit<KeyBinding, 'scope'>): KeyBinding => ({ scope: SCOPE_TYPES.EDITOR, ...binding });

/** The clipboard has events of its own, and Delete knows guides, too. */
const BOUND_ELSEWHERE = new Set<CommandId>(['copy', 'cut', 'paste', 'delete']);

const commandBindings = (): KeyBinding[] =>
  Object.entries<Command | undefined>(commands).flatMap(([id, command]) => {
    if (!command?.hotkey || BOUND_ELSEWHERE.has(id as CommandId)) return [];
    return inEditor({ keys: Hotkeys[command.hotkey], handle: () => void runCommand(id as CommandId, 'hotkey') });
  });

function deleteSelected(): void {
  if (editor().opMode === EDIT_MODE.BITMAP_MASK) return;
  if (editor().rulerGuideActive) editor().removeRulerGuide('active');
  else canvas()?.removeSelected();
}

let isLeaving = false;
/** The system's dialog closes on the press, too, and this page hears of the release. */
window.addEventListener('blur', () => (isLeaving = false));

/**
 * Acts on the release. A list, a menu or a dialog that was open has closed on the press, and that was all the key was for.
 */
function leave(event: KeyboardEvent): void {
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

const DIRECTIONS: Record<string, { x: number; y: number }> = {
  up: { x: 0, y: -1 },
  down: { x: 0, y: 1 },
  left: { x: -1, y: 0 },
  right: { x: 1, y: 0 },
};

function nudge(key: string, event: KeyboardEvent): void {
  if (isSliderHandle(event.target) || hasOpenMenu()) return;
  const step = event.shiftKey || event.ctrlKey || event.metaKey ? 1 : 0.1;
  const direction = key.split('+').at(-1)!;
  const { x, y } = DIRECTIONS[direction];
  const ruler = canvas()?.getPluginByName('ruler');
  if (editor().rulerGuideActive && ruler) ruler.moveGuideByKeyboard?.(direction, (x + y) * step);
  else editor().editorCanvasTranslateSelected({ x: x * step, y: y * step });
}

/** The text tool waits for a place; whoever has no mouse presses Enter, also once more on the tool's button. */
const isTextMeant = (event: KeyboardEvent) =>
  editor().opMode === EDIT_MODE.TEXT &&
  !editor().subOpMode &&
  (!takesSpace(event) || (event.target as Element).id === EDIT_MODE.TEXT);

function simplifyPath(): void {
  const { subOpMode, subOpModeOtherData } = editor();
  if (subOpMode !== SUB_EDIT_MODE.VECTOR_EDITOR || subOpModeOtherData?.isCutting) return;
  const { path = '', diagonal = 0 } = canvas()?.getCurEditorPathInfo() ?? {};
  // A fifth of a percent of the path's extent.
  void editor().simplifyPath({ path, threshold: (2 * diagonal) / 1000, isSimplify: true, needRecord: true });
}

/** A key that is pressed outside the edited text goes to it all the same. */
function keepTextFocus(_key: string, event: KeyboardEvent): void {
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

const isProjectInFront = () => {
  const scope = editor().currEditorHotkeyScope;
  return scope === SCOPE_TYPES.EDITOR || scope === SCOPE_TYPES.TEXT_EDIT;
};

/** Dialogs have fields, too, but nothing of theirs is in the project yet. */
function isProjectField({ target }: KeyboardEvent): boolean {
  const field = target as Element;
  const isInDialog =
    field.closest('.n-modal-container') !== null &&
    field.closest(`[data-hotkey-scope="${SCOPE_TYPES.EDIT_PANEL}"]`) === null;
  return isProjectInFront() && !isInDialog;
}

/** Undo, redo and saving, where other keys belong to what has the focus. */
const onProject = (scope: string, isMeant: (event: KeyboardEvent, isStep: boolean) => boolean): KeyBinding[] =>
  (
    [
      [Hotkeys.Undo, 'undo'],
      [Hotkeys.Redo, 'redo'],
      [Hotkeys.Save, 'saveProject'],
    ] as const
  ).map(([keys, command]) => ({
    scope,
    keys,
    isMeant: event => isMeant(event, command !== 'saveProject'),
    handle: () => void runCommand(command, 'hotkey'),
  }));

const onToolCanvas = (scope: string): KeyBinding[] => [
  { scope, keys: Hotkeys.Undo, handle: () => void QCanvasManager.toolCanvas.undo() },
  { scope, keys: Hotkeys.Redo, handle: () => void QCanvasManager.toolCanvas.redo() },
];

/** Places the processing parameters of the first selected element beside it, as a text. */
function writeParameters(): void {
  const element = editor().selected.data[0];
  const { ext, dataSource } = neighbours.device;
  const canvasId = dataSource?.canvasId ?? editor().currentId;
  const display = dataSource?.projectData.get(canvasId)?.displays?.get(element?.id ?? '') as any;
  const own = display?.data?.[display.processingType];
  const record = own?.parameter?.[own.materialType];
  if (!element || !ext || !record) return;
  Object.assign(record, { version: useSettingStore().version, time: formatNow() });
  const { x = 0, y = 0, height = 0 } = element;
  const text = JSON.stringify(record, null, 2);
  void useImportStore().addTextToCanvas({
    text,
    offsetX: x,
    offsetY: y + height + 2,
    attrs: { style: { fontSize: 6 } },
  });
}
const formatNow = () => new Date().toLocaleString('sv-SE');

export const createEditorBindings = (): KeyBinding[] => {
  const quickHand = createQuickHand();
  const { FORM_CONTROL, TEXT_EDIT, EDIT_PANEL, MOCKUP, IMAGE_PROCESS, BATCH_TEMPLATE } = SCOPE_TYPES;
  return [
    ...commandBindings(),
    inEditor({ keys: `${Hotkeys.Backspace},${Hotkeys.Delete}`, handle: deleteSelected }),
    inEditor({ keys: Hotkeys.Esc, keyup: true, handle: (_key, event) => leave(event) }),
    inEditor({ keys: Hotkeys.MoveObject, isMeant: event => !takesArrows(event), handle: nudge }),
    inEditor({ keys: Hotkeys.QuickHandTool, keyup: true, isMeant: event => !takesSpace(event), handle: quickHand }),
    inEditor({ keys: Hotkeys.Enter, isMeant: isTextMeant, handle: () => canvas()?.startNewText() }),
    inEditor({ keys: Hotkeys.ProcessingInfoToText, handle: writeParameters }),
    inEditor({ keys: Hotkeys.SimplifyPath, handle: simplifyPath }),
    inEditor({ keys: Hotkeys.Snap, handle: () => editor().toggleSnapping() }),
    inEditor({ keys: Hotkeys.ChangeUnit, handle: () => editor().changeUnit() }),

    { scope: TEXT_EDIT, keys: '*', preventDefault: false, handle: keepTextFocus },
    ...onProject(TEXT_EDIT, () => true),
    ...onProject(EDIT_PANEL, isProjectInFront),
    // In a field whose text was changed, the browser takes back the typing.
    ...onProject(FORM_CONTROL, (event, isStep) => isProjectField(event) && !(isStep && isTyping(event.target))),

    { scope: BATCH_TEMPLATE, keys: Hotkeys.Undo, handle: () => neighbours.batchTemplate.undoTable?.() },
    { scope: BATCH_TEMPLATE, keys: Hotkeys.Redo, handle: () => neighbours.batchTemplate.redoTable?.() },

    ...onToolCanvas(IMAGE_PROCESS),
    ...onToolCanvas(MOCKUP),
    { scope: MOCKUP, keys: Hotkeys.SelectAll, handle: () => QCanvasManager.toolCanvas.selectAll() },
    { scope: MOCKUP, keys: Hotkeys.Esc, handle: () => QCanvasManager.toolCanvas.clearSelected() },
    { scope: MOCKUP, keys: Hotkeys.ChangeUnit, handle: () => editor().changeUnit() },
  ];
};
