import { useTimeoutFn } from '@vueuse/core';
import { ref } from 'vue';
import { useDisplayStore } from '@/project/stores/display-store';
import { useEditorStore } from '@/project/stores/editor-store';

const HINT_TIME = 5000;

/**
 * Opens the tip of the locked ratio. Whoever has typed one side of the selection and then the other sees the first one
 * change again.
 */
export function useLockHint() {
  const editor = useEditorStore();
  const display = useDisplayStore();
  /** Without it, the tip follows the pointer. */
  const isLockExplained = ref<true>();
  const endLockHint = () => (isLockExplained.value = undefined);
  const end = useTimeoutFn(endLockHint, HINT_TIME, { immediate: false });
  let last: { side: 'width' | 'height'; selection: string } | undefined;

  function noteTypedSide(side: 'width' | 'height'): void {
    const selection = editor.selected.data.map(({ id }) => id).join();
    const hasTypedOther = last !== undefined && last.side !== side && last.selection === selection;
    last = { side, selection };
    if (!display.attrs.lockRatio || !hasTypedOther) return;
    isLockExplained.value = true;
    end.start();
  }

  return { isLockExplained, noteTypedSide, endLockHint };
}
