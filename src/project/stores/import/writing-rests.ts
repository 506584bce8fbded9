import { SUB_EDIT_MODE } from '@/canvas/enums';
import { delay } from '@/platform/async';
import { useEditorState } from '../editor-state';

/** Milliseconds without a key, after which nobody is in the middle of a word. */
const REST = 2000;
let lastKey = -Infinity;
globalThis.window?.addEventListener('keydown', () => (lastKey = performance.now()), { capture: true });

export const isWriting = (): boolean => useEditorState().subOpMode === SUB_EDIT_MODE.TEXT_EDIT;

/** Files end what is being edited. Who is torn out of a word would go on with the keys of tools. */
export async function writingRests(): Promise<void> {
  const left = () => (isWriting() ? lastKey + REST - performance.now() : 0);
  while (left() > 0) await delay(left());
}
