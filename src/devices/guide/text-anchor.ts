import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { useEditorStore } from '@/project/stores/editor-store';

const GAP = 10;

/** Above the middle of the canvas's first text, in the window. */
export async function findTextAnchor(): Promise<{ x: number; y: number } | undefined> {
  const { canvas } = useEditorStore();
  const surface = document.querySelector('#canvasContainer canvas')?.getBoundingClientRect();
  if (!canvas || !surface) return undefined;
  const elements = await canvas.getCanvasData({
    imageData: false,
    path: false,
    vectorScaleNum: 1,
    excludeOutSide: false,
    clearSelected: false,
    autoEndEditMode: false,
  });
  const text = elements.find(({ type }) => type === DISPLAY_TYPE.TEXT);
  if (!text?.id) return undefined;
  const { topLeft, topRight } = canvas.getDisplayInnerBoundsByIds([text.id])[text.id].bounds;
  return { x: surface.left + (topLeft.x + topRight.x) / 2, y: surface.top + topLeft.y - GAP };
}
