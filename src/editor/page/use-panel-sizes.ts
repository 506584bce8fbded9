import { nextTick, watch } from 'vue';
import { useEditorStore } from '@/project';

interface Sizes {
  lw: number;
  rw: number;
  th: number;
  bh: number;
}

const sizeOf = (id: string, side: 'offsetWidth' | 'offsetHeight') => document.getElementById(id)?.[side] ?? 0;
const measure = (): Sizes => ({
  lw: sizeOf('displayOperationContainer', 'offsetWidth') + sizeOf('leftSidePanel', 'offsetWidth'),
  rw: sizeOf('objectAttPanel', 'offsetWidth'),
  th: sizeOf('designPanelContainer', 'offsetHeight'),
  bh: sizeOf('editorBottomBar', 'offsetHeight'),
});

/** The drawing stays where it is on the screen while panels come and go around it. */
export function usePanelSizes(state: () => unknown[]): void {
  watch(
    state,
    async () => {
      const before = measure();
      await nextTick();
      const after = measure();
      const editor = useEditorStore();
      const th = after.th - before.th;
      editor.resizeCanvas({ lw: after.lw - before.lw, rw: after.rw - before.rw, th, bh: after.bh - before.bh });
      editor.canvas?.uncoverSelected(th);
    },
    { flush: 'pre' },
  );
}
