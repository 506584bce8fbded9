import { gtmShortcut } from '@/platform/analytics/application-events';
import { UndoOrRedoElementIds } from '@/platform/analytics/sources';
import type { OperationRecord } from '@/project/history/history-manager';
import { useOperationStore } from '@/project/history/operation-store';
import { useEditorStore } from '@/project/stores/editor-store';
import { isSinceImport } from '@/project/stores/editor/pending-changes';
import { defineCommands, type CommandSource } from '@/project/command';

const editor = () => useEditorStore();
const selected = () => editor().selected;

/** While nodes are edited, they are what is selected. */
const hasElements = () => selected().num > 0 && !editor().isEditingVector;

function askedBy(step: 'UNDO' | 'REDO', source: CommandSource) {
  if (source === 'hotkey') return UndoOrRedoElementIds[`${step}_HOTKEY` as const];
  return UndoOrRedoElementIds[source === 'menu' ? (`${step}_FILE_MENU` as const) : step];
}

/**
 * Quick hands undo a paste or another font before it is there. Where that takes too long, say because a question is open,
 * nothing is undone that has come since: nobody has asked for it.
 */
async function afterChanges(step: () => Promise<void>): Promise<void> {
  const end = editor().changesEnd();
  if (end) {
    const { lastStep } = useOperationStore();
    if (!(await end) && useOperationStore().lastStep !== lastStep) return;
  }
  await step();
}

/** What was drawn while a file comes in is taken back, and made again, before that has come. */
const inTurn = (last: OperationRecord | undefined, step: () => Promise<void>): Promise<void> =>
  isSinceImport(last?.madeAt) ? step() : afterChanges(step);

function reportShortcut(source: CommandSource, type: string): void {
  if (source === 'hotkey') gtmShortcut({ type });
}

export const editCommands = defineCommands({
  undo: {
    labelKey: 'editor.operation.undo',
    icon: 'editor-topbar-undo',
    hotkey: 'Undo',
    // What has been done to a mask is taken back before any step, and also when there is none.
    enabled: () => useOperationStore().enableUndo || editor().isEditingMask,
    run: source => inTurn(useOperationStore().lastStep, () => useOperationStore().undo(askedBy('UNDO', source))),
  },
  redo: {
    labelKey: 'editor.operation.redo',
    icon: 'editor-topbar-redo',
    hotkey: 'Redo',
    enabled: () => useOperationStore().enableRedo && !editor().isEditingMask,
    run: source => inTurn(useOperationStore().undoneStep, () => useOperationStore().redo(askedBy('REDO', source))),
  },
  copy: {
    labelKey: 'editor.context_menu.copy',
    hotkey: 'Copy',
    run: source => editor().editorCopy({ type: source === 'hotkey' ? 'hotkey' : 'menu' }),
  },
  paste: { labelKey: 'editor.context_menu.paste', hotkey: 'Paste', run: () => editor().editorPaste() },
  cut: {
    labelKey: 'editor.context_menu.cut',
    hotkey: 'Cut',
    enabled: () => editor().isSelectionFree(),
    run: () => editor().editorCut(),
  },
  delete: {
    labelKey: 'editor.context_menu.delete',
    hotkey: 'Backspace',
    enabled: () => editor().isSelectionFree(),
    run: () => editor().editorDeleteSelected(),
  },
  selectAll: {
    labelKey: 'editor.context_menu.select_all',
    hotkey: 'SelectAll',
    run: () => editor().editorSelectAll(),
  },
  group: {
    labelKey: 'editor.context_menu.group',
    icon: 'editor-object-group',
    hotkey: 'Group',
    enabled: () => !editor().isEditingMode && selected().data.length > 1 && selected().groupNum < selected().num,
    run(source) {
      editor().createGroup();
      reportShortcut(source, 'group');
    },
  },
  ungroup: {
    labelKey: 'editor.context_menu.ungroup',
    icon: 'editor-object-ungroup',
    hotkey: 'UnGroup',
    enabled: () => !editor().isEditingMode && selected().groupNum > 0,
    run(source) {
      editor().breakGroup();
      reportShortcut(source, 'ungroup');
    },
  },
  lock: {
    labelKey: 'editor.context_menu.toggle_lock',
    hotkey: 'LockOrUnlock',
    enabled: () => hasElements(),
    run: () => editor().lock(),
  },
  toggleVisible: {
    labelKey: 'editor.context_menu.toggle_visible',
    hotkey: 'ShowOrHide',
    enabled: () => hasElements(),
    run: () => editor().toggleDisplayVisible(),
  },
});
