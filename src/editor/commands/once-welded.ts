import type { SceneElement } from '@/canvas/contracts';
import { untilReady } from '@/canvas/model/element-utilities';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { useEditorStore } from '@/project/stores/editor-store';
import { noteChange } from '@/project/stores/editor/pending-changes';

/**
 * Makes something of the selected elements as they are seen. While the letters of a text are still being united, its
 * outline has them one over the other.
 */
export async function onceWelded(change: (canvas: QCanvas, elements: SceneElement[]) => unknown): Promise<void> {
  const { canvas } = useEditorStore();
  if (!canvas) return;
  const elements = [...canvas.selected];
  await noteChange(untilReady(elements).then(() => change(canvas, elements)));
}
