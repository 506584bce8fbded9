import { useResizeObserver } from '@vueuse/core';
import { ref, watch, type Ref } from 'vue';
import { coverDrawing } from '@/project/canvas-view';
import { useEditorStore } from '@/project/stores/editor-store';
import { useLeftPanelStore } from '@/project/stores/left-panel-store';

export const PANEL_ID = 'extraAppDraggableModal';
export const PANEL_WIDTH = 320;
/** Pixels from the page's left edge, and from its top. */
const LEFT = { usual: 100, besideList: 340 };
const TOP = { usual: 75, belowStrip: 160 };

export const findPanel = (): HTMLElement | null => document.getElementById(PANEL_ID);

/** Where the panel of extra tools floats: clear of what else lies over the drawing, until the user has put it elsewhere. */
export function usePanelPlace(isShown: Readonly<Ref<boolean>>) {
  const editor = useEditorStore();
  const leftPanel = useLeftPanelStore();
  const left = ref(LEFT.usual);
  const top = ref(TOP.usual);
  const isMoved = ref(false);

  /** In the next frame: the panel from which a tool is opened closes at the same time, and the canvas grows. */
  function tellCover(): void {
    requestAnimationFrame(() => {
      const height = findPanel()?.offsetHeight ?? 0;
      const isOver = isShown.value && !isMoved.value;
      coverDrawing({ window: isOver ? { right: left.value + PANEL_WIDTH, bottom: top.value + height } : undefined });
    });
  }
  /** What it holds may come a moment after its frame. */
  const panel = ref<HTMLElement | null>(null);
  useResizeObserver(panel, tellCover);

  // The strip is there while something is selected.
  watch(
    () => editor.selected.data.length > 0,
    hasSelection => {
      // An array hides what it is made of, which isn't selected for that time.
      if (!isMoved.value && !editor.canvas?.editing) top.value = hasSelection ? TOP.belowStrip : TOP.usual;
    },
    { immediate: true },
  );
  watch(
    () => leftPanel.leftSidePanelVisible,
    hasList => {
      if (isMoved.value) return;
      left.value = hasList ? LEFT.besideList : LEFT.usual;
      if (isShown.value) tellCover();
    },
    { immediate: true },
  );

  /** The window also tells the places that it was given. */
  function noteMove({ x, y }: { x: number; y: number }): void {
    const isGiven = Object.values(LEFT).includes(x) && Object.values(TOP).includes(y);
    if (!isGiven) isMoved.value = true;
  }

  return { left, top, noteMove, noteSize: () => (panel.value = findPanel()), tellCover };
}
