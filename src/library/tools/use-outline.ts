import { debounce } from 'lodash-es';
import { nextTick, onBeforeUnmount, onMounted, ref } from 'vue';
import { gtmOutline } from '@/platform/analytics/editor-events';
import { useEditorStore } from '@/project/stores/editor-store';

const PAUSE = 500;

export interface OutlineSettings {
  /** Millimetres. */
  offset: number;
  direction: string[];
  cornerStyle: string;
  outerShapesOnly: boolean;
}

/** Draws the outline of what is selected, anew a moment after each change, until the user has decided. */
export function useOutline(settings: OutlineSettings) {
  const editor = useEditorStore();
  const { canvas } = editor;
  const isBusy = ref(false);
  /** There is no room for one. */
  const isEmpty = ref(false);
  /** The settings have changed since the last outline was begun. */
  let isOutdated = true;
  let drawing: Promise<void> | undefined;
  /** How the panel was left, while an outline may still be being drawn. */
  let end: 'confirmed' | 'cancelled' | undefined;
  /** What the outline goes round. */
  let met = { hasBitmap: false, hasVector: false };

  async function draw(): Promise<void> {
    isBusy.value = true;
    isOutdated = false;
    editor.updateOutlineLoading(true);
    let request: object | undefined;
    try {
      const { offset, direction, cornerStyle, outerShapesOnly } = settings;
      const outline = editor.extractContours({
        offset,
        keepInner: !outerShapesOnly,
        joinType: cornerStyle,
        outlineGenerateType: [...direction],
      } as Parameters<typeof editor.extractContours>[0]);
      request = canvas?.outlineRequest;
      met = await outline;
    } finally {
      editor.updateOutlineLoading(false);
      isEmpty.value = !canvas?.tempOutline?.length;
      await nextTick();
      isBusy.value = false;
    }
    // The panel may have been opened again: what shows then is no longer this one's.
    if (canvas?.outlineRequest !== request) return;
    if (end === 'cancelled') canvas?.clearOutline();
    else if (end === 'confirmed') keep();
  }

  /** One after the other: a distance may be typed while the one before is being drawn. */
  async function drawNext(): Promise<void> {
    await Promise.allSettled([drawing]);
    if (end === 'cancelled') return;
    await (drawing = draw());
  }
  const drawSoon = debounce(drawNext, PAUSE);
  onMounted(drawSoon);

  function change(changed: Partial<OutlineSettings>): void {
    if (changed.direction?.length === 0) return;
    Object.assign(settings, changed);
    isOutdated = true;
    isEmpty.value = false;
    drawSoon();
  }

  function keep(): void {
    canvas?.confirmOutline();
    const { offset, direction, cornerStyle, outerShapesOnly } = settings;
    gtmOutline({
      offset,
      ...met,
      outerShapesOnly,
      cornerStyle,
      direction: direction.length > 1 ? 'both' : direction[0],
    });
  }

  /** What is still to be drawn is kept as soon as it is there, though the panel has gone. */
  function confirm(): void {
    end = 'confirmed';
    if (!isOutdated) return keep();
    canvas?.clearOutline({ retainSaveMap: true });
    const outline = drawSoon.flush();
    if (outline) void editor.noteChange(outline);
  }

  function stop(): void {
    if (end === 'confirmed') return;
    end = 'cancelled';
    drawSoon.cancel();
    if (isBusy.value) editor.cancelOutlineGeneral();
  }
  function cancel(): void {
    if (end === 'confirmed') return;
    stop();
    canvas?.clearOutline();
  }
  // After undo the panel begins anew, and draws the outline of what holds then.
  onBeforeUnmount(stop);

  return { isBusy, isEmpty, change, confirm, cancel };
}
