/*
 * Turns clicks on rows of the object list into a selection on the canvas, and reports them to
 * analytics. It remembers the row where the next range begins, while the selection itself is read
 * from the rows given.
 */
import { watch, type Ref } from 'vue';
import { gtmLayerAndObjectList } from '@/platform/analytics/editor-events';
import { useEditorStore } from '@/project/stores/editor-store';
import type { ListRow, ObjectRows } from './object-rows';
import { selectByClick, type ClickKind, type ListSelection } from './row-selection';

export const trackObjectList = (type: 'object_selected' | 'layer_dragged'): void =>
  gtmLayerAndObjectList({
    mode: 'object_list',
    location: 'object_list_panel',
    type,
    x: useEditorStore().allDisplays.length,
  });

/** Selects on the canvas what is clicked in the list, or chosen by its keys. */
export function useRowSelection(rows: Readonly<Ref<ObjectRows>>) {
  const editor = useEditorStore();
  let anchor: string | undefined;
  /** Where the ranges begin while Shift is held. */
  let rangeAnchor: string | undefined;
  const endRange = () => (rangeAnchor = undefined);
  watch(
    () => rows.value.selected.length,
    count => {
      // Once nothing is selected, a later range has no row to start from.
      if (!count) anchor = endRange();
    },
  );

  const select = ({ elements, groups }: ListSelection, isMultiple: boolean) =>
    editor.canvas?.updateSelectedByIds(elements, groups, isMultiple);

  function click({ shiftKey, ctrlKey, metaKey }: MouseEvent | KeyboardEvent, row: ListRow): void {
    editor.exitCanvasAllEditing();
    // Keeps the first anchor through repeated Shift clicks: after a, Shift on d and then on b both
    // measure from a.
    if (shiftKey) rangeAnchor ??= anchor;
    else endRange();
    const kind: ClickKind = shiftKey ? 'range' : ctrlKey || metaKey ? 'toggle' : 'alone';
    const next = selectByClick(rows.value, row, kind, rangeAnchor);
    ({ anchor } = next);
    select(next, kind !== 'alone');
    trackObjectList('object_selected');
  }

  // Leaves the remembered anchor alone and sends no analytics, unlike a click.
  return { click, endRange, selectAlone: (row: ListRow) => select(selectByClick(rows.value, row, 'alone'), false) };
}
