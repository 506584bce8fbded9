/*
 * Builds the table that says which keys do what in which scope. Commands with a hotkey become
 * bindings of the editor scope by themselves; the rest are written out, either because they are no
 * commands or because they act in other scopes, such as text, panels, form fields and tool
 * canvases. Where the focused element may need a key for itself, `isMeant` decides whether the
 * binding applies. Undo, redo and saving run as project commands from several scopes, whereas
 * image processing and mockups undo on the tool canvas.
 */
import { EDIT_MODE, SUB_EDIT_MODE } from '@/canvas/enums';
import { Hotkeys } from '@/platform/hotkeys';
import { neighbours } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';
import { SCOPE_TYPES } from '@/project/stores/editor/getters';
import { QCanvasManager } from '@/project/canvases/registry';
import { commands, runCommand, type Command, type CommandId } from '..';
import { leave } from './escape-key';
import { isTyping } from './field-text';
import type { KeyBinding } from './key-bindings';
import { takesArrows, takesSpace } from './key-focus';
import { nudge } from './nudge';
import { createQuickHand } from './quick-hand';
import { keepTextFocus } from './text-focus';
import { writeParameters } from './write-parameters';

/**
 * Looked up at each use, since another canvas may be in front by the time a key is pressed.
 */
const editor = () => useEditorStore();
const canvas = () => QCanvasManager.canvas;
const inEditor = (binding: Omit<KeyBinding, 'scope'>): KeyBinding => ({ scope: SCOPE_TYPES.EDITOR, ...binding });

/** The clipboard has events of its own, and Delete knows guides, too. */
const BOUND_ELSEWHERE = new Set<CommandId>(['copy', 'cut', 'paste', 'delete']);

const commandBindings = (): KeyBinding[] =>
  Object.entries<Command | undefined>(commands).flatMap(([id, command]) => {
    // An empty array adds nothing to the result of `flatMap`, so such commands simply get no
    // binding here.
    if (!command?.hotkey || BOUND_ELSEWHERE.has(id as CommandId)) return [];
    return inEditor({ keys: Hotkeys[command.hotkey], handle: () => void runCommand(id as CommandId, 'hotkey') });
  });

/**
 * One press removes one kind of thing: an active guide goes first and the selection stays. While a
 * bitmap mask is edited, the keys delete nothing.
 */
function deleteSelected(): void {
  if (editor().opMode === EDIT_MODE.BITMAP_MASK) return;
  if (editor().rulerGuideActive) editor().removeRulerGuide('active');
  else canvas()?.removeSelected();
}

/** The text tool waits for a place; whoever has no mouse presses Enter, also once more on the tool's button. */
const isTextMeant = (event: KeyboardEvent) =>
  editor().opMode === EDIT_MODE.TEXT &&
  !editor().subOpMode &&
  (!takesSpace(event) || (event.target as Element).id === EDIT_MODE.TEXT);

/**
 * Works only while a vector is edited and not being cut. A path with a diagonal of 500 gets a
 * threshold of 2 * 500 / 1000 = 1.
 */
function simplifyPath(): void {
  const { subOpMode, subOpModeOtherData } = editor();
  if (subOpMode !== SUB_EDIT_MODE.VECTOR_EDITOR || subOpModeOtherData?.isCutting) return;
  const { path = '', diagonal = 0 } = canvas()?.getCurEditorPathInfo() ?? {};
  // A fifth of a percent of the path's extent.
  void editor().simplifyPath({ path, threshold: (2 * diagonal) / 1000, isSimplify: true, needRecord: true });
}

/**
 * Asks the editor's own scope, not that of the binding: a field or panel may have the focus while
 * the project is still what lies behind it.
 */
const isProjectInFront = () => {
  const scope = editor().currEditorHotkeyScope;
  return scope === SCOPE_TYPES.EDITOR || scope === SCOPE_TYPES.TEXT_EDIT;
};

/** Dialogs have fields, too, but nothing of theirs is in the project yet. */
function isProjectField({ target }: KeyboardEvent): boolean {
  // A field within a modal belongs to the dialog, unless an ancestor is marked as an edit panel;
  // such a field counts as the project's even there.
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
    // The second argument is true for undo and redo and false for saving. A field with changed
    // text can thus leave the first two to the browser and still let the project be saved.
    isMeant: event => isMeant(event, command !== 'saveProject'),
    handle: () => void runCommand(command, 'hotkey'),
  }));

/**
 * Calls the tool canvas directly and not `runCommand`, so these keys don't run the project's undo
 * and redo commands.
 */
const onToolCanvas = (scope: string): KeyBinding[] => [
  { scope, keys: Hotkeys.Undo, handle: () => void QCanvasManager.toolCanvas.undo() },
  { scope, keys: Hotkeys.Redo, handle: () => void QCanvasManager.toolCanvas.redo() },
];

export const createEditorBindings = (): KeyBinding[] => {
  // Created once per table, so both pressing and releasing the key reach the same handler.
  const quickHand = createQuickHand();
  const { FORM_CONTROL, TEXT_EDIT, EDIT_PANEL, MOCKUP, IMAGE_PROCESS, BATCH_TEMPLATE } = SCOPE_TYPES;
  // The same keys recur under different scopes, so a new entry needs the right scope as much as
  // the right key. The `*` entry of `TEXT_EDIT` matches every key and must leave the browser's
  // default alone, or typed letters wouldn't reach the text.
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
