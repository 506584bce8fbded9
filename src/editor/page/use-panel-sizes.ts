/*
 * Measures the panels around the drawing before and after Vue renders a change of state. The
 * editor gets the differences, while the drawing gets the new left and top edges themselves.
 */
import { nextTick, watch } from 'vue';
import { useEditorStore } from '@/project/stores/editor-store';
import { coverDrawing } from '@/project/canvas-view';

/**
 * A panel that isn't in the page counts as 0, so one that appears with 300 pixels makes a
 * difference of 300.
 */
const sizeOf = (id: string, side: 'offsetWidth' | 'offsetHeight') => document.getElementById(id)?.[side] ?? 0;
const measure = () => ({
  left: sizeOf('leftSidePanel', 'offsetWidth'),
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
      // Flush "pre" runs this before the render, while the page still has its old sizes. After
      // nextTick the new ones can be read; measured later, both would be equal.
      const before = measure();
      await nextTick();
      const after = measure();
      useEditorStore().resizeCanvas({
        lw: after.lw - before.lw,
        rw: after.rw - before.rw,
        th: after.th - before.th,
        bh: after.bh - before.bh,
      });
      coverDrawing({ left: after.left, top: after.th });
    },
    { flush: 'pre' },
  );
}
