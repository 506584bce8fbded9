import { onBeforeUnmount, watch } from 'vue';
import type { BATCH_CREATE_TYPE } from '@/canvas/enums';
import { useEditorStore } from '@/project/stores/editor-store';
import { useExtraAppStore } from '@/project/stores/extra-app-store';

/** Shows copies in place of the selection, until the user has decided or the tool goes in any other way. */
export function useArray(type: BATCH_CREATE_TYPE, params: () => object, close: () => void) {
  const editor = useEditorStore();
  const { canvas } = editor;
  const tools = useExtraAppStore();
  // A field that loses the focus while the panel fades still tells its value.
  const show = (now: object) => tools.activePanel && canvas?.batchCreateOnTemp(type, now);
  watch(params, show, { immediate: true });
  watch(() => editor.currentId, close);
  onBeforeUnmount(() => canvas?.finishBatchCreate());
  return {
    done(): void {
      editor.batchCreateFinish(false);
      close();
    },
  };
}
