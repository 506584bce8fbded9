import { QCanvasManager } from '@/project/canvases/registry';
import { useEditorStore } from '@/project/stores/editor-store';
import { hasOpenMenu } from '@/ui';
import { isSliderHandle } from './select-lists';

const DIRECTIONS: Record<string, { x: number; y: number }> = {
  up: { x: 0, y: -1 },
  down: { x: 0, y: 1 },
  left: { x: -1, y: 0 },
  right: { x: 1, y: 0 },
};

/** An arrow key moves the selection, or the guide that is active. */
export function nudge(key: string, event: KeyboardEvent): void {
  if (isSliderHandle(event.target) || hasOpenMenu()) return;
  const step = event.shiftKey || event.ctrlKey || event.metaKey ? 1 : 0.1;
  const direction = key.split('+').at(-1)!;
  const { x, y } = DIRECTIONS[direction];
  const editor = useEditorStore();
  const ruler = QCanvasManager.canvas?.getPluginByName('ruler');
  if (editor.rulerGuideActive && ruler) ruler.moveGuideByKeyboard?.(direction, (x + y) * step);
  else editor.editorCanvasTranslateSelected({ x: x * step, y: y * step });
}
