import { watch } from 'vue';
import { useDisplayStore } from '@/project/stores/display-store';
import { useEditorStore } from '@/project/stores/editor-store';

/**
 * Another selection closes the menu. The panels hear of one a moment later: that which the menu was opened for leaves
 * it open. Gives what to call on opening, once that is selected.
 */
export function closeWithSelection(hide: () => void): () => void {
  const editor = useEditorStore();
  const chosen = () => editor.canvas?.selected.map(({ id }) => id).join();
  let meant: string | undefined;
  watch(
    () => useDisplayStore().attrs.id,
    () => chosen() !== meant && hide(),
  );
  return () => {
    meant = chosen();
  };
}
