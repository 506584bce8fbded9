import { onBeforeUnmount, watch } from 'vue';
import type { BATCH_CREATE_TYPE } from '@/canvas/enums';
import { useEditorStore } from '@/project';

/** Shows copies in place of the selection, until the user has decided or the tool goes in any other way. */
export function useArray(type: BATCH_CREATE_TYPE, params: () => object, close: () => void) {
  const editor = useEditorStore();
  const { canvas } = editor;
  watch(params, now => canvas?.batchCreateOnTemp(type, now), { immediate: true });
  watch(() => editor.currentId, close);
  onBeforeUnmount(() => canvas?.finishBatchCreate(true, true));
  return {
    done(): void {
      editor.batchCreateFinish(false);
      close();
    },
  };
}
