/*
 * Turns pointer and drag events of the page into decisions: whether a drag may start, whether a
 * focused field gives up its focus, and whether dropped files reach the project. A press has to be
 * noted before the drag begins, because the drag check reads only the remembered target.
 */
import { useEditorStore } from '@/project/stores/editor-store';
import { useProjectStore } from '@/project/stores/project-store';

/** What presses and drops mean wherever they come on the page. */
export function usePagePointer() {
  const editor = useEditorStore();
  const project = useProjectStore();

  let pressed: EventTarget | null = null;
  const notePress = (event?: MouseEvent) => (pressed = event?.target ?? null);

  /** What was typed into a field counts before the click does. */
  function commitField({ target }: MouseEvent): void {
    const focused = document.activeElement;
    if (!(focused instanceof HTMLInputElement) || !['text', 'number'].includes(focused.type)) return;
    // A press inside an open select keeps the focus where it is, and so does a press on the field
    // itself.
    if (focused !== target && !focused.closest('.n-select')) focused.blur();
  }

  function onDragStart(event: DragEvent): void {
    const from = pressed instanceof Element ? pressed : null;
    const mark = from?.getAttribute('drag-trigger');
    const isControl = Boolean(from?.closest('input, textarea, button'));
    // Without a noted press nothing can be dragged. The mark "true" lets even a button be dragged,
    // "false" forbids it, and without a mark only controls are held back.
    if (!from || (mark !== 'true' && (mark === 'false' || isControl))) event.preventDefault();
  }

  function takeFiles(files: File[]): void {
    if (!editor.imageProcessMode) void project.dragDropFile({ files });
  }

  return { notePress, commitField, onDragStart, takeFiles };
}
