import { EDIT_MODE, SUB_EDIT_MODE } from '@/canvas/enums';
import { DRAWING_TYPE } from '@/project/clipboard/q-clipboard';
import { renderClipboardData } from '@/project/clipboard/render-clipboard';
import { useEditorStore } from '@/project/stores/editor-store';
import { SCOPE_TYPES } from '@/project/stores/editor/getters';
import { applyPendingInput } from '@/ui/inputs/pending-input';

/** Hands the browser's own copying, cutting and pasting to the editor while its keys act. */
export function followClipboard(activeScope: () => string): void {
  const takesClipboard = (): boolean => {
    const { opMode, subOpMode } = useEditorStore();
    const scope = activeScope();
    return (
      (scope === SCOPE_TYPES.TEXT_EDIT || scope === SCOPE_TYPES.EDITOR) &&
      opMode !== EDIT_MODE.BITMAP_MASK &&
      subOpMode !== SUB_EDIT_MODE.VECTOR_EDITOR
    );
  };
  document.addEventListener('copy', () => {
    if (!takesClipboard()) return;
    applyPendingInput();
    void useEditorStore().editorCopy({ type: 'hotkey' });
  });
  document.addEventListener('cut', () => {
    if (!takesClipboard()) return;
    applyPendingInput();
    void useEditorStore().editorCut();
  });
  document.addEventListener('paste', event => {
    if (!takesClipboard() || !event.clipboardData) return;
    const editor = useEditorStore();
    // What the event brings is older than what was copied a moment ago. Of a drawing it has only the pixels.
    if (editor.isCopying() || event.clipboardData.types.includes(DRAWING_TYPE)) void editor.editorPaste();
    else void editor.noteChange(renderClipboardData(event.clipboardData));
  });
}
